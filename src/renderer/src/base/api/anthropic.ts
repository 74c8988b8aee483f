/** The Anthropic Messages format, which other vendors speak as well, some under a path of their own. */
import { baseAddress, extendAddress } from './address.ts'
import { readAnswer } from './anthropic-answer.ts'
import { CACHE_MARK, markMessages } from './anthropic-cache.ts'
import { type AnthropicMessage, formatMessages, formatTools } from './anthropic-messages.ts'
import { sendRequest } from './model-request.ts'
import type { APIProvider, ProviderConfig, ToolDefinition } from './provider.ts'
import { limitAnswer, offeredTools, type Refusals } from './refusals.ts'
import { createBodyWriter } from './request-body.ts'
import { applyThinking } from './thinking.ts'
import { pairToolCalls } from './tool-call-pairs.ts'
import { countOf, type JsonObject, objectOf } from './wire-json.ts'

export const ANTHROPIC = { builtinId: 'anthropic', address: 'https://api.anthropic.com' }

export function createAnthropicProvider(): APIProvider {
  const writeBody = createBodyWriter()
  return {
    name: 'Anthropic Messages',
    type: 'anthropic',
    sendMessage(messages, tools, config, signal) {
      const base = baseAddress(config, ANTHROPIC)
      const isBigmodel = config.providerBuiltinId?.startsWith('bigmodel') ?? false
      // Claude refuses the same requests behind a relay as at Anthropic's own address.
      const isClaude = /^https?:\/\/api\.anthropic\.com/i.test(base) || /claude/i.test(config.model)
      const needsTools = isClaude && !tools.length && pairToolCalls(messages).length > 0
      const buildRequest = (refusals: Refusals) => ({
        url: extendAddress(base, isBigmodel ? '/messages' : '/v1/messages'),
        method: 'POST',
        headers: {
          'Content-Type': 'application/json',
          ...(isBigmodel ? { Authorization: `Bearer ${config.apiKey}` } : ownHeaders(config.apiKey)),
          ...(config.userAgent && { 'User-Agent': config.userAgent }),
        },
        body: {
          // Claude takes its reasoning back only as it signed it; other models sign nothing.
          ...buildBody(
            formatMessages(messages, { needsSignature: isClaude, to: config, refusals }),
            offeredTools(tools, refusals),
            { ...config, maxTokens: limitAnswer(config.maxTokens || 32_000, refusals) },
          ),
          ...(needsTools && NO_TOOL),
        },
        providerId: config.providerId,
        providerBuiltinId: config.providerBuiltinId,
      })
      return sendRequest({ messages, tools, config, signal }, { buildRequest, writeBody, readAnswer })
    },
  }
}

/**
 * Stands in for the tools of a conversation that goes on without them: its earlier calls are refused where the request names
 * no tool at all.
 */
const NO_TOOL = {
  tools: formatTools([
    { name: 'none', description: 'Not available', inputSchema: { type: 'object', properties: {} } },
  ]),
  tool_choice: { type: 'none' },
}

const ownHeaders = (apiKey: string) => ({
  'x-api-key': apiKey,
  'anthropic-version': '2023-06-01',
  'anthropic-beta': 'prompt-caching-2024-07-31,interleaved-thinking-2025-05-14',
})

function buildBody(
  messages: AnthropicMessage[],
  tools: ToolDefinition[],
  config: ProviderConfig,
): JsonObject {
  const { model, maxTokens, systemPrompt, enableSystemPromptCache } = config
  const isCached = enableSystemPromptCache
  const body: JsonObject = {
    model,
    max_tokens: maxTokens,
    ...(systemPrompt && { system: [{ type: 'text', text: systemPrompt, ...(isCached && CACHE_MARK) }] }),
    messages: isCached ? markMessages(messages) : messages,
    ...(tools.length && { tools: formatTools(tools), tool_choice: { type: 'auto' } }),
    stream: true,
  }
  applyThinking(body, config)
  leaveRoomForAnswer(body)
  return body
}

const SMALLEST_BUDGET = 1024

/** Thoughts count towards the limit of an answer, and a budget that takes up all of it is refused. */
function leaveRoomForAnswer(body: JsonObject): void {
  const thinking = objectOf(body.thinking)
  const [budget, limit] = [countOf(thinking.budget_tokens), countOf(body.max_tokens)]
  if (!budget || budget < limit) return
  const half = Math.floor(limit / 2)
  if (half < SMALLEST_BUDGET) delete body.thinking
  else body.thinking = { ...thinking, budget_tokens: half }
}
