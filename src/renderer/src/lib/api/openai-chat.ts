/** The Chat Completions format, which most providers speak, each a little differently. */
import type { ServerSentEvent } from '../ipc/server-sent-events.ts'
import type { TokenUsage, UnifiedMessage } from './messages.ts'
import { baseAddress, sendRequest } from './model-request.ts'
import { isOpenAIApi, OPENAI_ADDRESS, servesOpenAIModels, temperatureOf } from './openai-api.ts'
import { formatMessages, formatTools } from './openai-chat-messages.ts'
import type { APIProvider, ProviderConfig, StreamEvent, ToolDefinition } from './provider.ts'
import { type RequestClock, startClock } from './timing.ts'
import {
  countOf,
  countsAboveZero,
  type JsonObject,
  listOf,
  objectOf,
  parseArguments,
  parseObject,
  textOf,
} from './wire-json.ts'

export function createOpenAIChatProvider(): APIProvider {
  return {
    name: 'OpenAI Chat Completions',
    type: 'openai-chat',
    sendMessage(messages, tools, config, signal) {
      const clock = startClock()
      const base = baseAddress(config.baseUrl, OPENAI_ADDRESS)
      const request = {
        url: `${base}/chat/completions`,
        method: 'POST',
        headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${config.apiKey}` },
        body: JSON.stringify(buildBody(messages, tools, config, base)),
      }
      return sendRequest(request, signal, (events) => readAnswer(events, clock, isOpenAIApi(base)))
    },
  }
}

function buildBody(
  messages: UnifiedMessage[],
  tools: ToolDefinition[],
  config: ProviderConfig,
  base: string,
): JsonObject {
  const { model, maxTokens, sessionId, thinkingEnabled, thinkingConfig, reasoningEffort } = config
  const isStrict = servesOpenAIModels(base)
  const rules = isStrict ? { refusesToolImages: true, toolCallId: (id: string) => id.slice(0, 40) } : {}
  const temperature = temperatureOf(config, base)
  const countsReasoning = /^o([1-9]|\d+-mini)/.test(model) || (isStrict && model.startsWith('gpt-5'))
  const body: JsonObject = {
    model,
    messages: formatMessages(messages, config.systemPrompt, rules),
    stream: true,
    stream_options: { include_usage: true },
    ...(isOpenAIApi(base) && sessionId && { prompt_cache_key: `Zenthari-${sessionId}` }),
    ...(tools.length && { tools: formatTools(tools), tool_choice: 'auto' }),
    ...(temperature !== undefined && { temperature }),
    ...(maxTokens && { [countsReasoning ? 'max_completion_tokens' : 'max_tokens']: maxTokens }),
  }
  if (thinkingEnabled && thinkingConfig) {
    Object.assign(body, thinkingConfig.bodyParams)
    if (thinkingConfig.reasoningEffortLevels && reasoningEffort) body.reasoning_effort = reasoningEffort
    if (thinkingConfig.forceTemperature !== undefined) body.temperature = thinkingConfig.forceTemperature
  } else if (!thinkingEnabled) Object.assign(body, thinkingConfig?.disabledBodyParams)
  return body
}

interface OpenCall {
  id: string
  name: string
  args: string
}

async function* readAnswer(
  events: AsyncIterable<ServerSentEvent>,
  clock: RequestClock,
  isOwnApi: boolean,
): AsyncGenerator<StreamEvent, void> {
  const calls = new Map<number, OpenCall>()
  let outputTokens = 0
  const end = (usage?: TokenUsage, stopReason?: string): StreamEvent => ({
    type: 'message_end',
    ...(stopReason && { stopReason }),
    ...(usage && { usage }),
    timing: clock.read(outputTokens),
  })

  for await (const { data } of events) {
    if (data === '[DONE]') break
    const chunk = parseObject(data)
    if (!chunk) continue
    const usage = readUsage(chunk.usage)
    if (usage) outputTokens = usage.outputTokens
    if (chunk.error) yield readError(chunk.error)
    const [first] = listOf(chunk.choices)
    if (!first) {
      if (usage) yield end(usage)
      continue
    }
    const choice = objectOf(first)
    yield* readDelta(objectOf(choice.delta), calls, clock)

    const reason = textOf(choice.finish_reason)
    if (!reason) continue
    yield* closeCalls(calls)
    // OpenAI sends the usage in a chunk of its own behind this one; for others this is the last word.
    const isLast = usage !== undefined && !isOwnApi
    if (isLast || reason === 'stop') yield end(usage, reason)
    if (isLast) break
  }
  yield* closeCalls(calls)
}

function* readDelta(
  delta: JsonObject,
  calls: Map<number, OpenCall>,
  clock: RequestClock,
): Generator<StreamEvent> {
  const thinking = textOf(delta.reasoning_content)
  const text = textOf(delta.content)
  if (thinking || text) clock.sawToken()
  if (thinking) yield { type: 'thinking_delta', thinking }
  if (text) yield { type: 'text_delta', text }

  for (const entry of listOf(delta.tool_calls).map(objectOf)) {
    const index = countOf(entry.index)
    const called = objectOf(entry.function)
    const call = calls.get(index) ?? { id: '', name: '', args: '' }
    calls.set(index, call)
    call.name ||= textOf(called.name) ?? ''
    if (!call.id && textOf(entry.id)) {
      call.id = textOf(entry.id) ?? ''
      yield { type: 'tool_call_start', toolCallId: call.id, toolName: call.name }
    }
    const piece = textOf(called.arguments)
    if (piece) {
      call.args += piece
      yield { type: 'tool_call_delta', ...(call.id && { toolCallId: call.id }), argumentsDelta: piece }
    }
  }
}

function* closeCalls(calls: Map<number, OpenCall>): Generator<StreamEvent> {
  for (const { id, name, args } of calls.values()) {
    if (id)
      yield { type: 'tool_call_end', toolCallId: id, toolName: name, toolCallInput: parseArguments(args) }
  }
  calls.clear()
}

function readUsage(given: unknown): TokenUsage | undefined {
  if (!given) return undefined
  const usage = objectOf(given)
  return {
    inputTokens: countOf(usage.prompt_tokens),
    outputTokens: countOf(usage.completion_tokens),
    ...countsAboveZero({ reasoningTokens: objectOf(usage.completion_tokens_details).reasoning_tokens }),
  }
}

/** Servers in front of others report a failure in the midst of an answer that had begun well. */
function readError(given: unknown): StreamEvent {
  const error = objectOf(given)
  const type = textOf(error.type) ?? 'api_error'
  return { type: 'error', error: { type, message: textOf(error.message) ?? JSON.stringify(given) } }
}
