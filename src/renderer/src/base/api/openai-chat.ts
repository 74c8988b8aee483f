/** The Chat Completions format, which most providers speak, each a little differently. */
import type { UnifiedMessage } from './messages.ts'
import { baseAddress, sendRequest } from './model-request.ts'
import { isOpenAIApi, OPENAI, servesOpenAIModels, temperatureOf } from './openai-api.ts'
import { readAnswer } from './openai-chat-answer.ts'
import { type ChatRules, formatMessages, formatTools } from './openai-chat-messages.ts'
import type { APIProvider, ProviderConfig, ToolDefinition } from './provider.ts'
import { findRefusedLimit } from './refused-limits.ts'
import { wantsThoughts } from './refused-reasoning.ts'
import { createBodyWriter } from './request-body.ts'
import { applyThinking } from './thinking.ts'
import type { JsonObject } from './wire-json.ts'

export function createOpenAIChatProvider(): APIProvider {
  const writeBody = createBodyWriter()
  return {
    name: 'OpenAI Chat Completions',
    type: 'openai-chat',
    sendMessage(messages, tools, config, signal) {
      const base = baseAddress(config, OPENAI)
      const buildRequest = () => ({
        url: `${base}/chat/completions`,
        method: 'POST',
        headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${config.apiKey}` },
        body: writeBody(buildBody(messages, tools, config, base)),
      })
      return sendRequest(messages, buildRequest, readAnswer, signal)
    },
  }
}

function rulesOf(base: string, model: string): ChatRules {
  if (servesOpenAIModels(base)) {
    // Its answers hold no reasoning, and it refuses a message with a field that it does not know.
    return { refusesToolImages: true, takesThinking: () => false, toolCallId: (id) => id.slice(0, 40) }
  }
  // Gemini 3 refuses a call without the signature of the thought behind it. This is Google's word for none.
  const isSigned = /^https?:\/\/generativelanguage\.googleapis\.com/i.test(base) && model.includes('gemini-3')
  const thought_signature = 'skip_thought_signature_validator'
  return isSigned
    ? { callFields: { extra_content: { google: { thought_signature } } } }
    : { wantsThoughts: wantsThoughts(model) }
}

function buildBody(
  messages: UnifiedMessage[],
  tools: ToolDefinition[],
  config: ProviderConfig,
  base: string,
): JsonObject {
  const { model, maxTokens, sessionId, reasoningEffort } = config
  const isStrict = servesOpenAIModels(base)
  const temperature = temperatureOf(config, base)
  const mayLimit = findRefusedLimit(messages, config) === undefined
  const countsReasoning = /^o([1-9]|\d+-mini)/.test(model) || (isStrict && model.startsWith('gpt-5'))
  const body: JsonObject = {
    model,
    messages: formatMessages(messages, config.systemPrompt, rulesOf(base, model)),
    stream: true,
    stream_options: { include_usage: true },
    ...(isOpenAIApi(base) && sessionId && { prompt_cache_key: `Zenthari-${sessionId}` }),
    ...(tools.length && { tools: formatTools(tools), tool_choice: 'auto' }),
    ...(temperature !== undefined && { temperature }),
    ...(mayLimit && maxTokens && { [countsReasoning ? 'max_completion_tokens' : 'max_tokens']: maxTokens }),
  }
  const thinking = applyThinking(body, config)
  if (thinking?.reasoningEffortLevels && reasoningEffort) body.reasoning_effort = reasoningEffort
  return body
}
