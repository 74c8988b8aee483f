import type { SshFailureReason } from '#shared/services/ssh.ts'

/** By the code of a failure. `error` holds the host's own words. */
export const reason = {
  NO_CONNECTION: 'This server has been deleted: choose another folder.',
  UNREACHABLE: '{{error}}',
  HOST_KEY_CHANGED: 'The server shows another key than before. Nothing was sent to it.',
  KEY_UNREADABLE: '{{error}}',
  KEY_LOCKED: '{{error}}',
  SIGN_IN_MISSING: '{{error}}',
  SIGN_IN_REFUSED: '{{error}}',
  SIGN_IN_OTHER: '{{error}}',
  CONNECTION_LOST: '{{error}}',
  LEADS_ELSEWHERE: '{{error}}',
}

/** Texts for failures that happen often, by their reason. */
export const explained: Record<SshFailureReason, string> = {
  noSuchHost: '{{host}} cannot be reached: there is no machine of this name.',
  notLookedUp: '{{host}} cannot be reached: its name cannot be looked up now.',
  noServer: '{{host}}:{{port}} cannot be reached: no SSH server listens there.',
  noNetwork: '{{host}} cannot be reached: no network leads there.',
  noAnswer: '{{host}} does not answer.',
  notFromJumpHost: 'The jump host does not reach {{host}}:{{port}}.',
  noJumpHost: '"{{text}}" is no jump host such as "user@host:22".',
  jumpHostNotSaved:
    'There is no way to sign in to the jump host: save a connection for {{user}}@{{host}}:{{port}}.',
  noPassword: 'No password is saved for {{user}}@{{host}}.',
  noAgent: 'No SSH agent runs on this machine.',
  noKeyChosen: 'No private key is chosen.',
  noKeyFile: 'Failed to read private key: there is no file {{path}}.',
  unknownForm:
    '{{path}} has a form that is not known here (PPK). Export it as an OpenSSH key, and choose that.',
  publicKey: '{{path}} is a public key. Choose the private one that belongs to it.',
  noPassphrase: 'The private key {{path}} needs a passphrase.',
  otherPassphrase: 'The private key {{path}} needs another passphrase.',
  takesNoPasswords: '{{host}} takes no passwords. Sign in with a private key instead.',
  takesNoKeys: '{{host}} takes no keys. Sign in with a password instead.',
  wantsMore: '{{host}} wants more than this key, such as a one-time code. That cannot be given here.',
  wantsMoreThanPassword:
    '{{host}} wants more than this password, such as a one-time code. That cannot be given here. Try a private key instead.',
  passwordRefused: '{{host}} does not accept this password for {{user}}.',
  passwordOrCodeRefused:
    '{{host}} does not accept this password for {{user}}. If it also wants a one-time code, try a private key instead.',
  keyRefused: '{{host}} does not accept this key for {{user}}.',
  lost: 'The connection to {{host}} was lost.',
  closed: '{{host}} has closed the connection.',
  leadsElsewhere: 'This began at {{before}}, and its connection leads elsewhere by now: to {{now}}.',
  terminalClosed: 'The server has closed the terminal.',
  commandRefused: 'The server has refused to run a command, and this needs one.',
  otherFolders:
    'Commands on this server see other folders than its file service (SFTP), and this needs both.',
  shellPrints:
    "What this user's shell prints at its start, as in .bashrc, gets into the way of the files (SFTP). Let it print only in terminals.",
  tooFewSessions:
    'The server allows too few sessions at the same time. "MaxSessions" in its SSH settings must be 2 or more.',
}
