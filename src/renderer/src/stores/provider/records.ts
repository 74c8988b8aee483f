/** The configured model providers and their models, as the provider store keeps them. */
import type {
  ProviderType,
  RequestOverrides,
  ResponseSummary,
  ThinkingConfig,
} from '../../base/api/provider.ts'
import type { ModelPrices } from '../../base/api/usage.ts'

export interface ProviderRecord {
  id: string
  name: string
  type: ProviderType
  /** Secret. After a sign-in by OAuth or by code, it is a copy of the current access token. */
  apiKey: string
  /** Empty: the adapter's own default address. */
  baseUrl: string
  enabled: boolean
  models: ModelRecord[]
  /** Ids of the preset's models that the user does not want, or the service does not have. */
  removedModels?: string[]
  /** Ties the record to the preset it was made from. */
  builtinId?: string
  createdAt: number
  /** Absent counts as true. */
  requiresApiKey?: boolean
  /** Absent counts as "apiKey". */
  authMode?: AuthMode
  useSystemProxy?: boolean
  userAgent?: string
  defaultModel?: string
  oauthConfig?: OAuthConfig
  oauth?: OAuthToken
  channelConfig?: ChannelConfig
  channel?: ChannelAuth
  requestOverrides?: RequestOverrides
  instructionsPrompt?: string
  ui?: { hideOAuthSettings?: boolean }
}

export type AuthMode = 'apiKey' | 'oauth' | 'channel'

export interface ModelRecord extends ModelPrices {
  id: string
  name: string
  icon?: string
  enabled: boolean
  /** Absent counts as "chat". */
  category?: 'chat' | 'speech' | 'embedding' | 'image'
  /** Overrides the provider's wire format. */
  type?: ProviderType
  contextLength?: number
  /** Absent or 0: no bound. */
  maxOutputTokens?: number
  supportsVision?: boolean
  supportsFunctionCall?: boolean
  supportsThinking?: boolean
  thinkingConfig?: ThinkingConfig
  /** For the Responses format. Absent counts as "auto". */
  responseSummary?: ResponseSummary
  /** For the Responses format. Absent counts as true. */
  enablePromptCache?: boolean
  /** For the Anthropic format. Absent counts as true. */
  enableSystemPromptCache?: boolean
  /** The fields that the user has set or emptied; a model that was added by hand has its id among them. */
  edited?: string[]
}

/** What the user may change of a model. */
export type ModelFields = Partial<Omit<ModelRecord, 'id' | 'edited'>>

export interface OAuthConfig {
  authorizeUrl: string
  tokenUrl: string
  clientId: string
  clientIdLocked?: boolean
  /** Separated by spaces. */
  scope?: string
  redirectPath?: string
  redirectPort?: number
  usePkce?: boolean
  extraParams?: Record<string, string>
  includeScopeInTokenRequest?: boolean
  tokenRequestMode?: 'form' | 'json'
  tokenRequestHeaders?: Record<string, string>
  refreshRequestMode?: 'form' | 'json'
  refreshRequestHeaders?: Record<string, string>
  refreshScope?: string
  useSystemProxy?: boolean
}

export interface OAuthToken {
  /** Secret. */
  accessToken: string
  /** Secret. */
  refreshToken?: string
  expiresAt?: number
  scope?: string
  tokenType?: string
  accountId?: string
}

export type ChannelType = 'sms' | 'email'

/** A login by a code that the provider sends. */
export interface ChannelConfig {
  vcodeUrl: string
  tokenUrl: string
  userUrl: string
  defaultAppId?: string
  appIdLocked?: boolean
  requiresAppToken?: boolean
  defaultChannelType?: ChannelType
}

export interface ChannelAuth {
  appId: string
  /** Secret. */
  appToken: string
  /** Secret. */
  accessToken?: string
  accessTokenExpiresAt?: number
  channelType: ChannelType
  userInfo?: Record<string, unknown>
}
