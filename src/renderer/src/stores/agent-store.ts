/**
 * What the agent runs are doing right now. Several sessions run at once: tool calls, approvals and allowed
 * tools belong to the session whose run they are part of, and the lists on screen are those of the active one.
 */
import { persist } from 'zustand/middleware'
import { createCalmStorage, fitIntoFile, subAgentStorage } from '../base/ipc/ipc-storage.ts'
import { sessionCommands } from '../base/ipc/session-commands.ts'
import { answer, waitForAnswer } from './agent/approvals.ts'
import type { BackgroundProcesses } from './agent/background-processes.ts'
import { createProcessActions, type ProcessActions } from './agent/process-actions.ts'
import {
  setToolCalls,
  showToolCalls,
  type ToolCallsOfSessions,
  toolCallsOf,
} from './agent/session-tool-calls.ts'
import type { SubAgentEvent } from './agent/sub-agent-events.ts'
import {
  applySubAgentEvent,
  bringBackSubAgents,
  dropSubAgents,
  endTurn,
  restingSubAgents,
  type SubAgents,
} from './agent/sub-agents.ts'
import {
  addCall,
  answerCall,
  NO_TOOL_CALLS,
  type SessionToolCalls,
  updateCall,
} from './agent/tool-call-lists.ts'
import type { ToolCallState } from './agent/tool-calls.ts'
import { createCalmStore } from './calm-store.ts'
import { ending } from './chat/call-endings.ts'

/** A command that runs, and where. */
interface ShellExec {
  execId: string
  sshConnectionId?: string | undefined
}

/** What the latest run of a session does, or how it has ended. */
export type SessionStatus = 'running' | 'completed' | 'failed'

export interface AgentState extends ToolCallsOfSessions, SubAgents {
  /** A session without an entry is idle. */
  runningSessions: Record<string, SessionStatus>
  /** The host's background processes by their id. */
  backgroundProcesses: BackgroundProcesses
  /** Foreground shell commands that are running, by their tool calls. */
  foregroundShellExecByToolUseId: Record<string, ShellExec>
}

export interface AgentActions extends ProcessActions {
  /** "completed" is cleared after three seconds, "failed" once the session has been on screen for as long. */
  setSessionStatus(sessionId: string, status: SessionStatus | null): void
  /** Shows the tool calls of the session that is on screen now. */
  switchToolCallSession(sessionId: string | null): void

  /** Adds the call, or merges it into the one with its id. */
  addToolCall(sessionId: string, toolCall: ToolCallState): void
  updateToolCall(sessionId: string, toolCallId: string, patch: Partial<ToolCallState>): void
  /** Puts the call before the user and waits for the answer, which is a no when the run is stopped. */
  requestApproval(sessionId: string, toolCall: ToolCallState, signal: AbortSignal): Promise<boolean>
  /** The user's answer to a call: of the session on screen, unless another one is named. */
  resolveApproval(toolCallId: string, isAllowed: boolean, sessionId?: string): void

  registerForegroundShellExec(toolUseId: string, exec: ShellExec): void
  clearForegroundShellExec(toolUseId: string): void
  abortForegroundShellExec(toolUseId: string): void

  /** Empties the session's lists for a new turn. Calls that still wait for the user's answer stay. */
  clearToolCalls(sessionId: string): void
  handleSubAgentEvent(event: SubAgentEvent): void
  /** The session was deleted or cleared: drops all that is held for it and stops its processes. */
  clearSessionData(sessionId: string): void
  /** To be called before `clearSessionData`: answers the function that brings the session's sub-agents back. */
  keepSubAgents(sessionId: string): () => void
}

type KeptFields = Pick<AgentState, 'completedSubAgents' | 'subAgentHistory'>

const ENDING_SHOWN_MS = 3000

