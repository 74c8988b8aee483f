/** Makes the user's records from the presets, and brings them up to date with the presets at every start. */
import { produce } from 'immer'
import { nanoid } from 'nanoid'
import type { ProviderState } from './choices.ts'
import { chooseProvider, chooseSpeechProvider, chooseTranslationProvider, findProvider } from './choices.ts'
import type { ProviderPreset } from './presets/preset.ts'
import type { ModelRecord, OAuthConfig, ProviderRecord } from './records.ts'

/**
 * Each call gives a new `id`, so a record is matched to its preset by `builtinId`. Optional fields
 * are left off rather than set to undefined; `useSystemProxy` is compared with undefined so that a
 * false from the preset is kept.
 */
export function createProviderFromPreset(preset: ProviderPreset): ProviderRecord {
  const { useSystemProxy, userAgent, defaultModel, instructionsPrompt } = preset
  const { oauthConfig, channelConfig, requestOverrides, ui } = preset
  return {
    id: nanoid(),
    name: preset.name.trim(),
    type: preset.type,
    apiKey: '',
    baseUrl: preset.defaultBaseUrl.trim(),
    enabled: preset.defaultEnabled ?? false,
    models: [...preset.defaultModels],
    builtinId: preset.builtinId,
    createdAt: Date.now(),
    requiresApiKey: preset.requiresApiKey ?? true,
    authMode: preset.authMode ?? 'apiKey',
    ...(useSystemProxy !== undefined && { useSystemProxy }),
    ...(userAgent && { userAgent }),
    ...(defaultModel && { defaultModel }),
    ...(instructionsPrompt && { instructionsPrompt }),
    ...(oauthConfig && { oauthConfig }),
    ...(channelConfig && { channelConfig }),
    ...(requestOverrides && { requestOverrides }),
    ...(ui && { ui }),
  }
}

/** Answers the same state when every record is up to date, so that a second start writes nothing. */
export function mergeBuiltinPresets(state: ProviderState, presets: readonly ProviderPreset[]): ProviderState {
  // Immer returns the very same object when the draft was not changed, which is why `update`
  // compares before it assigns.
  return produce(state, (draft) => {
    for (const preset of presets) {
      const record = draft.providers.find(({ builtinId }) => builtinId === preset.builtinId)
      if (record) followPreset(record, preset)
      else draft.providers.push(createProviderFromPreset(preset))
    }
    // Comes after the loop, so that records which were only just added can be chosen too.
    fillChoices(draft)
  })
}

/** The preset owns some fields; key, switch, sign-in and whatever else the user has set stay. */
function followPreset(record: ProviderRecord, preset: ProviderPreset): void {
  // Names the fields in which the preset wins even over a value that the record already has.
  const fixed = new Set<string>(preset.fixed)
  update(record, 'name', preset.name)
  update(record, 'requiresApiKey', preset.requiresApiKey ?? true)
  update(record, 'useSystemProxy', preset.useSystemProxy)
  update(record, 'userAgent', preset.userAgent)
  update(record, 'defaultModel', preset.defaultModel)
  if (fixed.has('type')) update(record, 'type', preset.type)
  // The address follows the preset only while it is still one that the preset used to have; one
  // that the user typed stays.
  if (isEarlierDefault(record.baseUrl, preset)) update(record, 'baseUrl', preset.defaultBaseUrl)
  if (preset.instructionsPrompt) update(record, 'instructionsPrompt', preset.instructionsPrompt)
  record.authMode ??= preset.authMode ?? 'apiKey'

  if (preset.oauthConfig) {
    // Settings that the record already has are kept and only their gaps filled, unless the preset
    // fixes them; otherwise the preset's are taken whole.
    const isOwn = record.oauthConfig && !fixed.has('oauthConfig')
    update(
      record,
      'oauthConfig',
      isOwn && record.oauthConfig
        ? fillOAuthConfig(record.oauthConfig, preset.oauthConfig)
        : preset.oauthConfig,
    )
  }
  // Overrides are taken whole or not at all: they are not merged field by field with those of the
  // record.
  if (preset.requestOverrides && (!record.requestOverrides || fixed.has('requestOverrides'))) {
    update(record, 'requestOverrides', preset.requestOverrides)
  }
  if (preset.channelConfig) record.channelConfig ??= preset.channelConfig
  // The record's values come last and win, so the preset adds only the keys that the record lacks.
  if (preset.ui) update(record, 'ui', { ...preset.ui, ...record.ui })
  update(record, 'models', mergeBuiltinModels(record.models, preset.defaultModels))
}

