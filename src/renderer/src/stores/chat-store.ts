/**
 * The conversations: what the user sees of them, in memory and in the database. An action changes memory
 * first and then sends the same change to the database, without making anyone wait.
 */
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { ipcClient } from '../base/ipc/ipc-client.ts'
import { texts } from '../locales/texts.ts'
import { createCalmStore } from './calm-store.ts'
import { createEdits } from './chat/edits.ts'
import { mergeMessages, mergeRow, mergeSessions } from './chat/loading.ts'
import { createMessageActions, type MessageActions } from './chat/message-actions.ts'
import {
  copySession,
  isFullyLoaded,
  newSession,
  rowsToMessages,
  type Session,
  UNTITLED,
} from './chat/session.ts'
import { shownTitle } from './chat/shown-title.ts'
import { adoptModel, dropSideData, showSideData } from './chat/side-data.ts'
import {
  activate,
  addSession,
  type ChatState,
  changeSession,
  findSession,
  isPlanned,
  removeSession,
  type SessionChoice,
} from './chat/state.ts'
import { useProviderStore } from './provider-store.ts'
import { useSettingsStore } from './settings-store.ts'
import { useUIStore, type WorkMode } from './ui-store.ts'
import { whenLoaded } from './when-loaded.ts'

export interface ChatActions extends MessageActions {
  getActiveSession(): Session | undefined

  /** All conversations, or only so many that have changed last. */
  loadFromDb(most?: number): Promise<void>
  /**
   * Answers when all that has changed in the session is on disk. Whoever begins what cannot be undone, such as a
   * tool call, waits for it. It never fails: what the disk refuses is saved later, and the user is told.
   */
  whenStored(sessionId: string): Promise<void>
  /** Loads all messages of the session, unless they are in memory already. With `force`, loads them in any case. */
  loadSessionMessages(sessionId: string, force?: boolean): Promise<void>
  /** Takes over what the host has changed in the session's row, or the session as a whole when it is new. */
  loadSessionRow(sessionId: string): Promise<void>

  /** Choices that are not given stay as they are. */
  chooseForNextSession(choice: SessionChoice): void
  /** Begins a session with what `chooseForNextSession` was told, and makes it the active one; answers its id. */
  createSession(mode: WorkMode): string
  deleteSession(sessionId: string): void
  /** Deletes all sessions but those of bots. */
  clearAllSessions(): void
  clearSessionMessages(sessionId: string): void
  /**
   * Stores a session from a backup, which the next load lists. It does not come into memory, since a backup can hold more
   * than that. Fails when it is not stored.
   */
  importSession(session: Session): Promise<void>
  /** Brings back a deleted session. It becomes the active one, unless it is to stay behind. */
  restoreSession(
    session: Omit<Session, 'messageCount' | 'messagesLoaded'> & Partial<Session>,
    staysBehind?: boolean,
  ): void
  /** Answers the copy's id, or null when there is nothing to copy. */
  duplicateSession(sessionId: string): Promise<string | null>
  setActiveSession(sessionId: string | null): void

  updateSessionTitle(sessionId: string, title: string): void
  updateSessionIcon(sessionId: string, icon: string): void
  /** "code" only in developer mode. */
  updateSessionMode(sessionId: string, mode: WorkMode): void
  updateSessionModel(sessionId: string, providerId: string, modelId: string): void
  setWorkingFolder(sessionId: string, workingFolder: string | undefined): void
  setSshConnectionId(sessionId: string, connectionId: string | null): void
  /** Null stands for the conversation that is yet to begin. */
  setPlanMode(sessionId: string | null, isOn: boolean): void
  togglePinSession(sessionId: string): void
  /** Notes that what strangers have written in a chat has come into the session, whoever has read it. */
  noteChat(sessionId: string): void
}

