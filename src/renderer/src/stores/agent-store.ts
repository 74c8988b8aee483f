/**
 * What the agent runs are doing right now. Several sessions run at once: tool calls, approvals and allowed
 * tools belong to the session whose run they are part of, and the lists on screen are those of the active one.
 */
import { create } from 'zustand'
import type { SubAgentEvent } from '../lib/agent/sub-agent-events.ts'
import type { ToolCallState } from '../lib/agent/tool-calls.ts'
import type { BackgroundProcess, SessionToolCalls, SubAgentState } from './agent/records.ts'

export interface AgentState {
  /** An agent run is going in this window. */
  isRunning: boolean
  /** A session without an entry is idle. */
  runningSessions: Record<string, 'running' | 'completed'>
  /** The session whose lists are the next three. */
  toolCallSessionId: string | null
  /** Calls that wait for approval, oldest first; the approval dialog shows the first. */
  pendingToolCalls: ToolCallState[]
  /** Calls in every other status, oldest first. */
  executedToolCalls: ToolCallState[]
  /** Tools the user allowed during the current run; their calls are not asked again. */
  approvedToolNames: string[]
  /** The same three lists of every other session. */
  sessionToolCallsCache: Record<string, SessionToolCalls>
  /** By the id of the tool call that started them, in the order in which they started or ended. */
  activeSubAgents: Record<string, SubAgentState>
  completedSubAgents: Record<string, SubAgentState>
  /** Sub-agents of earlier turns, oldest first. */
  subAgentHistory: SubAgentState[]
  /** The host's background processes by their id. */
  backgroundProcesses: Record<string, BackgroundProcess>
  /** Foreground shell commands that are running: tool call to shell run. */
  foregroundShellExecByToolUseId: Record<string, string>
}

export interface AgentActions {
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

  /** Follows the host's processes; only the first call does anything. */
  initBackgroundProcessTracking(): Promise<void>
  registerBackgroundProcess(process: StartedProcess): void
  stopBackgroundProcess(id: string): Promise<void>
  sendBackgroundProcessInput(id: string, input: string, appendNewline?: boolean): Promise<void>

  /** A new turn of the session begins. What still waits for an answer stays. */
  clearToolCalls(sessionId: string): void
  handleSubAgentEvent(event: SubAgentEvent): void
  /** The session was deleted or cleared: drops all that is held for it and stops its processes. */
  clearSessionData(sessionId: string): void
}

export type StartedProcess = Pick<
  BackgroundProcess,
  'id' | 'command' | 'cwd' | 'sessionId' | 'toolUseId' | 'description' | 'source'
>

export const useAgentStore = create<AgentState & AgentActions>()((set) => ({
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
  setSessionStatus: () => undefined,
  switchToolCallSession: (toolCallSessionId) => set({ toolCallSessionId }),
  addToolCall: () => undefined,
  updateToolCall: () => undefined,
  isToolApproved: () => false,
  addApprovedTool: () => undefined,
  requestApproval: async () => false,
  resolveApproval: () => undefined,
  clearPendingApprovals: () => undefined,
  abort: () => undefined,
  registerForegroundShellExec: () => undefined,
  clearForegroundShellExec: () => undefined,
  abortForegroundShellExec: () => undefined,
  initBackgroundProcessTracking: async () => undefined,
  registerBackgroundProcess: () => undefined,
  stopBackgroundProcess: async () => undefined,
  sendBackgroundProcessInput: async () => undefined,
  clearToolCalls: () => undefined,
  handleSubAgentEvent: () => undefined,
  clearSessionData: () => undefined,
}))
