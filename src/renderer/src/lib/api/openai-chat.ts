/** The Chat Completions format, which most providers speak, each a little differently. */
import type { UnifiedMessage } from './messages.ts'
import { baseAddress, sendRequest } from './model-request.ts'
import { isOpenAIApi, OPENAI_ADDRESS, servesOpenAIModels, temperatureOf } from './openai-api.ts'
import { readAnswer } from './openai-chat-answer.ts'
import { formatMessages, formatTools } from './openai-chat-messages.ts'
import type { APIProvider, ProviderConfig, ToolDefinition } from './provider.ts'
import { startClock } from './timing.ts'
import type { JsonObject } from './wire-json.ts'

/**
 * Keeps nothing between calls: each one builds its whole request from the arguments, and the
 * answer is read only as the caller iterates over the returned stream.
 */
export function createOpenAIChatProvider(): APIProvider {
  return {
    name: 'OpenAI Chat Completions',
    type: 'openai-chat',
    sendMessage(messages, tools, config, signal) {
      const clock = startClock()
      // Trailing slashes are already gone from the base, so one that ends in `/v1/` gives
      // `/v1/chat/completions`.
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
  // An id of 45 characters loses its last 5 here; shorter ones stay whole.
  const rules = isStrict ? { refusesToolImages: true, toolCallId: (id: string) => id.slice(0, 40) } : {}
  const temperature = temperatureOf(config, base)
  // Decides the name under which the token limit is sent. `o3-mini` matches at any address, but a
  // name that begins with `gpt-5` only where `isStrict` holds.
  const countsReasoning = /^o([1-9]|\d+-mini)/.test(model) || (isStrict && model.startsWith('gpt-5'))
  // Spreading `0`, `false` or `undefined` adds no field, so an empty tool list sends neither
  // `tools` nor `tool_choice`, and a limit of 0 is not sent at all.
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
  // Runs last because later values win: `bodyParams` can replace any field above, the chosen
  // effort replaces one from `bodyParams`, and a forced temperature, even 0, replaces the earlier
  // one. With thinking on but no `thinkingConfig`, neither branch adds anything.
  if (thinkingEnabled && thinkingConfig) {
    Object.assign(body, thinkingConfig.bodyParams)
    if (thinkingConfig.reasoningEffortLevels && reasoningEffort) body.reasoning_effort = reasoningEffort
    if (thinkingConfig.forceTemperature !== undefined) body.temperature = thinkingConfig.forceTemperature
  } else if (!thinkingEnabled) Object.assign(body, thinkingConfig?.disabledBodyParams)
  return body
}
