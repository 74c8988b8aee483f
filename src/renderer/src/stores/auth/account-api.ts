/**
 * The maker's account service: JSON over HTTP, sent by the host since the service allows no foreign origin.
 * Its answers say in their `success` field how a request went, whatever the HTTP status.
 */
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { orThrow } from '../../base/ipc/or-failed.ts'
import { readSecret } from '../../base/ipc/secrets/read-secret.ts'
import { texts } from '../../locales/texts.ts'
import { isKnownAddress } from '../provider/readiness.ts'

/** Used unless `settings.json` names another under "accountServiceUrl". */
const DEFAULT_ADDRESS = 'https://account.zenthari.example/api'

const TOKEN = { owner: 'account', field: 'token' }
/** Where an earlier version kept the token, in the clear. */
const OLD_TOKEN_KEY = 'auth_token'

export interface AccountUser {
  id: string
  email: string
  nickname: string
  avatar: string
  /** Whatever else the service sends is kept. */
  [field: string]: unknown
}

interface AccountAnswer {
  success: boolean
  error?: string
  token?: string
  user?: AccountUser
}

export const authApi = {
  /** False as long as the address is only a placeholder. */
  hasService: async (): Promise<boolean> => isKnownAddress(await findAddress()),

  /** Has a sign-in code sent to the address. */
  sendCode: (email: string): Promise<AccountAnswer> => request('/auth/send-code', { email }),

  async login(email: string, code: string, nickname?: string) {
    const answer = await request('/auth/login', { email, code, nickname })
    if (answer.success && answer.token) {
      await ipcClient.invoke('SecretStore.set', { ...TOKEN, value: answer.token })
    }
    return answer
  },

  getProfile: (): Promise<AccountAnswer> => request('/auth/profile'),

  /** Forgets the token; the service is not asked. */
  async logout(): Promise<void> {
    localStorage.removeItem(OLD_TOKEN_KEY)
    await ipcClient.invoke('SecretStore.delete', TOKEN)
  },

  getToken: (): Promise<string | null> =>
    readSecret(TOKEN, {
      read: () => localStorage.getItem(OLD_TOKEN_KEY),
      remove: () => localStorage.removeItem(OLD_TOKEN_KEY),
    }),

  isAuthenticated: async (): Promise<boolean> => (await authApi.getToken()) !== null,
}

async function request(path: string, body?: object): Promise<AccountAnswer> {
  const address = await findAddress()
  // Without a service, a request would look like a failure of the user's own network.
  if (!isKnownAddress(address))
    return { success: false, error: texts.t('account.noService', { ns: 'layout' }) }
  const token = await authApi.getToken()
  const answer = await ipcClient.invoke('ApiProxy.request', {
    url: address + path,
    method: body ? 'POST' : 'GET',
    headers: {
      'Content-Type': 'application/json',
      ...(token && { Authorization: `Bearer ${token}` }),
    },
    body: body && JSON.stringify(body),
  })
  return JSON.parse(orThrow(answer).body)
}

async function findAddress(): Promise<string> {
  const address = await ipcClient.invoke('SettingsFile.get', 'accountServiceUrl')
  if (typeof address !== 'string' || !address) return DEFAULT_ADDRESS
  const { protocol, hostname } = new URL(address)
  const isThisMachine = ['localhost', '127.0.0.1', '[::1]'].includes(hostname)
  if (protocol === 'https:' || (protocol === 'http:' && isThisMachine)) return address.replace(/\/+$/, '')
  throw new Error(`The account service must be reached over https, not at ${address}.`)
}
