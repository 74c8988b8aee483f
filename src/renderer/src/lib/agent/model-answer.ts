/** Reads one streamed answer: hands on what arrives and keeps the message and the calls that it makes. */
import { nanoid } from 'nanoid'
import type { ToolUseBlock, UnifiedMessage } from '../../base/api/messages.ts'
import type { StreamEvent } from '../../base/api/provider.ts'
import { ProviderRequestError } from '../../base/api/provider-request-error.ts'
import {
  appendText,
  appendThinking,
  appendToolUse,
  completeThinking,
  setEncryptedThinking,
} from '../../stores/chat/content.ts'
import { claimToolCallId } from './tool-call-ids.ts'
import { completeToolInput, parseToolInputSnapshot } from './tool-input.ts'
import type { AgentEvent } from './types.ts'
import { contextTokensOf } from './usage.ts'

export interface ModelAnswer {
  message: UnifiedMessage
  calls: GeneratedCall[]
  /** How much of the context window the request has filled; 0 when the service does not say. */
  contextTokens: number
  /** Whether anything has come that the user may have seen. */
  hasStreamed: boolean
}

export interface GeneratedCall extends Omit<ToolUseBlock, 'type'> {
  /** The answer ended before its input did. */
  isCutOff: boolean
}

interface OpenCall {
  id: string
  name: string
  args: string
  /** When its input is looked at again. */
  nextLook: number
}

/** A long input comes in thousands of pieces, and each look at it reads it from the beginning. */
const INPUT_SHOWN_EVERY_MS = 100
/** Some take long to read. They get this part of the time, and the window the rest. */
const SHARE_OF_READING = 1 / 10

export const startAnswer = (): ModelAnswer => ({
  message: { id: nanoid(), role: 'assistant', content: '', createdAt: Date.now() },
  calls: [],
  contextTokens: 0,
  hasStreamed: false,
})

/** Fills the answer. Fails with what the service reports; an abort just ends it. */
export async function* readAnswer(
  events: AsyncIterable<StreamEvent>,
  answer: ModelAnswer,
  signal: AbortSignal,
): AsyncGenerator<AgentEvent, void> {
  /** By the id that the server uses. */
  const open = new Map<string, OpenCall>()
  let current: OpenCall | undefined

  const start = (serverId: string, name: string): AgentEvent => {
    current = { id: claimToolCallId(serverId), name, args: '', nextLook: 0 }
    open.set(serverId, current)
    return { type: 'tool_use_streaming_start', toolCallId: current.id, toolName: name }
  }
  const close = (call: OpenCall, name = call.name, readByAdapter?: Record<string, unknown>): AgentEvent => {
    const input = completeToolInput(call.args, name, readByAdapter)
    const block = { id: call.id, name, input: input ?? parseToolInputSnapshot(call.args, name) ?? {} }
    answer.message = appendToolUse(answer.message, { type: 'tool_use', ...block })
    answer.calls.push({ ...block, isCutOff: !input })
    for (const [serverId, other] of open) if (other === call) open.delete(serverId)
    if (current === call) current = undefined
    return { type: 'tool_use_generated', toolUseBlock: block }
  }

  for await (const event of events) {
    if (signal.aborted) return
    if (event.type.endsWith('_delta') || event.type.startsWith('tool_')) answer.hasStreamed = true
    switch (event.type) {
      case 'thinking_delta':
        // A thought that comes behind something else is another one, with a signature of its own.
        if (Object(answer.message.content.at(-1)).type !== 'thinking')
          answer.message = completeThinking(answer.message, Date.now())
        answer.message = appendThinking(answer.message, event.thinking, Date.now())
        yield event
        break
      case 'thinking_encrypted': {
        const { thinkingEncryptedContent: encryptedContent, thinkingEncryptedProvider } = event
        const encrypted = { encryptedContent, encryptedContentProvider: thinkingEncryptedProvider }
        answer.message = setEncryptedThinking(answer.message, encrypted, Date.now())
        yield event
        break
      }
      case 'text_delta':
        answer.message = appendText(answer.message, event.text)
        yield event
        break
      case 'tool_call_start':
        yield start(event.toolCallId, event.toolName)
        break
      case 'tool_call_delta': {
        const call = open.get(event.toolCallId ?? '') ?? current
        if (!call) break
        call.args += event.argumentsDelta
        const now = performance.now()
        if (now < call.nextLook) break
        const partialInput = parseToolInputSnapshot(call.args, call.name)
        call.nextLook = now + Math.max(INPUT_SHOWN_EVERY_MS, (performance.now() - now) / SHARE_OF_READING)
        if (partialInput) yield { type: 'tool_use_args_delta', toolCallId: call.id, partialInput }
        break
      }
      case 'tool_call_end': {
        let call = open.get(event.toolCallId ?? '') ?? current
        if (!call) yield start(event.toolCallId ?? '', event.toolName ?? '')
        call ??= current
        if (call) yield close(call, event.toolName || call.name, event.toolCallInput)
        break
      }
      case 'message_end':
        if (event.usage) answer.contextTokens = contextTokensOf(event.usage)
        yield { type: 'message_end', ...pick(event) }
        break
      case 'request_debug':
        yield event
        break
      case 'error':
        throw new ProviderRequestError(event.error)
      case 'message_start':
        break
      default:
        event satisfies never
    }
  }
  if (!signal.aborted) for (const call of [...open.values()]) yield close(call)
}

const pick = ({ usage, timing }: Extract<StreamEvent, { type: 'message_end' }>) => ({
  ...(usage && { usage }),
  ...(timing && { timing }),
})
