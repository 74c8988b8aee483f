import type { ProviderType, RequestOverrides } from '../../../base/api/provider.ts'
import type { AuthMode, ChannelConfig, ModelRecord, OAuthConfig, ProviderRecord } from '../records.ts'

/**
 * A model provider that the application knows out of the box. Each start lays its preset over the user's
 * record, so that corrections here reach everybody; which fields follow the preset, `preset-merge.ts` says.
 */
export interface ProviderPreset {
  /** Never changed: it ties the users' records to the preset. */
  builtinId: string
  name: string
  /** Where the name is Chinese. */
  englishName?: string
  type: ProviderType
  /** Empty: the user enters the address. */
  defaultBaseUrl: string
  /** Former defaults; a record that still has one of them moves to the present one. */
  earlierBaseUrls?: string[]
  homepage: string
  /** Where the user obtains a key. */
  apiKeyUrl?: string
  defaultEnabled?: boolean
  /** Where the service lists the models of the account, which are then loaded with each sign-in. */
  cataloguePath?: string
  defaultModel?: string
  defaultModels: ModelRecord[]
  /** Absent counts as true. */
  requiresApiKey?: boolean
  /** Absent counts as "apiKey". */
  authMode?: AuthMode
  useSystemProxy?: boolean
  oauthConfig?: OAuthConfig
  channelConfig?: ChannelConfig
  ui?: ProviderRecord['ui']
  userAgent?: string
  requestOverrides?: RequestOverrides
  instructionsPrompt?: string
  /** Fields in which the preset's value always replaces the user's. */
  fixed?: ('type' | 'oauthConfig' | 'requestOverrides')[]
}
