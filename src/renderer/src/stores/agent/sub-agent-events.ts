import type { TokenUsage } from '../../base/api/messages.ts'
import type { ToolCallState } from './tool-calls.ts'

/** All runs share one bus: who listens for one run takes only the events of its session. */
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
  /** What it has written since the iteration began is written anew. */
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
