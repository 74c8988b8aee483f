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

/** Whoever writes in a chat may be anybody: what its owner has not allowed, nobody may. */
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
  /** One that has no entry was never started. */
  pluginStatuses: Record<string, PluginState>
  /** They run with another name or other keys than they have by now. */
  outdatedPluginIds: string[]
  /** Those whose tools are offered in the user's own conversations: every enabled one, until it is switched off there. */
  activePluginIds: string[]
  /** Its owner waits for its start, and sees there how that goes. */
  startingPluginId: string | null
  /** By conversation: how many messages of its chat nobody has turned to yet. */
  waitingQuestions: Record<string, number>
}

interface BotActions {
  /** What agents have to know of them, without a look at their keys. Fails with the reason. */
  readPlugins(): Promise<void>
  /** All of them, for their owner. Fails with the reason; what was there stays. */
  loadPlugins(): Promise<void>
  loadStatuses(): Promise<void>
  /** These fail with the reason, and nothing has changed then. */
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
      // As the host has tidied it: permissions, above all, hold as they stand there.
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

/** One that is gone goes by its id. */
export const nameBot = (id: unknown): string => findPlugin(id)?.name ?? String(id)

export function openBotSettings(id: string): void {
  usePluginStore.getState().setSelectedPlugin(id)
  useUIStore.getState().openSettingsPage('plugin')
}

/** One that was not in use before is offered at once. */
function listActive({ plugins: before, activePluginIds }: BotState, plugins: PluginInstance[]): string[] {
  const known = new Set(before.filter(({ enabled }) => enabled).map(({ id }) => id))
  return plugins
    .filter(({ id, enabled }) => enabled && (!known.has(id) || activePluginIds.includes(id)))
    .map(({ id }) => id)
}
