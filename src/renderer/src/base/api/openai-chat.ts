/** The Chat Completions format, which most providers speak, each a little differently. */
import { baseAddress, keyHeaders, operationUrl } from './address.ts'
import type { UnifiedMessage } from './messages.ts'
import { sendRequest } from './model-request.ts'
import { isOpenAIApi, OPENAI, servesOpenAIModels, temperatureOf } from './openai-api.ts'
import { readAnswer } from './openai-chat-answer.ts'
import { type ChatRules, formatMessages, formatTools } from './openai-chat-messages.ts'
import type { APIProvider, ProviderConfig, ToolDefinition } from './provider.ts'
import { offeredTools, type Refusals } from './refusals.ts'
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
      const url = operationUrl(base, '/chat/completions')
      const buildRequest = (refusals: Refusals) => ({
        url,
        method: 'POST',
        headers: { 'Content-Type': 'application/json', ...keyHeaders(url, config.apiKey) },
        body: buildBody(messages, offeredTools(tools, refusals), config, base, refusals),
      })
      return sendRequest({ messages, tools, config, signal }, { buildRequest, writeBody, readAnswer })
    },
  }
}

function rulesOf(base: string, config: ProviderConfig, refusals: Refusals): ChatRules {
  const { wishes } = refusals
  const takesThinking = () => wishes.get('reasoning_content') !== 'out'
  const rules: ChatRules = { to: config, refusals, takesThinking }
  if (servesOpenAIModels(base)) {
    // OpenAI's answers hold no reasoning, and it refuses a message with a field that it does not know.
    return {
      ...rules,
      refusesToolImages: true,
      takesThinking: () => false,
      toolCallId: (id) => id.slice(0, 40),
    }
  }
  // Gemini refuses a call without the signature of the thought behind it, also a call that another model has made.
  const isGoogle = /^https?:\/\/generativelanguage\.googleapis\.com/i.test(base)
  const isSigned = (isGoogle && config.model.includes('gemini-3')) || wishes.get('thought_signature') === 'in'
  if (wishes.get('reasoning_details') === 'in') return { ...rules, signature: 'reasoning_details' }
  return isSigned ? { ...rules, signature: 'extra_content' } : rules
}

function buildBody(
  messages: UnifiedMessage[],
  tools: ToolDefinition[],
  config: ProviderConfig,
  base: string,
  refusals: Refusals,
): JsonObject {
  const { model, maxTokens, sessionId } = config
  const isStrict = servesOpenAIModels(base)
  const temperature = temperatureOf(config, base)
  const countsReasoning = /^o([1-9]|\d+-mini)/.test(model) || (isStrict && model.startsWith('gpt-5'))
  const body: JsonObject = {
    model,
    messages: formatMessages(messages, config.systemPrompt, rulesOf(base, config, refusals)),
    stream: true,
    stream_options: { include_usage: true },
    ...(isOpenAIApi(base) && sessionId && { prompt_cache_key: `Zenthari-${sessionId}` }),
    ...(tools.length && { tools: formatTools(tools), tool_choice: 'auto' }),
    ...(temperature !== undefined && { temperature }),
    ...(maxTokens && { [countsReasoning ? 'max_completion_tokens' : 'max_tokens']: maxTokens }),
  }
  const thinking = applyThinking(body, config)
  if (thinking?.reasoningEffortLevels && config.reasoningEffort)
    body.reasoning_effort = config.reasoningEffort
  return body
}
