/** A list of models has two authors: the user, whose word holds, and a preset or the service, which fill in the rest. */
import { findPreset } from './presets.ts'
import type { ModelFields, ModelRecord, ProviderRecord } from './records.ts'

/** Notes which fields the user has set or emptied. For a draft. */
export function editModel(model: ModelRecord, patch: ModelFields): void {
  const fields = Object.keys(patch) as (keyof ModelFields)[]
  const edited = fields.filter((field) => JSON.stringify(patch[field]) !== JSON.stringify(model[field]))
  if (!edited.length) return
  for (const field of edited) {
    // Without a name it goes by its id.
    if (patch[field] !== undefined) Object.assign(model, { [field]: patch[field] })
    else if (field === 'name') model.name = model.id
    else delete model[field]
  }
  model.edited = [...new Set([...(model.edited ?? []), ...edited])]
}

/** By hand. What the preset knows of it, nobody has to type. */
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

/** After each change of the list: what the preset has and the list has not was taken out of it. For a draft. */
export function noteRemovedModels(provider: ProviderRecord): void {
  const removed = (findPreset(provider.builtinId)?.defaultModels ?? [])
    .map(({ id }) => id)
    .filter((id) => !provider.models.some((model) => model.id === id))
  if (removed.length) provider.removedModels = removed
  else delete provider.removedModels
}
