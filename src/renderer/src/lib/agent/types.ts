/** What an agent run is given and what it reports. */

import type {
  CallFailure,
  ThinkingSeal,
  TokenUsage,
  ToolResultBlock,
  ToolUseBlock,
  UnifiedMessage,
} from '../../base/api/messages.ts'
import type {
  ProviderConfig,
  RequestDebugInfo,
  StreamEvent,
  ToolDefinition,
} from '../../base/api/provider.ts'
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import type { ToolRegistry } from './tool-registry.ts'

export interface AgentLoopConfig {
  /** Without a number above 0 the run goes on until the model has no more to do. */
  maxIterations?: number
  /** Its `systemPrompt` is the one that the model gets. */
  provider: ProviderConfig
  /** Offered with every request. No other tool is run, whatever the model calls. */
  tools: ToolDefinition[]
  /** Where the tools are found; by default among those of the whole application. */
  registry?: ToolRegistry
  /** Why a tool that is offered may not be called any more. The model goes on being offered it. */
  refuseCall?(name: string): CallFailure | undefined
  signal: AbortSignal
  /** Nobody waits for the run, or would stop or repeat it. */
  isUnwatched?: boolean
  /** Asked before every request: whether there is no more to do. */
  isOver?(): boolean
  /** Messages that others add while the run goes on; taken before every request. */
  messageQueue?: { drain(): UnifiedMessage[] }
  /** Without it the run ends once the conversation has grown too long for the model. */
  contextCompression?: ContextLimits | undefined
  /** What the summary has to heed when the conversation grows too long. */
  summaryFocus?: string
}

export interface ContextLimits {
  /** In tokens; without it only a refusal shows that the conversation has grown too long. */
  contextLength?: number | undefined
  /** How much of `contextLength` the conversation fills when the run begins. */
  contextTokens?: number
  /** What the model has to know beside a summary: how things stand now, and what must not be lost in it. */
  remind?: (() => string[]) | undefined
}

/** The signal is that of the run that makes the call. */
export type ApproveToolCall = (toolCall: ToolCallState, signal: AbortSignal) => Promise<boolean>

/** What a tool learns of the run that calls it, so that others can go on with the same rights. */
export interface CallingRun extends Pick<AgentLoopConfig, 'tools'> {
  approve: ApproveToolCall
}

/**
 * Whether the event shows a piece of the answer. The first one takes the place of an earlier answer or of a broken-off
 * attempt.
 */
export const isBeginning = ({ type }: { type: string }): boolean => BEGINNINGS.has(type)
const BEGINNINGS = new Set([
  'thinking_delta',
  'thinking_sealed',
  'text_start',
  'text_delta',
  'tool_use_streaming_start',
] satisfies AgentEvent['type'][] as string[])

/** In the order in which they occur in one iteration. */
export type AgentEvent =
  | { type: 'loop_start' }
  | { type: 'context_compression_start' }
  | ({ type: 'context_compressed' } & Compression)
  /** From now on, models read only the beginning of the tool results before this message. */
  | { type: 'results_cut'; message: UnifiedMessage }
  /** The conversation goes on as it is. The tokens that the attempt has used count all the same. */
  | { type: 'context_compression_failed'; error: Error; usage: TokenUsage }
  | { type: 'iteration_start'; iteration: number }
  | { type: 'thinking_delta'; thinking: string }
  | { type: 'thinking_sealed'; seal: ThinkingSeal }
  | Extract<StreamEvent, { type: 'text_start' | 'text_delta' | 'left_out' }>
  | { type: 'tool_use_streaming_start'; toolCallId: string; toolName: string }
  /** The input as far as it has come; now and then, since a long one arrives in thousands of pieces. */
  | { type: 'tool_use_args_delta'; toolCallId: string; partialInput: ToolUseBlock['input'] }
  | { type: 'tool_use_generated'; toolUseBlock: Omit<ToolUseBlock, 'type'> }
  | Extract<StreamEvent, { type: 'message_end' }>
  | { type: 'request_debug'; debugInfo: RequestDebugInfo }
  /** What has come of the answer counts for nothing. Without `retryAt` there is no other attempt. */
  | { type: 'attempt_failed'; error: Error; retryAt?: number }
  | { type: 'tool_call_approval_needed'; toolCall: ToolCallState }
  | { type: 'tool_call_start'; toolCall: ToolCallState }
  /** Without `result` when the run has ended before the call: no model could get it. */
  | { type: 'tool_call_result'; toolCall: ToolCallState; result?: ToolCallResult }
  /** Only after tool calls; an answer without any ends the run. */
  | { type: 'iteration_end'; stopReason: 'tool_use'; toolResults: ToolCallResult[] }
  | { type: 'error'; error: Error }
  | { type: 'loop_end'; reason: LoopEndReason }

export interface Compression {
  /** The conversation with the summary in its place. */
  messages: UnifiedMessage[]
  summary: UnifiedMessage
  /** The first message behind the summary. */
  next: UnifiedMessage
  /** How much the conversation fills now, as far as that can be told before it is sent. */
  contextTokens: number
  /** How many messages the model read before the conversation was compressed, and how many it reads now. */
  originalCount: number
  newCount: number
}

export type ToolCallResult = Omit<ToolResultBlock, 'type'>

export type LoopEndReason = 'completed' | 'aborted' | 'error' | 'max_iterations'
