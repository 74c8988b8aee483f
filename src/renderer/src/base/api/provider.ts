/** What a wire adapter is given and what it yields, whatever format it speaks. */
import type { Attached, CutOff, RequestTiming, ThinkingSeal, TokenUsage, UnifiedMessage } from './messages.ts'
import type { JsonObject } from './wire-json.ts'

/** The wire format of a request. */
export type ProviderType = 'anthropic' | 'openai-chat' | 'openai-responses'

export interface APIProvider {
  readonly name: string
  readonly type: ProviderType
  sendMessage(
    messages: UnifiedMessage[],
    tools: ToolDefinition[],
    config: ProviderConfig,
    signal?: AbortSignal,
  ): AsyncIterable<StreamEvent>
}

export interface ToolDefinition {
  name: string
  description: string
  inputSchema: JsonSchema
}

export type JsonSchema = Record<string, unknown>

/** One request's configuration: the connection comes from the provider store, the rest from the caller. */
export interface ProviderConfig {
  type: ProviderType
  apiKey: string
  baseUrl?: string
  model: string
  providerId?: string
  providerBuiltinId?: string
  requiresApiKey?: boolean
  useSystemProxy?: boolean
  userAgent?: string
  requestOverrides?: RequestOverrides
  /** Names the prompt that is sent as the instructions of a Responses request. */
  instructionsPrompt?: string
  responseSummary?: ResponseSummary
  enablePromptCache?: boolean
  enableSystemPromptCache?: boolean

  maxTokens?: number
  temperature?: number
  systemPrompt?: string
  thinkingEnabled?: boolean
  thinkingConfig?: ThinkingConfig
  reasoningEffort?: string
  sessionId?: string
}

/** How much the service tells of the model's thoughts. */
export type ResponseSummary = 'none' | 'auto' | 'concise' | 'detailed'

export interface RequestOverrides {
  /** Values may hold the templates {{sessionId}} and {{model}}. */
  headers?: Record<string, string>
  body?: Record<string, unknown>
  omitBodyKeys?: string[]
}

/** How thinking is switched on and off in a model's requests. */
export interface ThinkingConfig {
  bodyParams: Record<string, unknown>
  disabledBodyParams?: Record<string, unknown>
  reasoningEffortLevels?: string[]
  defaultReasoningEffort?: string
  forceTemperature?: number
}

/** A failure that comes within an answer. Some services add the HTTP status that it would have in place of an answer. */
export interface ProviderFailure {
  type: string
  message: string
  status?: number
}

export type StreamEvent =
  | { type: 'request_debug'; debugInfo: RequestDebugInfo }
  | { type: 'thinking_delta'; thinking: string }
  /**
   * Ends the thought before it, or stands for a thought of which nothing else is shown. What comes next is another thought.
   */
  | { type: 'thinking_sealed'; seal: ThinkingSeal }
  /** What comes next is a text of its own. */
  | { type: 'text_start'; phase?: string }
  | { type: 'text_delta'; text: string }
  | { type: 'tool_call_start'; toolCallId: string; toolName: string }
  | { type: 'tool_call_delta'; toolCallId: string; argumentsDelta: string }
  /** The input is the text that the model has written, whole or not. */
  | {
      type: 'tool_call_end'
      toolCallId: string
      toolName: string
      toolCallInput: string
      attached?: Attached
    }
  /** The service has refused `what`, and the model answers without it. */
  | { type: 'left_out'; what: 'pictures' | 'thinking' | 'tools'; names?: string[] }
  /** The answer begins anew, and all that has come of it so far is dropped. */
  | { type: 'begun_anew' }
  /** Once for each answer that has come to its end, as the last event. */
  | { type: 'message_end'; cutOff?: CutOff; explanation?: string; usage?: TokenUsage; timing: RequestTiming }
  | { type: 'error'; error: ProviderFailure }

/** A request as developer mode shows it, its credentials masked. */
export interface RequestDebugInfo {
  url: string
  method: string
  headers: Record<string, string>
  /** As it went out. */
  body?: string
  /** The body before it was written as JSON. */
  content?: JsonObject
  timestamp: number
}
