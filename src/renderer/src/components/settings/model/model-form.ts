/** What the form of a model holds while it is being filled in, and what was changed in it. */
import type { ProviderType, ResponseSummary } from '../../../base/api/provider.ts'
import type { ModelFields, ModelRecord } from '../../../stores/provider/records.ts'

export type NumberField =
  'contextLength' | 'maxOutputTokens' | 'inputPrice' | 'outputPrice' | 'cacheCreationPrice' | 'cacheHitPrice'

export interface ModelDraft extends Record<NumberField, number | undefined> {
  id: string
  name: string
  type: ProviderType | 'none'
  category: NonNullable<ModelRecord['category']>
  /** When empty, the icon follows from the model's id. */
  icon: string
  responseSummary: ResponseSummary
  enablePromptCache: boolean
  enableSystemPromptCache: boolean
  supportsVision: boolean
}

export function startModelDraft(model?: ModelRecord): ModelDraft {
  return {
    id: model?.id ?? '',
    name: model?.name ?? '',
    type: model?.type ?? 'none',
    category: model?.category ?? 'chat',
    contextLength: model?.contextLength,
    maxOutputTokens: model?.maxOutputTokens,
    inputPrice: model?.inputPrice,
    outputPrice: model?.outputPrice,
    cacheCreationPrice: model?.cacheCreationPrice,
    cacheHitPrice: model?.cacheHitPrice,
    icon: model?.icon ?? '',
    responseSummary: model?.responseSummary ?? 'auto',
    enablePromptCache: model?.enablePromptCache ?? true,
    enableSystemPromptCache: model?.enableSystemPromptCache ?? true,
    supportsVision: model?.supportsVision ?? false,
  }
}

/** Gives the fields that were changed; one that was emptied is undefined. */
export function readModelDraft({ id, ...draft }: ModelDraft, initial?: ModelRecord): ModelFields {
  const start = startModelDraft(initial)
  const given: ModelFields = {
    ...draft,
    name: draft.name.trim() || undefined,
    type: draft.type === 'none' ? undefined : draft.type,
    icon: draft.icon || undefined,
  }
  const isChanged = ([field]: [string, unknown]) =>
    draft[field as keyof typeof draft] !== start[field as keyof ModelDraft]
  return Object.fromEntries(Object.entries(given).filter(isChanged))
}
