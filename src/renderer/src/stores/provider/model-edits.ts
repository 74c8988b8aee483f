/** A list of models has two authors: the user, whose word holds, and a preset or the service, which fill in the rest. */
import { findPreset } from './presets.ts'
import type { ModelFields, ModelRecord, ProviderRecord } from './records.ts'

/** Changes a model, which must be a draft, and notes which fields the user has set or emptied. */
export function editModel(model: ModelRecord, patch: ModelFields): void {
  const fields = Object.keys(patch) as (keyof ModelFields)[]
  const edited = fields.filter((field) => JSON.stringify(patch[field]) !== JSON.stringify(model[field]))
  if (!edited.length) return
  for (const field of edited) {
    // A model without a name goes by its id.
    if (patch[field] !== undefined) Object.assign(model, { [field]: patch[field] })
    else if (field === 'name') model.name = model.id
    else delete model[field]
  }
  model.edited = [...new Set([...(model.edited ?? []), ...edited])]
}

/** For a model that the user adds by hand: what its preset knows of it need not be typed. */
export function newModel(provider: ProviderRecord, id: string, fields: ModelFields): ModelRecord {
  const known = findPreset(provider.builtinId)?.defaultModels.find((model) => model.id === id)
  const model: ModelRecord = { id, name: id, enabled: true, edited: ['id'] }
  editModel(model, fields)
  return fillModel(model, known)
}

/** `source` is what a preset or the service says of the model. */
export function fillModel(own: ModelRecord, source: Partial<ModelRecord> = {}): ModelRecord {
  const isOwn = (field: string) => field === 'enabled' || own.edited?.includes(field)
  return { ...own, ...Object.fromEntries(Object.entries(source).filter(([field]) => !isOwn(field))) }
}

/**
 * To be called after each change of the list of models: notes those of the preset that were removed from it. `provider` must
 * be a draft.
 */
export function noteRemovedModels(provider: ProviderRecord): void {
  const removed = (findPreset(provider.builtinId)?.defaultModels ?? [])
    .map(({ id }) => id)
    .filter((id) => !provider.models.some((model) => model.id === id))
  if (removed.length) provider.removedModels = removed
  else delete provider.removedModels
}
