/**
 * What the agent runs are doing right now. Several sessions run at once: tool calls, approvals and allowed
 * tools belong to the session whose run they are part of, and the lists on screen are those of the active one.
 */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import type { SubAgentEvent } from '../lib/agent/sub-agent-events.ts'
import type { ToolCallState } from '../lib/agent/tool-calls.ts'
import { ipcClient } from '../lib/ipc/ipc-client.ts'
import { createCalmStorage, fitIntoFile } from '../lib/ipc/ipc-storage.ts'
import { answer, denyAll, isWaiting, waitForAnswer } from './agent/approvals.ts'
import type { BackgroundProcesses } from './agent/background-processes.ts'
import { createProcessActions, type ProcessActions } from './agent/process-actions.ts'
import type { SessionToolCalls } from './agent/records.ts'
import {
  dropToolCalls,
  setToolCalls,
  showToolCalls,
  type ToolCallsOfSessions,
  toolCallsOf,
} from './agent/session-tool-calls.ts'
import { applySubAgentEvent, dropSubAgents, endTurn, type SubAgents } from './agent/sub-agents.ts'
import { addCall, updateCall } from './agent/tool-call-lists.ts'

export interface AgentState extends ToolCallsOfSessions, SubAgents {
  /** An agent run is going in this window. */
  isRunning: boolean
  /** A session without an entry is idle. */
  runningSessions: Record<string, 'running' | 'completed'>
  /** The host's background processes by their id. */
  backgroundProcesses: BackgroundProcesses
  /** Foreground shell commands that are running: tool call to shell run. */
  foregroundShellExecByToolUseId: Record<string, string>
}

export interface AgentActions extends ProcessActions {
  setRunning(isRunning: boolean): void
  /** "completed" goes by itself after three seconds. */
  setSessionStatus(sessionId: string, status: 'running' | 'completed' | null): void
  /**
   * Follows the active session. Call it at every change, however it came about (load, create, restore, copy,
   * delete): a call that waits for approval is seen only while its session's lists are on screen.
   */
  switchToolCallSession(sessionId: string | null): void

  /** Adds the call, or merges it into the one with its id, in the list that its status asks for. */
  addToolCall(toolCall: ToolCallState, sessionId: string): void
  updateToolCall(toolCallId: string, patch: Partial<ToolCallState>, sessionId: string): void

  isToolApproved(toolName: string, sessionId: string): boolean
  addApprovedTool(toolName: string, sessionId: string): void
  /**
   * Waits for the user's answer; no when the run is stopped. Put the call into the list first (`addToolCall`
   * with status "pending_approval"), and hand over the run's signal, so that Stop ends the waiting.
   */
  requestApproval(toolCallId: string, sessionId: string, signal?: AbortSignal): Promise<boolean>
  /** The user's answer to a call on screen. */
  resolveApproval(toolCallId: string, isAllowed: boolean): void
  /** The session's team is gone: answers all its waiting calls with no. */
  clearPendingApprovals(sessionId: string): void
  /** The session's run was stopped: answers all its waiting calls with no. */
  abort(sessionId: string): void

  registerForegroundShellExec(toolUseId: string, execId: string): void
  clearForegroundShellExec(toolUseId: string): void
  abortForegroundShellExec(toolUseId: string): void

  /** A new turn of the session begins. What still waits for an answer stays. */
  clearToolCalls(sessionId: string): void
  handleSubAgentEvent(event: SubAgentEvent): void
  /** The session was deleted or cleared: drops all that is held for it and stops its processes. */
  clearSessionData(sessionId: string): void
}

type KeptFields = Pick<AgentState, 'completedSubAgents' | 'subAgentHistory'>

const COMPLETED_SHOWN_MS = 3000