export const useAgentStore = createCalmStore<AgentState & AgentActions, [['zustand/persist', KeptFields]]>(
  persist(
    (set, get) => {
      const changeToolCalls = (sessionId: string, step: (lists: SessionToolCalls) => SessionToolCalls) => {
        const before = toolCallsOf(get(), sessionId)
        const after = step(before)
        if (after === before) return
        set((state) => setToolCalls(state, sessionId, after))
        // Nobody can answer a call that is no longer listed, and its run must not wait for ever.
        for (const { id } of before.pending) {
          if (!after.pending.some((call) => call.id === id)) answer(sessionId, id, false)
        }
      }

      return {
        runningSessions: {},
        toolCallSessionId: null,
        pendingToolCalls: [],
        executedToolCalls: [],
        approvedToolNames: [],
        sessionToolCallsCache: {},
        activeSubAgents: {},
        completedSubAgents: {},
        subAgentHistory: [],
        backgroundProcesses: {},
        foregroundShellExecByToolUseId: {},

        setSessionStatus(sessionId, status) {
          set(({ runningSessions }) => ({
            runningSessions: status
              ? { ...runningSessions, [sessionId]: status }
              : without(runningSessions, sessionId),
          }))
          if (!status || status === 'running') return
          setTimeout(() => {
            const { runningSessions, toolCallSessionId } = get()
            const isSeen = status === 'completed' || toolCallSessionId === sessionId
            if (isSeen && runningSessions[sessionId] === status) get().setSessionStatus(sessionId, null)
          }, ENDING_SHOWN_MS)
        },
        switchToolCallSession(sessionId) {
          set((state) => showToolCalls(state, sessionId))
          // Counts the three seconds of a failure from now on, since the user sees it only now.
          if (sessionId && get().runningSessions[sessionId] === 'failed')
            get().setSessionStatus(sessionId, 'failed')
        },

        addToolCall: (sessionId, toolCall) => changeToolCalls(sessionId, (lists) => addCall(lists, toolCall)),
        updateToolCall: (sessionId, toolCallId, patch) =>
          changeToolCalls(sessionId, (lists) => updateCall(lists, toolCallId, patch)),

        async requestApproval(sessionId, toolCall, signal) {
          const { id } = toolCall
          const answered = waitForAnswer(sessionId, id)
          get().addToolCall(sessionId, { ...toolCall, status: 'pending_approval' })
          const stop = () => {
            // When the run ends because the user has refused this call, the call has its answer already.
            if (toolCallsOf(get(), sessionId).pending.some((call) => call.id === id))
              get().updateToolCall(sessionId, id, { status: 'error', failure: ending('stopped') })
          }
          signal.addEventListener('abort', stop)
          if (signal.aborted) stop()
          try {
            return await answered
          } finally {
            signal.removeEventListener('abort', stop)
          }
        },
        resolveApproval(toolCallId, isAllowed, sessionId = get().toolCallSessionId ?? '') {
          const call = toolCallsOf(get(), sessionId).pending.find(({ id }) => id === toolCallId)
          if (!call) return
          answer(sessionId, toolCallId, isAllowed)
          changeToolCalls(sessionId, (lists) => answerCall(lists, call, isAllowed))
        },

        registerForegroundShellExec: (toolUseId, exec) =>
          set(({ foregroundShellExecByToolUseId: running }) => ({
            foregroundShellExecByToolUseId: { ...running, [toolUseId]: exec },
          })),
        clearForegroundShellExec: (toolUseId) =>
          set(({ foregroundShellExecByToolUseId: running }) => ({
            foregroundShellExecByToolUseId: without(running, toolUseId),
          })),
        abortForegroundShellExec(toolUseId) {
          const exec = get().foregroundShellExecByToolUseId[toolUseId]
          if (!exec) return
          sessionCommands(exec).stop(exec.execId)
          get().clearForegroundShellExec(toolUseId)
        },

        ...createProcessActions(
          () => get().backgroundProcesses,
          (step) => set(({ backgroundProcesses }) => ({ backgroundProcesses: step(backgroundProcesses) })),
        ),

        clearToolCalls(sessionId) {
          changeToolCalls(sessionId, ({ pending }) => ({ ...NO_TOOL_CALLS, pending }))
          set((state) => endTurn(state, sessionId))
        },
        handleSubAgentEvent: (event) => set((state) => applySubAgentEvent(state, event, Date.now())),
        clearSessionData(sessionId) {
          changeToolCalls(sessionId, () => NO_TOOL_CALLS)
          set((state) => dropSubAgents(state, sessionId))
          get().dropSessionProcesses(sessionId)
        },
        keepSubAgents(sessionId) {
          const resting = restingSubAgents(get(), sessionId, Date.now())
          return () => set((state) => bringBackSubAgents(state, resting))
        },
      }
    },
    {
      name: 'Zenthari-agent',
      skipHydration: true,
      storage: createCalmStorage<KeptFields>(
        (kept) => ({ ...kept, subAgentHistory: fitIntoFile(kept.subAgentHistory) }),
        subAgentStorage,
      ),
      partialize: ({ completedSubAgents, subAgentHistory }) => ({ completedSubAgents, subAgentHistory }),
      // Older files also hold the allowed tools. They are left out, since an approval counts for one run only.
      merge: (kept, state) => {
        const { completedSubAgents, subAgentHistory } = { ...state, ...(kept as Partial<KeptFields>) }
        return { ...state, completedSubAgents, subAgentHistory }
      },
    },
  ),
)

function without<Value>(record: Record<string, Value>, key: string): Record<string, Value> {
  const { [key]: _dropped, ...others } = record
  return others
}