export const useChatStore = createCalmStore<ChatState & ChatActions>((set, get) => {
  const edits = createEdits(set, get)
  const { find, database, patchSession, editSession } = edits

  /** Sessions of which memory knows more than the database. */
  const getAhead = () => new Set([...Object.keys(get().streamingMessages), ...database.getAhead()])

  return {
    sessions: [],
    activeSessionId: null,
    nextSession: {},
    streamingMessageId: null,
    streamingMessages: {},
    _loaded: false,

    getActiveSession: () => findSession(get(), get().activeSessionId),

    async loadFromDb(most) {
      const asked = get().sessions
      const ahead = getAhead()
      try {
        database.flush()
        const rows = await ipcClient.invoke('DbService.listSessions', most)
        for (const id of getAhead()) ahead.add(id)
        set((state) => {
          const sessions = mergeSessions(asked, state.sessions, rows, ahead)
          // Only the first load puts a session on screen. If there is none later, the user has left for the home page.
          const first = state.sessions.length ? undefined : sessions[0]
          const active = findSession({ sessions }, state.activeSessionId) ?? first
          return activate({ ...state, sessions, _loaded: true }, active?.id ?? null)
        })
        const { activeSessionId } = get()
        if (activeSessionId) await get().loadSessionMessages(activeSessionId)
      } catch (error) {
        console.error('[ChatStore] Failed to load from DB:', error)
        offerRetry(error, () => get().loadFromDb())
        set({ _loaded: true })
      }
    },

    whenStored: database.whenStored,

    async loadSessionMessages(sessionId, force = false) {
      const asked = find(sessionId)
      if (!asked || (!force && isFullyLoaded(asked))) return
      const wasAhead = getAhead().has(sessionId)
      try {
        database.flush()
        const rows = await ipcClient.invoke('DbService.listMessages', sessionId)
        const stored = rowsToMessages(rows)
        const isAhead = wasAhead || getAhead().has(sessionId)
        set((state) =>
          changeSession(state, sessionId, (current) => mergeMessages(asked, current, stored, isAhead)),
        )
        // Messages are removed by position, so gaps and doubles in the stored order are repaired first.
        const session = find(sessionId)
        if (session && rows.some((row, index) => row.sort_order !== index)) database.replaceMessages(session)
      } catch (error) {
        console.error('[ChatStore] Failed to load session messages:', error)
        offerRetry(error, () => get().loadSessionMessages(sessionId, force))
      }
    },

    async loadSessionRow(sessionId) {
      const asked = find(sessionId)
      try {
        database.flush()
        const row = await ipcClient.invoke('DbService.getSessionRow', sessionId)
        if (!row || database.getAhead().includes(sessionId)) return
        set((state) => ({ ...state, sessions: mergeRow(asked, state.sessions, row) }))
        const session = find(sessionId)
        if (!session || sessionId !== get().activeSessionId) return
        if (session.providerId !== asked?.providerId || session.modelId !== asked?.modelId)
          adoptModel(session)
        await get().loadSessionMessages(sessionId)
      } catch (error) {
        console.error('[ChatStore] Failed to load a session:', error)
        offerRetry(error, () => get().loadSessionRow(sessionId))
      }
    },

    chooseForNextSession: (choice) =>
      set(({ nextSession }) => ({ nextSession: { ...nextSession, ...choice } })),

    createSession(mode) {
      const { activeProviderId, activeModelId } = useProviderStore.getState()
      const model = { providerId: activeProviderId ?? undefined, modelId: activeModelId || undefined }
      const { workingFolder, sshConnectionId, planMode } = get().nextSession
      const folder = mode === 'chat' ? {} : { workingFolder, sshConnectionId }
      const session = newSession(mode, { ...model, ...folder, planMode })
      set((state) => ({ ...addSession(state, session), nextSession: {} }))
      database.createSession(session)
      return session.id
    },

    deleteSession(sessionId) {
      set((state) => removeSession(state, sessionId))
      database.deleteSession(sessionId)
      dropSideData(sessionId)
      const { activeSessionId, loadSessionMessages } = get()
      if (activeSessionId) void loadSessionMessages(activeSessionId)
    },

    clearAllSessions() {
      const { sessions, streamingMessages } = get()
      const kept = sessions.filter(isOfBot)
      const cleared = sessions.filter((session) => !isOfBot(session))
      const streams = kept.flatMap(({ id }) => (streamingMessages[id] ? [[id, streamingMessages[id]]] : []))
      set((state) =>
        activate({ ...state, sessions: kept, streamingMessages: Object.fromEntries(streams) }, null),
      )
      // The database clears the sessions first: when `dropSideData` then deletes their tasks and plans one by one, there are
      // none left.
      database.clearAllSessions(cleared)
      for (const { id } of cleared) dropSideData(id)
    },

    clearSessionMessages(sessionId) {
      patchSession(sessionId, { messages: [], messageCount: 0, messagesLoaded: true })
      database.clearMessages(sessionId)
      editSession(sessionId, { title: UNTITLED, holdsChat: false, updatedAt: Date.now() })
      dropSideData(sessionId)
    },

    importSession: database.importSession,

    restoreSession(given, staysBehind = false) {
      const session = { ...given, messageCount: given.messages.length, messagesLoaded: true }
      set((state) => activate(addSession(state, session), staysBehind ? state.activeSessionId : session.id))
      database.createSession(session)
      database.replaceMessages(session)
    },

    async duplicateSession(sessionId) {
      await get().loadSessionMessages(sessionId)
      const source = find(sessionId)
      // When the messages could not be loaded, a copy would silently lack them.
      if (!source || !isFullyLoaded(source)) return null
      const title = texts.t('sidebar.copyOf', { ns: 'layout', title: shownTitle(source.title) })
      const copy = copySession(source, title)
      set((state) => addSession(state, copy))
      database.createSession(copy)
      database.replaceMessages(copy)
      return copy.id
    },

    setActiveSession(sessionId) {
      set((state) => activate(state, sessionId))
      if (sessionId) void get().loadSessionMessages(sessionId)
    },

    updateSessionTitle: (id, title) => editSession(id, { title, updatedAt: Date.now() }),
    updateSessionIcon: (id, icon) => editSession(id, { icon, updatedAt: Date.now() }),
    updateSessionModel: (id, providerId, modelId) =>
      editSession(id, { providerId, modelId, updatedAt: Date.now() }),
    updateSessionMode(id, mode) {
      if (mode === 'code' && !useSettingsStore.getState().devMode) {
        console.warn('[ChatStore] Cannot switch to code mode: devMode is disabled')
        return
      }
      editSession(id, { mode, updatedAt: Date.now() })
    },
    setWorkingFolder: (id, workingFolder) => editSession(id, { workingFolder }),
    setSshConnectionId: (id, connectionId) => editSession(id, { sshConnectionId: connectionId ?? undefined }),
    setPlanMode(id, planMode) {
      if (isPlanned(get(), id) === planMode) return
      if (id) editSession(id, { planMode })
      else get().chooseForNextSession({ planMode })
      if (id === get().activeSessionId) useUIStore.getState().showPlanMode(planMode)
    },
    togglePinSession(id) {
      const session = find(id)
      editSession(id, { pinned: session !== undefined && !session.pinned })
    },
    noteChat(id) {
      if (!find(id)?.holdsChat) editSession(id, { holdsChat: true })
    },

    ...createMessageActions(set, edits),
  }
})

