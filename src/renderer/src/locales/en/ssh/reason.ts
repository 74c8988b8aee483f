import type { SshFailureReason } from '#shared/services/ssh.ts'

/** By the code of a failure; the host says the rest itself. */
export const reason = {
  NO_CONNECTION: 'This connection has been deleted.',
  UNREACHABLE: '{{error}}',
  HOST_KEY_CHANGED: 'The server shows another key than before. Nothing was sent to it.',
  KEY_UNREADABLE: '{{error}}',
  KEY_LOCKED: '{{error}}',
  SIGN_IN_MISSING: '{{error}}',
  SIGN_IN_REFUSED: '{{error}}',
  SIGN_IN_OTHER: '{{error}}',
  CONNECTION_LOST: '{{error}}',
}

/** What happens often. The host says it in English. */
export const explained: Record<SshFailureReason, string> = {
  noSuchHost: '{{error}}',
  notLookedUp: '{{error}}',
  noServer: '{{error}}',
  noNetwork: '{{error}}',
  noAnswer: '{{error}}',
  notFromJumpHost: '{{error}}',
  noJumpHost: '{{error}}',
  jumpHostNotSaved: '{{error}}',
  noPassword: '{{error}}',
  noAgent: '{{error}}',
  noKeyChosen: '{{error}}',
  noKeyFile: '{{error}}',
  unknownForm: '{{error}}',
  publicKey: '{{error}}',
  noPassphrase: '{{error}}',
  otherPassphrase: '{{error}}',
  takesNoPasswords: '{{error}}',
  takesNoKeys: '{{error}}',
  wantsMore: '{{error}}',
  passwordRefused: '{{error}}',
  keyRefused: '{{error}}',
  lost: '{{error}}',
  closed: '{{error}}',
  terminalClosed: '{{error}}',
  noCommands: '{{error}}',
}
