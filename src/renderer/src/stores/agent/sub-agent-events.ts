import type { TokenUsage } from '../../base/api/messages.ts'
import type { ToolCallState } from './tool-calls.ts'

/** The sub-agents of all runs report on one event bus, so whoever listens for one run picks the events of its session. */
export type SubAgentEvent = SubAgentRun & SubAgentStep

export interface SubAgentRun {
  subAgentName: string
  /** The call that started it. */
  toolUseId: string
  sessionId: string | undefined
  /** The teammate that made the call, if it was one. */
  memberId?: string | undefined
}

export type SubAgentStep =
  | { type: 'sub_agent_start'; input: Record<string, unknown> }
  | { type: 'sub_agent_iteration'; iteration: number }
  | { type: 'sub_agent_tool_call'; toolCall: ToolCallState }
  | { type: 'sub_agent_text_delta'; text: string }
  /** The request failed and is sent again, so the text since the iteration began comes anew. */
  | { type: 'sub_agent_attempt_failed' }
  | { type: 'sub_agent_end'; result: SubAgentResult }

export interface SubAgentResult {
  success: boolean
  output: string
  toolCallCount: number
  iterations: number
  usage: TokenUsage
  error?: string
}
