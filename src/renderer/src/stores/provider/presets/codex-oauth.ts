import { codexModels, withoutHyphen } from './openai.ts'
import type { ProviderPreset } from './preset.ts'

const CLIENT_VERSION = '0.76.0'

/**
 * The models that a ChatGPT subscription includes. Their service admits only the clients it knows: the
 * client id, the user agent and the extra headers below are those of its own command line program.
 */
export const codexOAuthPreset: ProviderPreset = {
  builtinId: 'codex-oauth',
  name: 'Codex (OAuth)',
  type: 'openai-responses',
  defaultBaseUrl: 'https://chatgpt.com/backend-api/codex',
  earlierBaseUrls: ['https://api.openai.com', 'https://api.openai.com/v1'],
  homepage: 'https://openai.com/codex',
  cataloguePath: `/models?client_version=${CLIENT_VERSION}`,
  defaultModel: 'gpt-5.1-codex',
  defaultModels: codexModels.map(withoutHyphen),
  requiresApiKey: false,
  authMode: 'oauth',
  useSystemProxy: true,
  ui: { hideOAuthSettings: true },
  userAgent: `codex_cli_rs/${CLIENT_VERSION} (Windows 10.0.26200; x86_64) vscode/1.105.1`,
  instructionsPrompt: 'codex-instructions',
  fixed: ['oauthConfig', 'requestOverrides'],
  requestOverrides: {
    headers: {
      'openai-beta': 'responses=experimental',
      originator: 'codex_cli_rs',
      session_id: '{{sessionId}}',
      conversation_id: '{{sessionId}}',
    },
    body: { store: false },
    omitBodyKeys: ['temperature', 'max_output_tokens', 'service_tier'],
  },
  oauthConfig: {
    authorizeUrl: 'https://auth.openai.com/oauth/authorize',
    tokenUrl: 'https://auth.openai.com/oauth/token',
    clientId: 'app_EMoamEEZ73f0CkXaXp7hrann',
    clientIdLocked: true,
    scope: 'openid profile email offline_access',
    redirectPort: 1455,
    redirectPath: '/auth/callback',
    usePkce: true,
    useSystemProxy: true,
    extraParams: { id_token_add_organizations: 'true', codex_cli_simplified_flow: 'true' },
    includeScopeInTokenRequest: false,
    tokenRequestHeaders: { 'User-Agent': 'OpenAI-CLI/1.0', Accept: 'application/json' },
    refreshRequestMode: 'json',
    refreshRequestHeaders: { 'User-Agent': 'OpenAI-CLI/1.0' },
    refreshScope: 'openid profile email',
  },
}
