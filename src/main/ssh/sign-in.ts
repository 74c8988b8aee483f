/** With what a user signs in to one server. */
import type { AnyAuthMethod, AuthenticationType, KeyboardInteractiveCallback, Prompt } from 'ssh2'
import { findAgentPath } from './agent-path.ts'
import type { SavedConnection } from './connection-list.ts'
import { ConnectionFailure, type Words } from './failure.ts'
import { readPrivateKey } from './private-key.ts'

export type Account = Pick<
  SavedConnection,
  'host' | 'port' | 'username' | 'authType' | 'privateKeyPath' | 'readSecrets'
>

/**
 * Answers which method to try next among those that the server takes. When none is left, `refuse` has been called with the
 * reason.
 */
export type SignIn = (
  accepted: AuthenticationType[] | null,
  isPartial: boolean | null,
) => AnyAuthMethod | undefined

const PROOFS = {
  password: 'this password',
  privateKey: 'this private key',
  agent: 'any key of the SSH agent',
} as const

export async function prepareSignIn(
  account: Account,
  refuse: (failure: ConnectionFailure) => void,
): Promise<SignIn> {
  const { username } = account
  const methods = await listMethods(account, (question) =>
    refuse(demandForMore(account, `and asks "${question}"`)),
  )
  let tried: AnyAuthMethod | undefined
  return (accepted, isPartial) => {
    // The first attempt, with the type `none`, only finds out which methods the server accepts.
    if (!accepted) return { type: 'none', username }
    // A wrong password is not given a second time by another way: some servers lock people out soon.
    const next = tried ? undefined : methods.find((method) => accepted.includes(kindOf(method)))
    if (next) tried = next
    else if (!tried) refuse(demandForOther(account))
    else if (isPartial || !accepted.includes(kindOf(tried))) refuse(demandForMore(account))
    else refuse(refusal(account, tried, accepted))
    return next
  }
}

function demandForOther({ host, authType }: Account): ConnectionFailure {
  const reason =
    authType === 'password'
      ? `${host} takes no passwords. Sign in with a private key instead.`
      : `${host} takes no keys. Sign in with a password instead.`
  const words: Words = { reason: authType === 'password' ? 'takesNoPasswords' : 'takesNoKeys', host }
  return new ConnectionFailure('SIGN_IN_OTHER', reason, words)
}

/**
 * For a server that wants more than one proof. The user is not asked for a code, since each of many lines would need a new
 * one.
 */
function demandForMore({ host, authType }: Account, what = 'such as a one-time code'): ConnectionFailure {
  const advice = authType === 'password' ? ' Try a private key instead.' : ''
  const reason = `${host} wants more than ${PROOFS[authType]}, ${what}. That cannot be given here.${advice}`
  const words: Words = { reason: authType === 'password' ? 'wantsMoreThanPassword' : 'wantsMore', host }
  return new ConnectionFailure('SIGN_IN_OTHER', reason, words)
}

function refusal(
  { host, username, authType }: Account,
  tried: AnyAuthMethod,
  accepted: AuthenticationType[],
): ConnectionFailure {
  // A server that gets the password by itself refuses it in the same way when only a code was missing.
  const isUnclear = tried.type === 'password' && accepted.includes('keyboard-interactive')
  const advice = isUnclear ? ' If it also wants a one-time code, try a private key instead.' : ''
  const reason = `${host} does not accept ${PROOFS[authType]} for ${username}.${advice}`
  const refused = isUnclear ? 'passwordOrCodeRefused' : 'passwordRefused'
  const words: Words = { reason: authType === 'password' ? refused : 'keyRefused', host, user: username }
  return new ConnectionFailure('SIGN_IN_REFUSED', reason, words)
}

const kindOf = ({ type }: AnyAuthMethod): AuthenticationType => (type === 'agent' ? 'publickey' : type)

async function listMethods(
  { username, host, authType, ...account }: Account,
  /** Called with what the server asks besides the password. */
  refuse: (question: string) => void,
): Promise<AnyAuthMethod[]> {
  switch (authType) {
    case 'password': {
      const { password } = await account.readSecrets()
      if (!password) {
        const words: Words = { reason: 'noPassword', user: username, host }
        throw new ConnectionFailure('SIGN_IN_MISSING', `No password is saved for ${username}@${host}.`, words)
      }
      let isGiven = false
      // Many servers take the password only as the answer to a question.
      const prompt = (
        _: string,
        __: string,
        ___: string,
        prompts: Prompt[],
        answer: KeyboardInteractiveCallback,
      ) => {
        const other = prompts.find(
          ({ echo, prompt }, index) => echo || isGiven || index > 0 || ASKS_CODE.test(prompt),
        )
        // The server asks for a code or a new password. The old password must not be given as the answer.
        if (other) return refuse(other.prompt.trim())
        isGiven = true
        answer([password])
      }
      return [
        { type: 'password', username, password },
        { type: 'keyboard-interactive', username, prompt } as AnyAuthMethod,
      ]
    }
    case 'privateKey':
      return [{ type: 'publickey', username, key: await readPrivateKey(account) }]
    case 'agent':
      return [{ type: 'agent', username, agent: findAgent() }]
  }
}

/** How programs ask for a one-time code. For a password they ask in any language, by any name or by none. */
const ASKS_CODE = /\b(?:pass)?code\b|one.?time|\botp\b/i

function findAgent(): string {
  const path = findAgentPath()
  if (path) return path
  const words: Words = { reason: 'noAgent' }
  throw new ConnectionFailure('SIGN_IN_MISSING', 'No SSH agent runs on this machine.', words)
}
