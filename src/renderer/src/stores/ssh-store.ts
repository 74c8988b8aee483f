/**
 * The saved connections to other machines, the terminals there, and the uploads to them. The host keeps all of it. The store
 * begins empty and is loaded when first needed, except for what the host reports by itself.
 */
import { nanoid } from 'nanoid'
import { create } from 'zustand'
import type { Done, Failed } from '#shared/answers.ts'
import type {
  SshConnection,
  SshConnectionChange,
  SshGroup,
  SshSessionInfo,
  SshUploadEvent,
} from '#shared/services/ssh.ts'
import { addressOf } from '#shared/ssh-address.ts'
import { ipcClient } from '../base/ipc/ipc-client.ts'
import { asFailed, orThrow } from '../base/ipc/or-failed.ts'
import { askAboutKey, forgetRefusedKeys } from './ssh/changed-keys.ts'
import { closeTab, moveFiles, openTab, type SshTab, type SshTabs } from './ssh/tabs.ts'

export interface SshUploadTask extends SshUploadEvent {
  updatedAt: number
}

interface SshState extends SshTabs {
  groups: SshGroup[]
  connections: SshConnection[]
  /** The terminals, whether they have a tab or not. */
  sessions: Record<string, SshSessionInfo>
  /** Until this is true, nobody knows whether there are any connections. */
  _loaded: boolean
  fileExplorerOpen: boolean
  uploadTasks: Record<string, SshUploadTask>
}

type NewConnection = { name: string; host: string; username: string } & SshConnectionChange

/** Actions that change groups and connections fail with the host's reason; nothing has changed then. */
interface SshActions {
  loadAll(): Promise<void>
  createGroup(name: string): Promise<void>
  updateGroup(id: string, name: string): Promise<void>
  deleteGroup(id: string): Promise<void>
  createConnection(fields: NewConnection): Promise<void>
  updateConnection(id: string, fields: SshConnectionChange): Promise<void>
  deleteConnection(id: string): Promise<void>
  testConnection(id: string): Promise<Done | Failed>

  /** Opens a terminal, or brings back one that was lost. The reason of a failure is also kept with the session. */
  connect(session: TerminalRequest): Promise<Done | Failed>
  disconnect(sessionId: string): Promise<void>
  openTab(tab: SshTab): void
  /** Files of a server have moved: `move` answers the new path of each, and their open tabs follow. */
  moveFiles(connectionId: string, move: (path: string) => string | undefined): void
  /** A connected terminal goes on without its tab; one that is not connected is given up. */
  closeTab(id: string): void
  setActiveTab(id: string | null): void
  toggleFileExplorer(): void

  startUpload(upload: UploadRequest): Promise<Done | Failed>
  cancelUpload(taskId: string): Promise<void>
  clearUploadTask(taskId: string): void
}

interface TerminalRequest {
  sessionId: string
  connectionId: string
}

interface UploadRequest {
  taskId: string
  connectionId: string
  localPath: string
  remoteDir: string
  replaces?: boolean
}

