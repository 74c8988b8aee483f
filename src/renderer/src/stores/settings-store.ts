/** The user's general preferences, one flat record. */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { ipcClient } from '../base/ipc/ipc-client.ts'
import { ipcStorage } from '../base/ipc/ipc-storage.ts'
import { keepSecretsApart } from '../base/ipc/secrets/keep-apart.ts'
import { readSecret } from '../base/ipc/secrets/read-secret.ts'

export interface AppSettings {
  /** `provider`, `apiKey`, `baseUrl`, `model`, `fastModel`: the request configuration when no provider is set up. */
  provider: string
  /** Never written to the settings file. */
  apiKey: string
  baseUrl: string
  model: string
  fastModel: string
  maxTokens: number
  temperature: number
  /** The user's own instructions, added to every system prompt. */
  systemPrompt: string
  theme: 'light' | 'dark' | 'system'
  language: 'zh' | 'en'
  /** Tool calls run without asking. */
  autoApprove: boolean
  devMode: boolean
  thinkingEnabled: boolean
  reasoningEffort: string
  teamToolsEnabled: boolean
  contextCompressionEnabled: boolean
  /** The host reads this setting, from the settings file. */
  enableUpdateCheck: boolean
  userName: string
  /** Where "Help Center" leads; without one there is no such link. */
  helpAddress: string
  /** `AGENTS.md` files that are links out of their folder, with the file that agents may read through each. */
  followedLinks: Record<string, string>
  skillsMarketApiKey: string
  webSearchEnabled: boolean
  webSearchProvider: string
  webSearchApiKey: string
  webSearchMaxResults: number
  /** In milliseconds. */
  webSearchTimeout: number
}

export interface SettingsActions {
  updateSettings(patch: Partial<AppSettings>): void
  /** All but those of `PERSONAL`. */
  resetSettings(): void
}

const INITIAL_SETTINGS: AppSettings = {
  provider: 'anthropic',
  apiKey: '',
  baseUrl: '',
  model: 'claude-sonnet-4-20250514',
  fastModel: 'claude-3-5-haiku-20241022',
  maxTokens: 32000,
  temperature: 0.7,
  systemPrompt: '',
  theme: 'system',
  language: 'zh',
  autoApprove: false,
  devMode: false,
  thinkingEnabled: false,
  reasoningEffort: 'medium',
  teamToolsEnabled: false,
  contextCompressionEnabled: true,
  enableUpdateCheck: false,
  userName: '',
  helpAddress: '',
  followedLinks: {},
  skillsMarketApiKey: '',
  webSearchEnabled: false,
  webSearchProvider: 'tavily',
  webSearchApiKey: '',
  webSearchMaxResults: 5,
  webSearchTimeout: 30000,
}

/**
 * What a reset leaves alone: who the user is, their language, and their keys, each with its service, since no other one must
 * get it.
 */
const PERSONAL = [
  'userName',
  'language',
  'apiKey',
  'provider',
  'baseUrl',
  'model',
  'fastModel',
  'webSearchApiKey',
  'webSearchProvider',
  'skillsMarketApiKey',
] satisfies (keyof AppSettings)[]

const secrets = keepSecretsApart<Omit<AppSettings, 'apiKey'>>(ipcStorage, {
  owners: (settings) => [['settings', settings]],
  fields: ['skillsMarketApiKey', 'webSearchApiKey'],
  check(stored) {
    const settings = Object.fromEntries(Object.entries(stored).filter(isFit))
    isOnInFile = settings.autoApprove === true
    return { ...settings, autoApprove: false }
  },
})

let isOnInFile = false

/**
 * Whether `autoApprove` is on in the settings file. That alone switches nothing on, since others than the user can write
 * there.
 */
export const isAutoApproveInFile = () => isOnInFile

/** A value of another kind than the setting has gives way to the default. */
function isFit([name, value]: [string, unknown]): boolean {
  const fits = value !== null && typeof value === typeof INITIAL_SETTINGS[name as keyof AppSettings]
  return !(name in INITIAL_SETTINGS) || fits
}

export const useSettingsStore = create<AppSettings & SettingsActions>()(
  persist(
    (set) => ({
      ...INITIAL_SETTINGS,
      updateSettings: (patch) => set(patch),
      resetSettings: () =>
        set((settings) => ({
          ...INITIAL_SETTINGS,
          ...Object.fromEntries(PERSONAL.map((name) => [name, settings[name]])),
        })),
    }),
    {
      // Every settings file so far holds the settings under this name.
      name: 'mendril-settings',
      skipHydration: true,
      storage: secrets.storage,
      partialize: ({ apiKey, updateSettings, resetSettings, ...kept }) => kept,
    },
  ),
)

/** Asks again for keys that could not be read yet: await it before one of them is used. */
export const recallSettingsSecrets = secrets.attach(useSettingsStore)

/** An early version kept the key of the fallback provider in the clear, at the top of the settings file. */
export function loadFallbackKey(): void {
  readSecret(
    { owner: 'settings', field: 'apiKey' },
    {
      async read() {
        const value = await ipcClient.invoke('SettingsFile.get', 'apiKey')
        return typeof value === 'string' ? value : null
      },
      remove: () => ipcClient.invoke('SettingsFile.set', { key: 'apiKey', value: undefined }),
    },
  ).then(
    (apiKey) => {
      if (apiKey && !useSettingsStore.getState().apiKey)
        useSettingsStore.getState().updateSettings({ apiKey })
    },
    (error) => console.error('[Settings] The API key could not be read:', error),
  )
}
