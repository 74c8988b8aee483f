/** The bots in the chats of messaging platforms, as the host knows them, and which of them agents are offered. In memory only. */
import { create } from 'zustand'
import type {
  PluginFeatures,
  PluginInstance,
  PluginPatch,
  PluginPermissions,
  PluginProviderDescriptor,
  PluginState,
} from '#shared/services/bots.ts'
import { ipcClient } from '../base/ipc/ipc-client.ts'
import { orThrow } from '../base/ipc/or-failed.ts'
import { useUIStore } from './ui-store.ts'

/** Anybody can write in a bot's chat, so nothing is allowed until the bot's owner allows it. */
export const DEFAULT_PLUGIN_PERMISSIONS: PluginPermissions = {
  allowReadHome: false,
  readablePathPrefixes: [],
  allowShell: false,
  allowWriteOutside: false,
  allowSubAgents: false,
}

export const DEFAULT_PLUGIN_FEATURES: PluginFeatures = {
  autoReply: true,
  streamingReply: true,
  autoStart: true,
}

interface BotState {
  /** In the host's order. Their keys are there once `loadPlugins` has read them. */
  plugins: PluginInstance[]
  providers: PluginProviderDescriptor[]
  /** The one that the settings show. */
  selectedPluginId: string | null
  /** By bot; a bot without an entry was never started. */
  pluginStatuses: Record<string, PluginState>
  /** Running bots whose name or keys have changed since they were started. */
  outdatedPluginIds: string[]
  /** Bots whose tools are offered in the user's own conversations: every enabled one, until it is switched off there. */
  activePluginIds: string[]
  /** The bot that its owner is starting right now. He sees in the settings how that goes, and needs no notice of it. */
  startingPluginId: string | null
  /** By session: how many messages of a bot's chat nobody has turned to yet. */
  waitingQuestions: Record<string, number>
}

interface BotActions {
  /** Reads what agents have to know of the bots, without a look at their keys. Fails with the reason. */
  readPlugins(): Promise<void>
  /** Reads the bots with their keys, for their owner. Fails with the reason; what was there stays. */
  loadPlugins(): Promise<void>
  loadStatuses(): Promise<void>
  /** This and the next three fail with the reason, and nothing has changed then. */
  updatePlugin(id: string, patch: PluginPatch): Promise<void>
  removePlugin(id: string): Promise<void>
  startPlugin(id: string): Promise<void>
  stopPlugin(id: string): Promise<void>
  noteStatus(state: PluginState): void
  noteWaiting(sessionId: string, count: number): void
  setSelectedPlugin(id: string | null): void
  toggleActivePlugin(id: string): void
  getActivePlugins(): PluginInstance[]
  getDescriptor(type: string): PluginProviderDescriptor | undefined
}

export const usePluginStore = create<BotState & BotActions>()((set, get) => {
  const take = (plugins: PluginInstance[]) =>
    set((state) => ({ plugins, activePluginIds: listActive(state, plugins) }))

  return {
    plugins: [],
    providers: [],
    selectedPluginId: null,
    pluginStatuses: {},
    outdatedPluginIds: [],
    activePluginIds: [],
    startingPluginId: null,
    waitingQuestions: {},

    async readPlugins() {
      const [providers, plugins] = await Promise.all([
        ipcClient.invoke('PluginHost.listProviders'),
        ipcClient.invoke('PluginHost.readPlugins'),
      ])
      set({ providers })
      take(plugins)
    },

    async loadPlugins() {
      set({ providers: await ipcClient.invoke('PluginHost.listProviders') })
      take(await ipcClient.invoke('PluginHost.listPlugins'))
    },

    async loadStatuses() {
      const states = await ipcClient.invoke('PluginHost.getStatuses')
      set({ pluginStatuses: Object.fromEntries(states.map((state) => [state.pluginId, state])) })
    },

    async updatePlugin(id, patch) {
      // The store takes the bot from the host's answer, since the host checks the patch and its permissions are those that
      // count.
      const { plugin: changed } = orThrow(await ipcClient.invoke('PluginHost.updatePlugin', { id, patch }))
      if ((patch.name || patch.config) && /running|connecting/.test(get().pluginStatuses[id]?.status ?? ''))
        set(({ outdatedPluginIds }) => ({ outdatedPluginIds: [...outdatedPluginIds, id] }))
      const config = patch.config ?? get().plugins.find((plugin) => plugin.id === id)?.config
      take(get().plugins.map((plugin) => (plugin.id === id ? { ...changed, config: config ?? {} } : plugin)))
    },

    async removePlugin(id) {
      orThrow(await ipcClient.invoke('PluginHost.removePlugin', id))
      take(get().plugins.filter((plugin) => plugin.id !== id))
      set(({ selectedPluginId }) => (selectedPluginId === id ? { selectedPluginId: null } : {}))
    },

    async startPlugin(id) {
      set(({ outdatedPluginIds }) => ({
        outdatedPluginIds: outdatedPluginIds.filter((old) => old !== id),
        startingPluginId: id,
      }))
      const answer = await ipcClient.invoke('PluginHost.startPlugin', id).finally(() => {
        set({ startingPluginId: null })
      })
      orThrow(answer)
    },
    async stopPlugin(id) {
      orThrow(await ipcClient.invoke('PluginHost.stopPlugin', id))
    },

    noteStatus: (state) =>
      set(({ pluginStatuses }) => ({ pluginStatuses: { ...pluginStatuses, [state.pluginId]: state } })),

    noteWaiting: (sessionId, count) =>
      set(({ waitingQuestions: { [sessionId]: _before, ...others } }) => ({
        waitingQuestions: count ? { ...others, [sessionId]: count } : others,
      })),

    setSelectedPlugin: (selectedPluginId) => set({ selectedPluginId }),

    toggleActivePlugin: (id) =>
      set(({ activePluginIds }) => ({
        activePluginIds: activePluginIds.includes(id)
          ? activePluginIds.filter((active) => active !== id)
          : [...activePluginIds, id],
      })),

    getActivePlugins() {
      const { plugins, activePluginIds } = get()
      return plugins.filter(({ id }) => activePluginIds.includes(id))
    },

    getDescriptor: (type) => get().providers.find((provider) => provider.type === type),
  }
})

export const findPlugin = (id: unknown) =>
  usePluginStore.getState().plugins.find((plugin) => plugin.id === id)

/** A bot that was deleted is named by its id. */
export const nameBot = (id: unknown): string => findPlugin(id)?.name ?? String(id)

export function openBotSettings(id: string): void {
  usePluginStore.getState().setSelectedPlugin(id)
  useUIStore.getState().openSettingsPage('plugin')
}

/** A bot that was not enabled before is offered to agents at once. */
function listActive({ plugins: before, activePluginIds }: BotState, plugins: PluginInstance[]): string[] {
  const known = new Set(before.filter(({ enabled }) => enabled).map(({ id }) => id))
  return plugins
    .filter(({ id, enabled }) => enabled && (!known.has(id) || activePluginIds.includes(id)))
    .map(({ id }) => id)
}
