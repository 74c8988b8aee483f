/** With what a user signs in to one server. */
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import type { AnyAuthMethod, AuthenticationType, KeyboardInteractiveCallback, Prompt } from 'ssh2'
import ssh2 from 'ssh2'
import { errorMessage } from '#shared/error-message.ts'
import { findAgentPath } from './agent-path.ts'
import type { SavedConnection } from './connection-list.ts'
import { ConnectionFailure } from './failure.ts'

export type Account = Pick<
  SavedConnection,
  'host' | 'port' | 'username' | 'authType' | 'privateKeyPath' | 'readSecrets'
>

/** Answers what to try next among what the server takes, or nothing when there is nothing left. */
export type SignIn = (accepted: AuthenticationType[] | null) => AnyAuthMethod | undefined

export async function prepareSignIn(account: Account): Promise<SignIn> {
  const { username } = account
  const methods = await listMethods(account)
  let attempt = 0
  return (accepted) => {
    attempt++
    // It only asks what the server takes.
    if (attempt === 1) return { type: 'none', username }
    // A wrong password is not given a second time by another way: some servers lock people out soon.
    if (attempt > 2) return undefined
    return methods.find(({ type }) => accepted?.includes(type === 'agent' ? 'publickey' : type))
  }
}

async function listMethods({ username, authType, ...account }: Account): Promise<AnyAuthMethod[]> {
  switch (authType) {
    case 'password': {
      const { password } = await account.readSecrets()
      if (!password) throw new ConnectionFailure('SIGN_IN_REFUSED', `No password is saved for ${username}.`)
      // Many servers ask for the password in this form only.
      const prompt = (
        _: string,
        __: string,
        ___: string,
        prompts: Prompt[],
        answer: KeyboardInteractiveCallback,
      ) => answer(prompts.map(({ echo }) => (echo ? '' : password)))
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

function findAgent(): string {
  const path = findAgentPath()
  if (!path) throw new ConnectionFailure('SIGN_IN_REFUSED', 'No SSH agent runs on this machine.')
  return path
}

async function readPrivateKey({
  privateKeyPath,
  readSecrets,
}: Pick<Account, 'privateKeyPath' | 'readSecrets'>) {
  if (!privateKeyPath) throw new ConnectionFailure('KEY_UNREADABLE', 'No private key is chosen.')
  const path = privateKeyPath.replace(/^~(?=[\\/])/, homedir())
  const content = await readFile(path).catch((error) => {
    throw new ConnectionFailure('KEY_UNREADABLE', `Failed to read private key: ${errorMessage(error)}`, error)
  })
  const isLocked = isEncrypted(content.toString('latin1'))
  const passphrase = isLocked ? (await readSecrets()).passphrase : ''
  const key = ssh2.utils.parseKey(content, passphrase || undefined)
  if (key instanceof Error) {
    if (isLocked) {
      const wanted = passphrase ? 'another passphrase' : 'a passphrase'
      throw new ConnectionFailure('KEY_LOCKED', `The private key ${path} needs ${wanted}.`, key)
    }
    const reason = `${path} is no private key that can be read: ${key.message}`
    throw new ConnectionFailure('KEY_UNREADABLE', reason, key)
  }
  if (!key.isPrivateKey()) {
    const reason = `${path} is a public key. Choose the private one that belongs to it.`
    throw new ConnectionFailure('KEY_UNREADABLE', reason)
  }
  return key
}

/** In each of the forms that keys have. */
function isEncrypted(text: string): boolean {
  if (/ENCRYPTED|^Encryption: (?!none)/m.test(text)) return true
  const [, body] = text.match(/BEGIN OPENSSH PRIVATE KEY-+([^-]+)/) ?? []
  // Behind a magic word and its length comes the name of the cipher.
  return !!body && Buffer.from(body, 'base64').toString('latin1', 19, 23) !== 'none'
}
