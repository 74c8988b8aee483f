/** What the agent store keeps of sub-agents and background processes. */
import type { ProcessMetadata } from '#shared/services/processes.ts'
import type { ToolCallState } from '../../lib/agent/tool-calls.ts'

export interface SubAgentState {
  name: string
  /** The id of the parent's tool call, under which the record is kept. */
  toolUseId: string
  sessionId: string | undefined
  isRunning: boolean
  /** 0 before the first. */
  iteration: number
  toolCalls: ToolCallState[]
  streamingText: string
  startedAt: number
  completedAt: number | null
}

export interface BackgroundProcess extends ProcessMetadata {
  /** The host's id. */
  id: string
  /** Empty when the process was first heard of through its output. */
  command: string
  cwd?: string
  status: 'running' | 'exited' | 'stopped' | 'error'
  output: string
  /** The first local port found in the output. */
  port?: number
  exitCode?: number
  createdAt: number
  updatedAt: number
}

/** The tool calls of one session and what the user has allowed during its run. */
export interface SessionToolCalls {
  /** Waiting for approval, oldest first. */
  pending: ToolCallState[]
  /** In every other status, oldest first. */
  executed: ToolCallState[]
  approvedToolNames: string[]
}