function isEarlierDefault(baseUrl: string, { earlierBaseUrls }: ProviderPreset): boolean {
  if (!earlierBaseUrls) return false
  // Slashes at the end are dropped before the comparison, so the entries of `earlierBaseUrls`
  // match only if written without one.
  const address = baseUrl.trim().replace(/\/+$/, '')
  return address === '' || earlierBaseUrls.includes(address)
}

/** The user's own settings stay; what they left empty comes from the preset. */
function fillOAuthConfig(own: OAuthConfig, preset: OAuthConfig): OAuthConfig {
  const filled = { ...own }
  for (const key of ['authorizeUrl', 'tokenUrl', 'clientId', 'scope', 'redirectPath'] as const) {
    // An empty text counts as missing here.
    if (!own[key] && preset[key]) filled[key] = preset[key]
  }
  for (const key of ['clientIdLocked', 'redirectPort', 'usePkce'] as const) {
    // Only undefined counts as missing here, since false is a real choice: a `usePkce` of false
    // stays even if the preset says true.
    if (own[key] === undefined && preset[key] !== undefined) Object.assign(filled, { [key]: preset[key] })
  }
  for (const [key, value] of Object.entries(preset.extraParams ?? {})) {
    // The copy above is shallow and shares `extraParams` with `own`, hence a new object instead of
    // an assignment into the old one.
    if (!own.extraParams?.[key]?.trim()) filled.extraParams = { ...filled.extraParams, [key]: value }
  }
  return filled
}

/** The preset's models first, as it has them now but for the user's switch; then the user's own. */
export function mergeBuiltinModels(own: ModelRecord[], preset: ModelRecord[]): ModelRecord[] {
  // With a, b in the preset and b (switched off), c in `own`, the result is a, b (still off), c.
  // Fields that only the record of b has stay as well.
  const updated = preset.map((model) => {
    const record = own.find(({ id }) => id === model.id)
    return record ? { ...record, ...model, enabled: record.enabled } : model
  })
  return [...updated, ...own.filter(({ id }) => !preset.some((model) => model.id === id))]
}

const FAST_MODEL = /flash|haiku|air|lite|turbo/

/**
 * Fills only choices that are empty. The active provider comes first, because the translation
 * provider falls back on it and the fast model is looked for among its models.
 */
function fillChoices(state: ProviderState): void {
  if (!state.activeProviderId) {
    const first = state.providers.find(({ enabled }) => enabled)
    if (first) chooseProvider(state, first.id)
  }
  if (!state.activeTranslationProviderId || !state.activeTranslationModelId) {
    const id = state.activeTranslationProviderId ?? state.activeProviderId
    if (id) chooseTranslationProvider(state, id)
  }
  // Speech has no fallback provider: without a chosen one, nothing is filled in.
  if (state.activeSpeechProviderId && !state.activeSpeechModelId) {
    chooseSpeechProvider(state, state.activeSpeechProviderId)
  }
  if (!state.activeFastModelId) {
    const models = findProvider(state, state.activeProviderId)?.models.filter(({ enabled }) => enabled) ?? []
    // Of the enabled models `x-pro` and `x-flash`, the second is taken; if no id matches, the
    // first enabled one. With none enabled, the choice stays empty.
    const fast = models.find(({ id }) => FAST_MODEL.test(id)) ?? models[0]
    if (fast) state.activeFastModelId = fast.id
  }
}

/** Leaves an equal value as it is, and removes a field that the preset does not have. */
function update<Key extends keyof ProviderRecord>(
  record: ProviderRecord,
  key: Key,
  value: ProviderRecord[Key],
): void {
  // Compares by content, since merged objects are new at each start. The order of keys counts, so
  // the merges have to build it the same way each time.
  if (JSON.stringify(record[key]) === JSON.stringify(value)) return
  if (value === undefined) delete record[key]
  else record[key] = value
}
