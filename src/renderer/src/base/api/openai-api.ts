/** What OpenAI's own servers want otherwise than the many that speak its formats. */
import type { ProviderConfig } from './provider.ts'

export const OPENAI = { builtinId: 'openai', address: 'https://api.openai.com/v1' }

export const isOpenAIApi = (base: string) => /^https?:\/\/api\.openai\.com/i.test(base)

/** Azure serves the same models under the same rules, and some regions have an address of their own. */
export const servesOpenAIModels = (base: string) =>
  /^https?:\/\/([^/]+\.)?(api\.openai|azure)\.com/i.test(base)

/** On these servers, OpenAI's reasoning models refuse every request that names a temperature. */
export function temperatureOf({ model, temperature }: ProviderConfig, base: string): number | undefined {
  const isFixed = servesOpenAIModels(base) && /^(o\d|gpt-5)(?!.*-chat)/.test(model)
  return isFixed ? undefined : temperature
}
