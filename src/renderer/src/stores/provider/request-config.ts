/** What a request needs to know of a provider and one of its models. */
import { isOpenAIApi, OPENAI } from '../../base/api/openai-api.ts'
import type { ProviderConfig, ProviderType } from '../../base/api/provider.ts'
import { findPreset } from './presets.ts'
import { purposeOf } from './purpose.ts'
import type { ModelRecord, ProviderRecord } from './records.ts'

/** The connection part of a request's configuration; the caller adds the generation settings. */
export function createProviderConfig(provider: ProviderRecord, modelId: string): ProviderConfig {
  const model = provider.models.find(({ id }) => id === modelId)
  const type = resolveRequestType(provider, model)
  const { useSystemProxy, userAgent, requestOverrides, instructionsPrompt } = provider
  const address = resolveProviderAddress(provider)
  return {
    type,
    apiKey: provider.apiKey,
    baseUrl: address ? normalizeProviderBaseUrl(address, type) : undefined,
    model: modelId,
    providerId: provider.id,
    providerBuiltinId: provider.builtinId,
    requiresApiKey: provider.requiresApiKey,
    responseSummary: model?.responseSummary,
    enablePromptCache: model?.enablePromptCache ?? true,
    enableSystemPromptCache: model?.enableSystemPromptCache ?? true,
    ...(useSystemProxy !== undefined && { useSystemProxy }),
    ...(userAgent && { userAgent }),
    ...(requestOverrides && { requestOverrides }),
    ...(instructionsPrompt && { instructionsPrompt }),
    // The model's `thinkingConfig` is needed even when thinking is switched off: some models think unless they are told not
    // to.
    ...(model?.thinkingConfig && { thinkingConfig: model.thinkingConfig }),
  }
}

/** An empty address stands for the preset's, which the field then shows in grey. */
export function resolveProviderAddress({ baseUrl, builtinId }: ProviderRecord): string {
  return baseUrl.trim() || (findPreset(builtinId)?.defaultBaseUrl ?? '')
}

/** The adapters append the path of their operation, which documentation often gives with the address. */
export function normalizeProviderBaseUrl(baseUrl: string, type: ProviderType): string {
  const operation = type === 'anthropic' ? /\/v1(\/messages)?(?=\?|$)/i : /\/(chat\/completions|responses)$/i
  return baseUrl.trim().replace(/\/+$/, '').replace(operation, '')
}

export function resolveRequestType(
  provider: ProviderRecord,
  model?: Pick<ModelRecord, 'id' | 'type'>,
): ProviderType {
  // Records of this plan from earlier versions still say "anthropic"; its address takes Chat Completions only.
  if (provider.builtinId === 'bigmodel-coding') return 'openai-chat'
  return model?.type ?? (model && needsResponses(provider, model.id) ? 'openai-responses' : provider.type)
}

/**
 * OpenAI's models that came after those of the preset take no tools in Chat Completions. Those for searching and for sound have
 * no other format.
 */
function needsResponses(provider: ProviderRecord, id: string): boolean {
  return (
    provider.type === 'openai-chat' &&
    isOpenAIApi(resolveProviderAddress(provider) || OPENAI.address) &&
    /^gpt-(?:[5-9]|\d\d)(?!.*(?:search|audio))/.test(id) &&
    !findPreset(OPENAI.builtinId)?.defaultModels.some((known) => known.id === id)
  )
}

/** A chosen model that was switched off or deleted gives way to the provider's default model. */
export function resolveChosenModelId(provider: ProviderRecord, chosen: string | undefined): string {
  const isThere = !provider.models.length || isEnabled(provider, chosen)
  return chosen && isThere ? chosen : resolveProviderDefaultModelId(provider)
}

export function resolveProviderDefaultModelId(provider: ProviderRecord): string {
  const { models, defaultModel } = provider
  if (defaultModel && isEnabled(provider, defaultModel)) return defaultModel
  const enabled = models.filter((model) => model.enabled)
  const offered = enabled.length ? enabled : models
  return (offered.find(isForChat) ?? offered[0])?.id ?? ''
}

const isEnabled = ({ models }: ProviderRecord, modelId: string | undefined) =>
  models.some(({ id, enabled }) => id === modelId && enabled)

const isForChat = (model: ModelRecord) => purposeOf(model) === 'chat'

export function resolveProviderSpeechModelId({ models }: ProviderRecord): string {
  const hearing = models.filter((model) => purposeOf(model) === 'speech')
  return (hearing.find(({ enabled }) => enabled) ?? hearing[0])?.id ?? ''
}

const FAST_MODEL = /flash|haiku|air|lite|turbo/

/** For quick side requests: the first enabled model that sounds fast, else the first enabled one. */
export function resolveProviderFastModelId({ models }: ProviderRecord): string {
  const enabled = models.filter((model) => model.enabled)
  const answering = enabled.filter(isForChat)
  return (answering.find(({ id }) => FAST_MODEL.test(id)) ?? answering[0] ?? enabled[0])?.id ?? ''
}

/**
 * The fast model stays chosen while the user goes from provider to provider. A provider that does not have it, or where the
 * user has switched it off, uses its own fast model.
 */
export function findFastModelId(provider: ProviderRecord, chosen: string): string {
  const isThere = !provider.models.length || isEnabled(provider, chosen)
  return chosen === '' || isThere ? chosen : resolveProviderFastModelId(provider)
}
