/** The MCP servers as the host knows them, and which of them agents are offered. Only that choice is stored here. */
import { nanoid } from 'nanoid'
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import type { Failed } from '#shared/answers.ts'
import type {
  McpPromptInfo,
  McpResourceInfo,
  McpServerConfig,
  McpServerInfo,
  McpServerPatch,
  McpStatus,
  McpToolInfo,
} from '#shared/services/mcp.ts'
import { ipcClient } from '../base/ipc/ipc-client.ts'
import { createCalmStorage } from '../base/ipc/ipc-storage.ts'
import { asFailed, orThrow } from '../base/ipc/or-failed.ts'
import { reportRefusal } from '../base/ipc/secrets/refusals.ts'

/** By the id of the server; one that has no entry was never connected. */
interface McpConnections {
  serverStatuses: Record<string, McpStatus>
  serverTools: Record<string, McpToolInfo[]>
  serverResources: Record<string, McpResourceInfo[]>
  serverPrompts: Record<string, McpPromptInfo[]>
  /** Why a server is not connected, by its id. */
  serverErrors: Record<string, Failed | undefined>
}

export interface McpState extends McpConnections {
  servers: McpServerConfig[]
  /**
   * The servers that agents are offered, in the order in which they were activated. The choice outlives the connection, and
   * the application.
   */
  activeMcpIds: string[]
  /** The one that the settings show. */
  selectedServerId: string | null
}

export interface McpActions {
  loadServers(): Promise<void>
  /** Answers the new id. Fails with the reason, as the two below do; nothing has changed then. */
  addServer(server: Omit<McpServerConfig, 'id' | 'createdAt'>): Promise<string>
  updateServer(id: string, patch: McpServerPatch): Promise<void>
  removeServer(id: string): Promise<void>
  /** Connects the server, and offers it to agents from then on. Answers the reason of a failure. */
  connectServer(id: string): Promise<Failed | undefined>
  disconnectServer(id: string): Promise<void>
  /** Asks the server itself what it offers now. */
  refreshCapabilities(id: string): Promise<void>
  refreshServerInfo(id: string): Promise<void>
  refreshAllServers(): Promise<void>
  toggleActiveMcp(id: string): void
  /** The active servers, without those that are switched off in the settings. */
  getActiveMcps(): McpServerConfig[]
  setSelectedServer(id: string | null): void
}

export const useMcpStore = create<McpState & McpActions>()(
  persist(
    (set, get) => {
      const noteInfos = (...infos: McpServerInfo[]) =>
        set((state) => {
          const noted = connectionsOf(infos)
          return {
            serverStatuses: { ...state.serverStatuses, ...noted.serverStatuses },
            serverTools: { ...state.serverTools, ...noted.serverTools },
            serverResources: { ...state.serverResources, ...noted.serverResources },
            serverPrompts: { ...state.serverPrompts, ...noted.serverPrompts },
            serverErrors: { ...state.serverErrors, ...noted.serverErrors },
          }
        })
      const noteStatus = (id: string, status: McpStatus, failed?: Failed) =>
        noteInfos({ id, status, tools: [], resources: [], prompts: [], ...failed })

      return {
        ...connectionsOf([]),
        servers: [],
        activeMcpIds: [],
        selectedServerId: null,

        async loadServers() {
          try {
            set({ servers: await ipcClient.invoke('McpService.listServers') })
          } catch (error) {
            // The list also holds the servers' keys, which cannot be read while the protected storage is locked.
            reportRefusal('The MCP servers could not be read', error, get().loadServers)
          }
        },

        async addServer(fields) {
          const server = { ...fields, id: nanoid(), createdAt: Date.now() }
          orThrow(await ipcClient.invoke('McpService.addServer', server))
          set(({ servers }) => ({ servers: [...servers, server] }))
          return server.id
        },

        async updateServer(id, patch) {
          orThrow(await ipcClient.invoke('McpService.updateServer', { id, patch }))
          set(({ servers }) => ({
            servers: servers.map((server) => (server.id === id ? applyPatch(server, patch) : server)),
          }))
        },

        async removeServer(id) {
          orThrow(await ipcClient.invoke('McpService.removeServer', id))
          set(({ servers, activeMcpIds, selectedServerId }) => ({
            servers: servers.filter((server) => server.id !== id),
            activeMcpIds: activeMcpIds.filter((active) => active !== id),
            selectedServerId: selectedServerId === id ? null : selectedServerId,
          }))
        },

        async connectServer(id) {
          noteStatus(id, 'connecting')
          const answer = await ipcClient.invoke('McpService.connectServer', id).catch(asFailed)
          if (answer.error !== undefined) {
            // "disconnected" by now means that the user has given up waiting.
            if (get().serverStatuses[id] !== 'disconnected') noteStatus(id, 'error', answer)
            return answer
          }
          await get().refreshServerInfo(id)
          if (!get().activeMcpIds.includes(id)) get().toggleActiveMcp(id)
        },

        async disconnectServer(id) {
          await ipcClient
            .invoke('McpService.disconnectServer', id)
            .catch((error) => console.error('[MCP] A server could not be disconnected:', error))
          noteStatus(id, 'disconnected')
        },

        async refreshCapabilities(id) {
          orThrow(await ipcClient.invoke('McpService.refreshCapabilities', id))
          await get().refreshServerInfo(id)
        },

        async refreshServerInfo(id) {
          const info = await ipcClient.invoke('McpService.getServerInfo', id).catch(withoutAnswer)
          if (info) noteInfos(info)
        },

        async refreshAllServers() {
          const { serverStatuses: before } = get()
          const infos = await ipcClient.invoke('McpService.getAllServersInfo').catch(withoutAnswer)
          // A server that was connected while the list was on its way has a newer state already.
          const isNews = ({ id }: McpServerInfo) => get().serverStatuses[id] === before[id]
          if (infos) noteInfos(...infos.filter(isNews))
        },

        toggleActiveMcp: (id) =>
          set(({ activeMcpIds }) => ({
            activeMcpIds: activeMcpIds.includes(id)
              ? activeMcpIds.filter((active) => active !== id)
              : [...activeMcpIds, id],
          })),

        getActiveMcps() {
          const { servers, activeMcpIds } = get()
          return servers.filter(({ id, enabled }) => enabled && activeMcpIds.includes(id))
        },

        setSelectedServer: (selectedServerId) => set({ selectedServerId }),
      }
    },
    {
      name: 'Zenthari-mcp',
      skipHydration: true,
      storage: createCalmStorage<Pick<McpState, 'activeMcpIds'>>(),
      partialize: ({ activeMcpIds }) => ({ activeMcpIds }),
    },
  ),
)

function connectionsOf(infos: McpServerInfo[]): McpConnections {
  const collect = <Value>(read: (info: McpServerInfo) => Value) =>
    Object.fromEntries(infos.map((info) => [info.id, read(info)]))
  return {
    serverStatuses: collect(({ status }) => status),
    serverTools: collect(({ tools }) => tools),
    serverResources: collect(({ resources }) => resources),
    serverPrompts: collect(({ prompts }) => prompts),
    serverErrors: collect(({ error, words }) => (error === undefined ? undefined : { error, words })),
  }
}

function applyPatch(server: McpServerConfig, patch: McpServerPatch): McpServerConfig {
  const fields = Object.entries({ ...server, ...patch }).filter(([, value]) => value !== null)
  return Object.fromEntries(fields) as unknown as McpServerConfig
}

/** Without an answer, the state on the screen stays as it is. */
function withoutAnswer(error: unknown): undefined {
  console.error('[MCP] The state of the servers could not be read:', error)
}