// However another session comes on screen, all that stands beside it changes with it.
useChatStore.subscribe(({ activeSessionId }, previous) => {
  if (activeSessionId === previous.activeSessionId) return
  useUIStore.getState().showPlanMode(isPlanned(useChatStore.getState(), activeSessionId))
  showSideData(activeSessionId)
  // At the start, the stored choice of a model is still being loaded, and would replace the session's model.
  whenLoaded(useProviderStore, () => {
    const { getActiveSession, nextSession } = useChatStore.getState()
    adoptModel(getActiveSession() ?? nextSession)
  })
})

/**
 * Plan mode belongs to the conversation and comes back with it: who has looked elsewhere, or slept on a plan, must not
 * find files changed.
 */
useUIStore.subscribe(({ planMode }, previous) => {
  const { activeSessionId, setPlanMode } = useChatStore.getState()
  if (planMode !== previous.planMode) setPlanMode(activeSessionId, planMode)
})

const isOfBot = ({ pluginId }: Session) => pluginId !== undefined

/** Tells the user that something could not be read: an empty list alone would look as if everything were lost. */
function offerRetry(error: unknown, retry: () => Promise<void>): void {
  toast.error(texts.t('storage.unread', { ns: 'notices' }), {
    id: 'unread',
    description: errorMessage(error),
    duration: 15_000,
    action: { label: texts.t('action.retry'), onClick: () => void retry() },
  })
}
