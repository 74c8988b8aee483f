/** The Responses format. It alone applies a provider's overrides and its named instructions. */
import { baseAddress, keyHeaders, operationUrl } from './address.ts'
import { loadPrompt } from './instructions-prompt.ts'
import type { UnifiedMessage } from './messages.ts'
import { sendRequest } from './model-request.ts'
import { OPENAI, servesOpenAIModels, temperatureOf } from './openai-api.ts'
import { readAnswer } from './openai-responses-answer.ts'
import { formatMessages, formatTools } from './openai-responses-messages.ts'
import type { APIProvider, ProviderConfig, StreamEvent, ToolDefinition } from './provider.ts'
import { offeredTools, type Refusals } from './refusals.ts'
import { createBodyWriter } from './request-body.ts'
import { applyThinking } from './thinking.ts'
import { type JsonObject, listOf, objectOf } from './wire-json.ts'

export function createOpenAIResponsesProvider(): APIProvider {
  const writeBody = createBodyWriter()
  return {
    name: 'OpenAI Responses',
    type: 'openai-responses',
    sendMessage: (messages, tools, config, signal) => send(messages, tools, config, signal, writeBody),
  }
}

async function* send(
  messages: UnifiedMessage[],
  tools: ToolDefinition[],
  config: ProviderConfig,
  signal: AbortSignal | undefined,
  writeBody: ReturnType<typeof createBodyWriter>,
): AsyncGenerator<StreamEvent, void> {
  const { instructionsPrompt, requestOverrides, useSystemProxy, providerId, providerBuiltinId } = config
  let instructions: string | undefined
  if (instructionsPrompt && !Object.hasOwn(requestOverrides?.body ?? {}, 'instructions')) {
    instructions = await loadPrompt(instructionsPrompt)
    if (instructions === undefined) {
      const message = `Instructions prompt "${instructionsPrompt}" not found`
      yield { type: 'error', error: { type: 'config_error', message } }
      return
    }
  }

  const base = baseAddress(config, OPENAI)
  const url = operationUrl(base, '/responses')
  const headers: Record<string, string> = {
    'Content-Type': 'application/json',
    ...keyHeaders(url, config.apiKey),
    ...(config.userAgent && { 'User-Agent': config.userAgent }),
  }
  applyHeaderOverrides(headers, config)

  const buildRequest = (refusals: Refusals) => {
    const body = buildBody(messages, offeredTools(tools, refusals), config, base, refusals)
    if (instructions !== undefined) body.instructions = instructions
    applyBodyOverrides(body, config)
    return { url, method: 'POST', headers, body, useSystemProxy, providerId, providerBuiltinId }
  }
  yield* sendRequest({ messages, tools, config, signal }, { buildRequest, writeBody, readAnswer })
}

function buildBody(
  messages: UnifiedMessage[],
  tools: ToolDefinition[],
  config: ProviderConfig,
  base: string,
  refusals: Refusals,
): JsonObject {
  const { model, maxTokens, sessionId, systemPrompt } = config
  const rules = servesOpenAIModels(base) ? { toolCallId: (id: string) => id.slice(0, 64) } : {}
  const temperature = temperatureOf(config, base)
  const body: JsonObject = {
    model,
    input: formatMessages(messages, systemPrompt, { ...rules, to: config, refusals }),
    stream: true,
    // Without `store: false`, the service keeps a copy of the whole conversation, which nobody here could delete.
    store: false,
    ...(sessionId && config.enablePromptCache !== false && { prompt_cache_key: `quorvane-${sessionId}` }),
    ...(tools.length && { tools: formatTools(tools) }),
    ...(temperature !== undefined && { temperature }),
    ...(maxTokens && { max_output_tokens: maxTokens }),
  }
  const thinking = applyThinking(body, config)
  // A model may have been set up for Chat Completions, which has the effort under this name.
  if (body.reasoning_effort) body.reasoning = { ...objectOf(body.reasoning), effort: body.reasoning_effort }
  delete body.reasoning_effort
  if (thinking) {
    const { responseSummary: summary = 'auto' } = config
    const effort = thinking.reasoningEffortLevels && config.reasoningEffort
    body.reasoning = {
      ...objectOf(body.reasoning),
      ...(effort && { effort }),
      ...(summary !== 'none' && { summary }),
    }
  }
  // A model goes on from its own thoughts only when it gets them back, however short they were.
  const included = listOf(body.include).filter((entry) => typeof entry === 'string')
  body.include = [...new Set([...included, 'reasoning.encrypted_content'])]
  return body
}

function applyBodyOverrides(body: JsonObject, { requestOverrides }: ProviderConfig): void {
  Object.assign(body, requestOverrides?.body)
  for (const key of requestOverrides?.omitBodyKeys ?? []) delete body[key]
}

function applyHeaderOverrides(headers: Record<string, string>, config: ProviderConfig): void {
  for (const [name, template] of Object.entries(config.requestOverrides?.headers ?? {})) {
    const value = resolveHeaderTemplate(String(template), config).trim()
    if (value) headers[name] = value
  }
}

/** Fills in {{sessionId}} and {{model}}. */
export function resolveHeaderTemplate(
  value: string,
  { sessionId = '', model }: Pick<ProviderConfig, 'sessionId' | 'model'>,
): string {
  const values = { sessionId, model }
  return value.replace(/\{\{\s*(sessionId|model)\s*\}\}/g, (_, name: keyof typeof values) => values[name])
}
