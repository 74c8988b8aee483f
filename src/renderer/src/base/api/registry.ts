/** The wire formats by the request type that they serve. */
import { limitAnswers } from './answer-limit.ts'
import { createAnthropicProvider } from './anthropic.ts'
import { createOpenAIChatProvider } from './openai-chat.ts'
import { createOpenAIResponsesProvider } from './openai-responses.ts'
import type { APIProvider, ProviderConfig, ProviderType } from './provider.ts'
import { separateThoughts } from './separate-thoughts.ts'

const factories = new Map<ProviderType, () => APIProvider>()

export function registerProvider(type: ProviderType, factory: () => APIProvider): void {
  factories.set(type, factory)
}

export function createProvider(config: Pick<ProviderConfig, 'type'>): APIProvider {
  const factory = factories.get(config.type)
  if (!factory) throw new Error(`Unknown provider type: ${config.type}`)
  return separateThoughts(limitAnswers(factory()))
}

/** Called once at the page's start, before anything can send a request. */
export function registerAllProviders(): void {
  registerProvider('anthropic', createAnthropicProvider)
  registerProvider('openai-chat', createOpenAIChatProvider)
  registerProvider('openai-responses', createOpenAIResponsesProvider)
}
