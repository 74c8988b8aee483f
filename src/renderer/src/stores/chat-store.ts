/**
 * The conversations: what the user sees of them, in memory and in the database. An action changes memory
 * first and then sends the same change to the database, without making anyone wait.
 */
import { toast } from 'sonner'
import { create } from 'zustand'
import { errorMessage } from '#shared/error-message.ts'
import type { EncryptedContentProvider, ToolUseBlock, UnifiedMessage } from '../lib/api/messages.ts'
import { ipcClient } from '../lib/ipc/ipc-client.ts'
import { texts } from '../locales/texts.ts'
import { sanitizeToolBlocksForResend, stripSystemReminders } from './chat/clean-up.ts'
import {
  appendText,
  appendThinking,
  appendToolUse,
  completeThinking,
  setEncryptedThinking,
  setToolUseInput,
} from './chat/content.ts'
import { createChatDatabase } from './chat/database.ts'
import { mergeMessages, mergeSessions } from './chat/loading.ts'
import {
  copySession,
  isFullyLoaded,
  newSession,
  rowToMessage,
  type Session,
  UNTITLED,
} from './chat/session.ts'
import { adoptModel, afterProvidersLoaded, dropSideData, showSideData } from './chat/side-data.ts'
import {
  activate,
  addSession,
  type ChatState,
  changeMessage,
  changeSession,
  findSession,
  removeSession,
  setStreamingMessage,
} from './chat/state.ts'
import {
  addMessage,
  cutMessages,
  findLastAnswer,
  findLastUserText,
  replaceMessages,
} from './chat/transcript.ts'
import { useProviderStore } from './provider-store.ts'
import { useSettingsStore } from './settings-store.ts'
import { useUIStore, type WorkMode } from './ui-store.ts'

export interface ChatActions {
  getActiveSession(): Session | undefined
  getSessionMessages(sessionId: string): UnifiedMessage[]

  loadFromDb(): Promise<void>
  /**
   * Answers when all that has changed in the session is on disk. Whoever begins what cannot be undone, such as a
   * tool call, waits for it. It never fails: what the disk refuses is saved later, and the user is told.
   */
  whenStored(sessionId: string): Promise<void>
  /** Fetches only what is missing, unless forced. */
  loadSessionMessages(sessionId: string, force?: boolean): Promise<void>

  /** The new session becomes the active one; answers its id. */
  createSession(mode: WorkMode): string
  deleteSession(sessionId: string): void
  /** Those of bots stay. */
  clearAllSessions(): void
  clearSessionMessages(sessionId: string): void
  /** Brings back a deleted session, or adds one from a backup. */
  restoreSession(session: Omit<Session, 'messageCount' | 'messagesLoaded'> & Partial<Session>): void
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
  togglePinSession(sessionId: string): void

  setStreamingMessageId(sessionId: string, messageId: string | null): void
  addMessage(sessionId: string, message: UnifiedMessage): void
  updateMessage(sessionId: string, messageId: string, patch: Partial<UnifiedMessage>): void
  appendTextDelta(sessionId: string, messageId: string, text: string): void
  appendThinkingDelta(sessionId: string, messageId: string, text: string): void
  setThinkingEncryptedContent(
    sessionId: string,
    messageId: string,
    encryptedContent: string,
    provider: EncryptedContentProvider,
  ): void
  completeThinking(sessionId: string, messageId: string): void
  appendToolUse(sessionId: string, messageId: string, toolUse: ToolUseBlock): void
  updateToolUseInput(
    sessionId: string,
    messageId: string,
    toolUseId: string,
    input: ToolUseBlock['input'],
  ): void

  /** Removes the last answer and all that follows it; answers the text that it was an answer to. */
  removeLastAssistantMessage(sessionId: string): string | null
  removeLastUserMessage(sessionId: string): void
  /** Removes the message at this position and all later ones. */
  truncateMessagesFrom(sessionId: string, index: number): void
  replaceSessionMessages(sessionId: string, messages: UnifiedMessage[]): void
  /** Removes tool calls that failed or were cut off. */
  sanitizeToolErrorsForResend(sessionId: string): void
  stripOldSystemReminders(sessionId: string): void
}