export const useAgentStore = create<AgentState & AgentActions>()(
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
      const failPending = (sessionId: string, error: string, toolCallId?: string) =>
        changeToolCalls(sessionId, (lists) =>
          lists.pending
            .filter(({ id }) => toolCallId === undefined || id === toolCallId)
            .reduce((rest, { id }) => updateCall(rest, id, { status: 'error', error }), lists),
        )

      return {
        isRunning: false,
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

        setRunning: (isRunning) => set({ isRunning }),
        setSessionStatus(sessionId, status) {
          set(({ runningSessions }) => ({
            runningSessions: status
              ? { ...runningSessions, [sessionId]: status }
              : without(runningSessions, sessionId),
          }))
          if (status !== 'completed') return
          setTimeout(() => {
            if (get().runningSessions[sessionId] === 'completed') get().setSessionStatus(sessionId, null)
          }, COMPLETED_SHOWN_MS)
        },
        switchToolCallSession: (sessionId) => set((state) => showToolCalls(state, sessionId)),

        addToolCall: (toolCall, sessionId) => changeToolCalls(sessionId, (lists) => addCall(lists, toolCall)),
        updateToolCall: (toolCallId, patch, sessionId) =>
          changeToolCalls(sessionId, (lists) => updateCall(lists, toolCallId, patch)),

        isToolApproved: (toolName, sessionId) =>
          toolCallsOf(get(), sessionId).approvedToolNames.includes(toolName),
        addApprovedTool(toolName, sessionId) {
          if (get().isToolApproved(toolName, sessionId)) return
          changeToolCalls(sessionId, (lists) => ({
            ...lists,
            approvedToolNames: [...lists.approvedToolNames, toolName],
          }))
        },
        async requestApproval(toolCallId, sessionId, signal) {
          const stop = () => {
            answer(sessionId, toolCallId, false)
            failPending(sessionId, 'Aborted', toolCallId)
          }
          const answered = waitForAnswer(sessionId, toolCallId)
          signal?.addEventListener('abort', stop)
          if (signal?.aborted) stop()
          try {
            return await answered
          } finally {
            signal?.removeEventListener('abort', stop)
          }
        },
        resolveApproval(toolCallId, isAllowed) {
          const { toolCallSessionId: sessionId, pendingToolCalls } = get()
          if (sessionId === null) return
          answer(sessionId, toolCallId, isAllowed)
          if (!pendingToolCalls.some(({ id }) => id === toolCallId)) return
          get().updateToolCall(
            toolCallId,
            isAllowed ? { status: 'running' } : { status: 'error', error: 'User denied permission' },
            sessionId,
          )
        },
        clearPendingApprovals(sessionId) {
          denyAll(sessionId)
          failPending(sessionId, 'Aborted (team deleted)')
        },
        abort(sessionId) {
          denyAll(sessionId)
          failPending(sessionId, 'Aborted')
          set(({ runningSessions }) => ({
            isRunning: Object.values(without(runningSessions, sessionId)).includes('running'),
          }))
        },

        registerForegroundShellExec: (toolUseId, execId) =>
          set(({ foregroundShellExecByToolUseId: running }) => ({
            foregroundShellExecByToolUseId: { ...running, [toolUseId]: execId },
          })),
        clearForegroundShellExec: (toolUseId) =>
          set(({ foregroundShellExecByToolUseId: running }) => ({
            foregroundShellExecByToolUseId: without(running, toolUseId),
          })),
        abortForegroundShellExec(toolUseId) {
          const execId = get().foregroundShellExecByToolUseId[toolUseId]
          if (!execId) return
          ipcClient.send('ShellService.abortCommand', { execId })
          get().clearForegroundShellExec(toolUseId)
        },

        ...createProcessActions(
          () => get().backgroundProcesses,
          (step) => set(({ backgroundProcesses }) => ({ backgroundProcesses: step(backgroundProcesses) })),
        ),

        clearToolCalls(sessionId) {
          changeToolCalls(sessionId, ({ pending }) => ({
            pending: pending.filter(({ id }) => isWaiting(sessionId, id)),
            executed: [],
            approvedToolNames: [],
          }))
          set((state) => endTurn(state, sessionId))
        },
        handleSubAgentEvent: (event) => set((state) => applySubAgentEvent(state, event, Date.now())),
        clearSessionData(sessionId) {
          denyAll(sessionId)
          set((state) => ({ ...dropToolCalls(state, sessionId), ...dropSubAgents(state, sessionId) }))
          get().dropSessionProcesses(sessionId)
        },
      }
    },
    {
      name: 'Zenthari-agent',
      storage: createCalmStorage<KeptFields>((kept) => ({
        ...kept,
        subAgentHistory: fitIntoFile(kept.subAgentHistory),
      })),
      partialize: ({ completedSubAgents, subAgentHistory }) => ({ completedSubAgents, subAgentHistory }),
      // Older files also hold the tools that were allowed: that counts for one run and ends with it.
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
