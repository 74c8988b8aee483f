/*
 * Makes a stored state fit to load: list entries without a text `id` are dropped, and the
 * providers that remain get defaults for missing fields. Providers and the models inside them go
 * through the same `recordsOf`, so one broken model costs neither its provider nor its neighbours.
 */
import type { ProviderState } from './choices.ts'
import type { ModelRecord, ProviderRecord } from './records.ts'

/** What is no provider, model or choice is left out, so that it cannot keep the rest from loading. */
export function checkStoredState(stored: Partial<ProviderState>): object {
  // A field whose name starts with `active` must hold text, so a null there is dropped; fields of
  // other names pass unchecked.
  const isFit = ([name, value]: [string, unknown]) => !name.startsWith('active') || typeof value === 'string'
  return {
    ...Object.fromEntries(Object.entries(stored).filter(isFit)),
    providers: recordsOf<ProviderRecord>(stored.providers).map(completeProvider),
  }
}

type Stored<Value> = Partial<Value> & { id: string }

function recordsOf<Value>(list: unknown): Stored<Value>[] {
  // Anything but an array counts as an empty list, and `?.` lets a null entry fail the test
  // instead of throwing.
  return Array.isArray(list) ? list.filter((item) => typeof item?.id === 'string') : []
}

function completeProvider(record: Stored<ProviderRecord>): object {
  return {
    ...record,
    name: textOr('', record.name),
    type: textOr('openai-chat', record.type),
    baseUrl: textOr('', record.baseUrl),
    enabled: record.enabled ?? false,
    models: recordsOf<ModelRecord>(record.models).map((model) => ({
      ...model,
      ...(model.edited && { edited: textsOf(model.edited) }),
    })),
    ...(record.removedModels && { removedModels: textsOf(record.removedModels) }),
    createdAt: record.createdAt ?? 0,
  }
}

const textsOf = (value: unknown) =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'string') : []

function textOr(fallback: string, value: unknown): string {
  return typeof value === 'string' ? value : fallback
}
