/** Reads one streamed answer: hands on what arrives and keeps the message and the calls that it makes. */
import { nanoid } from 'nanoid'
import type { ToolUseBlock, UnifiedMessage } from '../../base/api/messages.ts'
import type { StreamEvent, ToolDefinition } from '../../base/api/provider.ts'
import { ProviderRequestError } from '../../base/api/provider-request-error.ts'
import { wakeWhileWaiting } from '../../base/wake-while-waiting.ts'
import { growMessage } from './growing-answer.ts'
import { claimToolCallId } from './tool-call-ids.ts'
import { completeToolInput, findFault, parseToolInputSnapshot } from './tool-input.ts'
import type { AgentEvent, AgentLoopConfig } from './types.ts'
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
  /** The answer ended before the input of this call did. */
  isCutOff: boolean
  /** Why an input that came to its end still can't be read. */
  fault?: string | undefined
}

interface OpenCall {
  id: string
  tool: Pick<ToolDefinition, 'name'> & Partial<ToolDefinition>
  args: string
  /** When the input is parsed again, to show how far it has come. */
  nextLook: number
}

/** A long input comes in thousands of pieces, and is parsed from its beginning each time that it is shown. */
const INPUT_SHOWN_EVERY_MS = 100
/** Reading the inputs may take at most this part of the time; the rest is for the window. */
const SHARE_OF_READING = 1 / 10

export const awaitAnswer = (): ModelAnswer => ({
  message: { id: nanoid(), role: 'assistant', content: '', createdAt: Date.now() },
  calls: [],
  contextTokens: 0,
  hasStreamed: false,
})

/** Fills the answer. Fails with what the service reports; an abort just ends it. */
export async function* readAnswer(
  events: AsyncIterable<StreamEvent>,
  answer: ModelAnswer,
  { tools, signal }: Pick<AgentLoopConfig, 'tools' | 'signal'>,
): AsyncGenerator<AgentEvent, void> {
  /** The calls that are being written, by the id that their events have in common. */
  const open = new Map<string, OpenCall>()
  const tell = (event: AgentEvent): AgentEvent => {
    answer.message = growMessage(answer.message, event, Date.now())
    return event
  }
  /** Calls whose input has grown since it was last parsed. */
  const grown = new Set<OpenCall>()
  const untilNextLook = () => {
    const [first] = [...grown].map(({ nextLook }) => nextLook).toSorted((one, other) => one - other)
    return first === undefined ? undefined : Math.max(0, first - performance.now())
  }

  for await (const event of wakeWhileWaiting(events, untilNextLook)) {
    if (signal.aborted) return
    for (const call of grown) {
      const now = performance.now()
      if (now < call.nextLook) continue
      grown.delete(call)
      const partialInput = parseToolInputSnapshot(call.args, call.tool)
      call.nextLook = now + Math.max(INPUT_SHOWN_EVERY_MS, (performance.now() - now) / SHARE_OF_READING)
      if (partialInput) yield { type: 'tool_use_args_delta', toolCallId: call.id, partialInput }
    }
    if (!event) continue
    if (event.type.endsWith('_delta') || event.type.startsWith('tool_')) answer.hasStreamed = true
    switch (event.type) {
      case 'thinking_delta':
      case 'thinking_sealed':
      case 'text_start':
      case 'text_delta':
      case 'left_out':
      case 'request_debug':
        yield tell(event)
        break
      case 'tool_call_start': {
        const { toolCallId, toolName } = event
        const tool = tools.find(({ name }) => name === toolName) ?? { name: toolName }
        const id = claimToolCallId(toolCallId)
        open.set(toolCallId, { id, tool, args: '', nextLook: 0 })
        yield tell({ type: 'tool_use_streaming_start', toolCallId: id, toolName })
        break
      }
      case 'tool_call_delta': {
        const call = open.get(event.toolCallId)
        if (!call) break
        call.args += event.argumentsDelta
        grown.add(call)
        break
      }
      case 'tool_call_end': {
        const call = open.get(event.toolCallId)
        if (!call) break
        grown.delete(call)
        const { id, tool } = call
        const input = completeToolInput(event.toolCallInput, tool)
        const shown = input ?? parseToolInputSnapshot(event.toolCallInput, tool) ?? {}
        const { attached } = event
        const block = { id, name: tool.name, input: shown, ...(attached && { attached }) }
        const fault = input ? undefined : findFault(event.toolCallInput)
        answer.calls.push({ ...block, isCutOff: !input && !fault, fault })
        yield tell({ type: 'tool_use_generated', toolUseBlock: block })
        break
      }
      case 'message_end': {
        if (event.usage) answer.contextTokens = contextTokensOf(event.usage)
        const last = answer.calls.at(-1)
        // The limit may be reached before the first letter of an input, which then looks like that of a call without any.
        if (event.cutOff && last && (last.fault || !Object.keys(last.input).length)) last.isCutOff = true
        yield tell(event)
        break
      }
      case 'begun_anew':
        Object.assign(answer, awaitAnswer())
        open.clear()
        yield { type: 'attempt_failed', error: new Error('The service has begun its answer anew') }
        break
      case 'error':
        throw new ProviderRequestError(event.error)
      default:
        event satisfies never
    }
  }
}