export const useSshStore = create<SshState & SshActions>()((set, get) => {
  const last = (items: { sortOrder: number }[]) => Math.max(0, ...items.map(({ sortOrder }) => sortOrder))
  const change = async (request: Promise<Done | Failed>) => {
    orThrow(await request)
    await get().loadAll()
  }

  return {
    groups: [],
    connections: [],
    sessions: {},
    _loaded: false,
    openTabs: [],
    activeTabId: null,
    fileExplorerOpen: true,
    uploadTasks: {},

    async loadAll() {
      try {
        const [groups, connections, sessions] = await Promise.all([
          ipcClient.invoke('SshService.listGroups'),
          ipcClient.invoke('SshService.listConnections'),
          ipcClient.invoke('SshService.listSessions'),
        ])
        const byId = Object.fromEntries(sessions.map((session) => [session.sessionId, session]))
        // Terminals that are known already stay as they are, since events have told what is newer of them.
        set((state) => ({ groups, connections, sessions: { ...byId, ...state.sessions }, _loaded: true }))
      } catch (error) {
        console.error('[SshStore] Failed to load:', error)
        set({ _loaded: true })
      }
    },

    createGroup: (name) =>
      change(
        ipcClient.invoke('SshService.createGroup', {
          id: `sshg-${nanoid()}`,
          name,
          sortOrder: last(get().groups) + 1,
        }),
      ),
    updateGroup: (id, name) => change(ipcClient.invoke('SshService.updateGroup', { id, name })),
    deleteGroup: (id) => change(ipcClient.invoke('SshService.deleteGroup', { id })),
    createConnection: (fields) =>
      change(
        ipcClient.invoke('SshService.createConnection', {
          id: `sshc-${nanoid()}`,
          sortOrder: last(get().connections) + 1,
          ...fields,
        }),
      ),
    updateConnection: (id, fields) =>
      change(ipcClient.invoke('SshService.updateConnection', { id, ...fields })),
    deleteConnection: (id) => change(ipcClient.invoke('SshService.deleteConnection', { id })),
    testConnection(id) {
      forgetRefusedKeys()
      return ipcClient.invoke('SshService.testConnection', { id }).catch(asFailed)
    },

    async connect(terminal) {
      const { sessionId, connectionId } = terminal
      forgetRefusedKeys()
      noteSession({ sessionId, connectionId, status: 'connecting' })
      const answer = await ipcClient.invoke('SshService.connect', terminal).catch(asFailed)
      // The host reports the failure as well, unless it could not be asked. A tab that was closed meanwhile has no session.
      if (answer.error !== undefined && get().sessions[sessionId]?.status === 'connecting') {
        noteSession({ sessionId, connectionId, status: 'error', error: answer.error })
      }
      return answer
    },
    async disconnect(sessionId) {
      await ipcClient.invoke('SshService.disconnect', { sessionId }).catch(asFailed)
      endSession(sessionId)
    },

    openTab: (tab) => set((state) => openTab(state, tab)),
    moveFiles: (connectionId, move) => set((state) => moveFiles(state, connectionId, move)),
    closeTab(id) {
      set((state) => closeTab(state, id))
      const session = get().sessions[id]
      if (session && session.status !== 'connected') void get().disconnect(id)
    },
    setActiveTab: (activeTabId) => set({ activeTabId }),
    toggleFileExplorer: () => set(({ fileExplorerOpen }) => ({ fileExplorerOpen: !fileExplorerOpen })),

    startUpload(upload) {
      forgetRefusedKeys()
      return ipcClient.invoke('SshService.startUpload', upload).catch(asFailed)
    },
    async cancelUpload(taskId) {
      await ipcClient.invoke('SshService.cancelUpload', { taskId }).catch(asFailed)
    },
    clearUploadTask: (taskId) => set(({ uploadTasks: { [taskId]: _, ...uploadTasks } }) => ({ uploadTasks })),
  }
})

function noteSession(session: SshSessionInfo): void {
  useSshStore.setState(({ sessions }) => ({ sessions: { ...sessions, [session.sessionId]: session } }))
}

function endSession(sessionId: string): void {
  useSshStore.setState((state) => {
    const { [sessionId]: _, ...sessions } = state.sessions
    return { sessions, ...closeTab(state, sessionId) }
  })
}

let loading: Promise<void> | undefined

/** Loads the connections once; from then on the host tells of changes. */
export function loadServers(): Promise<void> {
  loading ??= useSshStore.getState().loadAll()
  return loading
}

/** Where a connection leads at this moment. */
export async function findAddress(connectionId: string | undefined): Promise<string | undefined> {
  if (!connectionId) return undefined
  await loadServers()
  const connection = useSshStore.getState().connections.find(({ id }) => id === connectionId)
  return connection && addressOf(connection)
}

/**
 * Set while there are terminals, which outlast a reload of the window. Without any, the new page does not ask for them,
 * since that takes the host some memory.
 */
const HAS_TERMINALS = 'zenthari-has-terminals'

/** A start step: agents use servers too while their page has never been opened. */
export function followServers(): () => void {
  if (sessionStorage.getItem(HAS_TERMINALS)) void loadServers()
  const undoings = [
    useSshStore.subscribe(({ sessions }, before) => {
      if (sessions === before.sessions) return
      if (Object.keys(sessions).length) sessionStorage.setItem(HAS_TERMINALS, 'true')
      else sessionStorage.removeItem(HAS_TERMINALS)
    }),
    ipcClient.on('SshService.configChanged', () => {
      if (useSshStore.getState()._loaded) void useSshStore.getState().loadAll()
    }),
    ipcClient.on('SshService.sessionStatus', (session) => {
      if (session.status === 'disconnected') endSession(session.sessionId)
      else noteSession(session)
    }),
    ipcClient.on('SshService.uploadEvent', (event) =>
      useSshStore.setState(({ uploadTasks }) => ({
        uploadTasks: { ...uploadTasks, [event.taskId]: { ...event, updatedAt: Date.now() } },
      })),
    ),
    ipcClient.on('SshService.hostKeyChanged', askAboutKey),
  ]
  return () => {
    for (const undo of undoings) undo()
  }
}
