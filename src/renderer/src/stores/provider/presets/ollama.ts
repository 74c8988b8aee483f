import type { ProviderPreset } from './preset.ts'

export const ollamaPreset: ProviderPreset = {
  builtinId: 'ollama',
  name: 'Ollama',
  type: 'openai-chat',
  defaultBaseUrl: 'http://localhost:11434/v1',
  homepage: 'https://ollama.com',
  apiKeyUrl: 'https://ollama.com/settings/keys',
  requiresApiKey: false,
  // The user's own server knows which models it has.
  defaultModels: [],
}
