/** Makes the user's records from the presets, and brings them up to date with the presets at every start. */
import { produce } from 'immer'
import { nanoid } from 'nanoid'
import {
  chooseModel,
  chooseSpeechProvider,
  chooseTranslationProvider,
  findProvider,
  type ProviderState,
} from './choices.ts'
import { fillModel } from './model-edits.ts'
import type { ProviderPreset } from './presets/preset.ts'
import type { ModelRecord, OAuthConfig, ProviderRecord } from './records.ts'
import { resolveProviderFastModelId } from './request-config.ts'

export function createProviderFromPreset(preset: ProviderPreset): ProviderRecord {
  const { builtinId, type, useSystemProxy, userAgent, defaultModel, instructionsPrompt } = preset
  const { oauthConfig, channelConfig, requestOverrides, ui } = preset
  return {
    id: nanoid(),
    name: preset.name.trim(),
    type,
    apiKey: '',
    baseUrl: preset.defaultBaseUrl.trim(),
    enabled: preset.defaultEnabled ?? false,
    models: preset.defaultModels,
    builtinId,
    createdAt: Date.now(),
    requiresApiKey: preset.requiresApiKey ?? true,
    authMode: preset.authMode ?? 'apiKey',
    useSystemProxy,
    userAgent,
    defaultModel,
    instructionsPrompt,
    oauthConfig,
    channelConfig,
    requestOverrides,
    ui,
  }
}

/** Answers the same state when every record is up to date, so that a second start writes nothing. */
export function mergeBuiltinPresets(state: ProviderState, presets: readonly ProviderPreset[]): ProviderState {
  const providers = [...state.providers]
  for (const preset of presets) {
    const index = providers.findIndex(({ builtinId }) => builtinId === preset.builtinId)
    const record = providers[index]
    if (record) providers[index] = followPreset(record, preset)
    else providers.push(createProviderFromPreset(preset))
  }
  const isUpToDate = providers.every((provider, index) => provider === state.providers[index])
  return produce(isUpToDate ? state : { ...state, providers }, fillChoices)
}

/** The preset owns some fields; key, switch, sign-in and whatever else the user has set stay. */
function followPreset(record: ProviderRecord, preset: ProviderPreset): ProviderRecord {
  const { oauthConfig, requestOverrides, fixed = [] } = preset
  const followed: ProviderRecord = {
    ...record,
    name: preset.name,
    type: fixed.includes('type') ? preset.type : record.type,
    baseUrl: isEarlierDefault(record.baseUrl, preset) ? preset.defaultBaseUrl : record.baseUrl,
    models: mergeBuiltinModels(record, preset.defaultModels),
    requiresApiKey: preset.requiresApiKey ?? true,
    authMode: record.authMode ?? preset.authMode ?? 'apiKey',
    useSystemProxy: preset.useSystemProxy,
    userAgent: preset.userAgent,
    defaultModel: preset.defaultModel,
    instructionsPrompt: preset.instructionsPrompt || record.instructionsPrompt,
    channelConfig: record.channelConfig ?? preset.channelConfig,
    ui: preset.ui ? { ...preset.ui, ...record.ui } : record.ui,
  }
  if (oauthConfig) {
    const own = fixed.includes('oauthConfig') ? undefined : record.oauthConfig
    followed.oauthConfig = own ? fillOAuthConfig(own, oauthConfig) : oauthConfig
  }
  if (requestOverrides && (!record.requestOverrides || fixed.includes('requestOverrides'))) {
    followed.requestOverrides = requestOverrides
  }
  // The two records can be compared as JSON: their keys have the same order, and those without a value are left out.
  return JSON.stringify(followed) === JSON.stringify(record) ? record : followed
}

function isEarlierDefault(baseUrl: string, { earlierBaseUrls }: ProviderPreset): boolean {
  if (!earlierBaseUrls) return false
  const address = baseUrl.trim().replace(/\/+$/, '')
  return address === '' || earlierBaseUrls.includes(address)
}

/** The user's own settings stay; what they left empty comes from the preset. */
function fillOAuthConfig(own: OAuthConfig, preset: OAuthConfig): OAuthConfig {
  const filled = { ...own }
  for (const key of ['authorizeUrl', 'tokenUrl', 'clientId', 'scope', 'redirectPath'] as const) {
    if (!own[key] && preset[key]) filled[key] = preset[key]
  }
  for (const key of ['clientIdLocked', 'redirectPort', 'usePkce'] as const) {
    if (own[key] === undefined && preset[key] !== undefined) Object.assign(filled, { [key]: preset[key] })
  }
  for (const [key, value] of Object.entries(preset.extraParams ?? {})) {
    if (!own.extraParams?.[key]?.trim()) filled.extraParams = { ...filled.extraParams, [key]: value }
  }
  return filled
}

/** The preset's models first, as it has them now but for what the user has changed; then the user's own. */
function mergeBuiltinModels({ models, removedModels = [] }: ProviderRecord, preset: ModelRecord[]) {
  const updated = preset
    .filter(({ id }) => !removedModels.includes(id))
    .map((model) => {
      const record = models.find(({ id }) => id === model.id)
      return record ? fillModel(record, model) : model
    })
  return [...updated, ...models.filter(({ id }) => !updated.some((model) => model.id === id))]
}

function fillChoices(state: ProviderState): void {
  if (!state.activeProviderId) {
    const first = state.providers.find(({ enabled }) => enabled)
    if (first) chooseModel(state, first.id)
  }
  if (!state.activeTranslationProviderId || !state.activeTranslationModelId) {
    const id = state.activeTranslationProviderId ?? state.activeProviderId
    if (id) chooseTranslationProvider(state, id)
  }
  if (state.activeSpeechProviderId && !state.activeSpeechModelId) {
    chooseSpeechProvider(state, state.activeSpeechProviderId)
  }
  if (!state.activeFastModelId) {
    const provider = findProvider(state, state.activeProviderId)
    if (provider) state.activeFastModelId = resolveProviderFastModelId(provider)
  }
}
