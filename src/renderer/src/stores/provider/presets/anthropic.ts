import { ALL_COLUMNS, models } from './models.ts'
import type { ProviderPreset } from './preset.ts'
import { thinking } from './thinking.ts'

// biome-ignore format: a table reads by its columns
export const anthropicModels = models(ALL_COLUMNS, [
  ['claude-opus-4-6',            'Claude Opus 4.6',   200_000, 64_384, true, true,   5, 25,  6.25,  0.5, thinking.claude],
  ['claude-sonnet-4-6',          'Claude Sonnet 4.6', 200_000, 64_384, true, true,   3, 15,  3.75,  0.3, thinking.claude],
  ['claude-sonnet-4-5-20250929', 'Claude Sonnet 4.5', 200_000, 64_384, true, true,   3, 15,  3.75,  0.3, thinking.claude],
  ['claude-haiku-4-5-20251001',  'Claude Haiku 4.5',  200_000,   8192, true, true,   1,  5,  1.25,  0.1, thinking.claudeHaiku],
  ['claude-opus-4-5-20251101',   'Claude Opus 4.5',   200_000, 64_384, true, true,   5, 25,  6.25,  0.5, thinking.claude],
  ['claude-sonnet-4-20250514',   'Claude Sonnet 4',   200_000, 64_384, true, true,   3, 15,  3.75,  0.3, thinking.claude],
  ['claude-opus-4-20250514',     'Claude Opus 4',     200_000, 64_384, true, true,  15, 75, 18.75,  1.5, thinking.claude],
  ['claude-3-5-haiku-20241022',  'Claude 3.5 Haiku',  200_000,   8192, true, true, 0.8,  4,     1, 0.08],
])

export const anthropicPreset: ProviderPreset = {
  builtinId: 'anthropic',
  name: 'Anthropic',
  type: 'anthropic',
  defaultBaseUrl: 'https://api.anthropic.com',
  homepage: 'https://www.anthropic.com',
  apiKeyUrl: 'https://console.anthropic.com/settings/keys',
  defaultModels: anthropicModels,
}