export const useChatStore = create<ChatState & ChatActions>()((set, get) => {
  const find = (id: string) => findSession(get(), id)
  const database = createChatDatabase(find)

  /** Sessions of which memory knows more than the database. */
  const getAhead = () => new Set([...Object.keys(get().streamingMessages), ...database.getAhead()])

  const patchSession = (id: string, patch: Partial<Session>) =>
    set((state) => changeSession(state, id, (session) => ({ ...session, ...patch })))

  /** In memory and in the database. */
  const editSession = (id: string, fields: Partial<Session>) => {
    patchSession(id, fields)
    database.updateSession(id, fields)
  }

  type MessageChange = [
    sessionId: string,
    messageId: string,
    change: (message: UnifiedMessage) => UnifiedMessage,
  ]

  const applyChange = ([sessionId, messageId, change]: MessageChange) => {
    set((state) => changeMessage(state, sessionId, messageId, change))
    return find(sessionId)?.messages.findLast(({ id }) => id === messageId)
  }

  /** For what streams: the database gets it when the stream pauses. */
  const growMessage = (...change: MessageChange) => {
    const message = applyChange(change)
    if (message) database.updateMessageSoon(change[0], message)
  }

  /** For what ends a phase: the database gets it at once. */
  const settleMessage = (...change: MessageChange) => {
    const message = applyChange(change)
    if (message) database.updateMessage(change[0], message)
  }

  /** Keeps the messages before the index. */
  const cutSession = (session: Session, index: number) => {
    const cut = cutMessages(session, index)
    patchSession(session.id, cut)
    database.truncateMessages(session.id, cut.messageCount)
  }

  return {
    sessions: [],
    activeSessionId: null,
    streamingMessageId: null,
    streamingMessages: {},
    _loaded: false,

    getActiveSession: () => findSession(get(), get().activeSessionId),
    getSessionMessages: (sessionId) => find(sessionId)?.messages ?? NO_MESSAGES,

    async loadFromDb() {
      const asked = get().sessions
      const ahead = getAhead()
      try {
        database.flush()
        const rows = await ipcClient.invoke('DbService.listSessions')
        for (const id of getAhead()) ahead.add(id)
        set((state) => {
          const sessions = mergeSessions(asked, state.sessions, rows, ahead)
          const active = findSession({ sessions }, state.activeSessionId) ?? sessions[0]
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
        const stored = rows.map(rowToMessage)
        const isAhead = wasAhead || getAhead().has(sessionId)
        set((state) =>
          changeSession(state, sessionId, (current) => mergeMessages(asked, current, stored, isAhead)),
        )
        // Cuts go by position, so an order with gaps or doubles is mended before anyone cuts.
        const session = find(sessionId)
        if (session && rows.some((row, index) => row.sort_order !== index)) database.replaceMessages(session)
      } catch (error) {
        console.error('[ChatStore] Failed to load session messages:', error)
        offerRetry(error, () => get().loadSessionMessages(sessionId, force))
      }
    },

    createSession(mode) {
      const { activeProviderId, activeModelId } = useProviderStore.getState()
      const model = { providerId: activeProviderId ?? undefined, modelId: activeModelId || undefined }
      const session = newSession(mode, model)
      set((state) => addSession(state, session))
      database.createSession(session)
      leavePlanMode()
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
      // In this order, because the database then finds no more tasks and plans to delete one by one.
      database.clearAllSessions(cleared)
      for (const { id } of cleared) dropSideData(id)
    },

    clearSessionMessages(sessionId) {
      patchSession(sessionId, { messages: [], messageCount: 0, messagesLoaded: true })
      database.clearMessages(sessionId)
      editSession(sessionId, { title: UNTITLED, updatedAt: Date.now() })
      dropSideData(sessionId)
    },

    restoreSession(given) {
      const session = { ...given, messageCount: given.messages.length, messagesLoaded: true }
      set((state) => addSession(state, session))
      database.createSession(session)
      database.replaceMessages(session)
    },

    async duplicateSession(sessionId) {
      await get().loadSessionMessages(sessionId)
      const source = find(sessionId)
      // When the messages could not be loaded, a copy would silently lack them.
      if (!source || !isFullyLoaded(source)) return null
      const copy = copySession(source)
      set((state) => addSession(state, copy))
      database.createSession(copy)
      database.replaceMessages(copy)
      return copy.id
    },

    setActiveSession(sessionId) {
      if (get().activeSessionId !== sessionId) leavePlanMode()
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
    togglePinSession(id) {
      const session = find(id)
      editSession(id, { pinned: session !== undefined && !session.pinned })
    },

    setStreamingMessageId: (sessionId, messageId) =>
      set((state) => setStreamingMessage(state, sessionId, messageId)),

    addMessage(sessionId, message) {
      const sortOrder = find(sessionId)?.messageCount ?? 0
      const updatedAt = Date.now()
      set((state) => changeSession(state, sessionId, (session) => addMessage(session, message, updatedAt)))
      database.addMessage(sessionId, message, sortOrder)
      database.updateSession(sessionId, { updatedAt })
    },

    updateMessage: (sessionId, messageId, patch) =>
      settleMessage(sessionId, messageId, (message) => ({ ...message, ...patch })),
    appendTextDelta: (sessionId, messageId, text) =>
      growMessage(sessionId, messageId, (message) => appendText(message, text)),
    appendThinkingDelta: (sessionId, messageId, text) =>
      growMessage(sessionId, messageId, (message) => appendThinking(message, text, Date.now())),
    setThinkingEncryptedContent(sessionId, messageId, encryptedContent, provider) {
      const encrypted = { encryptedContent, encryptedContentProvider: provider }
      if (!encryptedContent) return
      growMessage(sessionId, messageId, (message) => setEncryptedThinking(message, encrypted, Date.now()))
    },
    completeThinking: (sessionId, messageId) =>
      settleMessage(sessionId, messageId, (message) => completeThinking(message, Date.now())),
    appendToolUse: (sessionId, messageId, toolUse) =>
      settleMessage(sessionId, messageId, (message) => appendToolUse(message, toolUse)),
    updateToolUseInput: (sessionId, messageId, toolUseId, input) =>
      growMessage(sessionId, messageId, (message) => setToolUseInput(message, toolUseId, input)),

    removeLastAssistantMessage(sessionId) {
      const session = find(sessionId)
      const index = session ? findLastAnswer(session.messages) : -1
      if (!session || index < 0) return null
      cutSession(session, index)
      return findLastUserText(get().getSessionMessages(sessionId))
    },
    removeLastUserMessage(sessionId) {
      const session = find(sessionId)
      if (session?.messages.at(-1)?.role === 'user') cutSession(session, session.messages.length - 1)
    },
    truncateMessagesFrom(sessionId, index) {
      const session = find(sessionId)
      if (!session?.messages[index]) return
      cutSession(session, index)
      editSession(sessionId, { updatedAt: Date.now() })
    },
    replaceSessionMessages(sessionId, messages) {
      set((state) => changeSession(state, sessionId, (session) => replaceMessages(session, messages)))
      const session = find(sessionId)
      if (!session) return
      database.replaceMessages(session)
      editSession(sessionId, { updatedAt: Date.now() })
    },

    sanitizeToolErrorsForResend(sessionId) {
      const { messages, changed } = sanitizeToolBlocksForResend(get().getSessionMessages(sessionId))
      if (changed) get().replaceSessionMessages(sessionId, messages)
    },
    stripOldSystemReminders(sessionId) {
      const before = get().getSessionMessages(sessionId)
      const messages = before.map(stripSystemReminders)
      const changed = messages.filter((message, index) => message !== before[index])
      if (!changed.length) return
      patchSession(sessionId, { messages })
      for (const message of changed) database.updateMessage(sessionId, message)
      editSession(sessionId, { updatedAt: Date.now() })
    },
  }
})

// However another session comes on screen, all that stands beside it changes with it.
useChatStore.subscribe(({ activeSessionId }, previous) => {
  if (activeSessionId === previous.activeSessionId) return
  showSideData(activeSessionId)
  afterProvidersLoaded(() => adoptModel(useChatStore.getState().getActiveSession()))
})

const isOfBot = ({ pluginId }: Session) => pluginId !== undefined

/** One and the same list, so that nobody redraws for it. */
const NO_MESSAGES: UnifiedMessage[] = []

/** An empty list would look as if everything were lost. */
function offerRetry(error: unknown, retry: () => Promise<void>): void {
  toast.error(texts.t('storage.unread', { ns: 'notices' }), {
    id: 'unread',
    description: errorMessage(error),
    duration: 15_000,
    action: { label: texts.t('action.retry'), onClick: () => void retry() },
  })
}

function leavePlanMode(): void {
  if (useUIStore.getState().planMode) useUIStore.getState().exitPlanMode()
}
