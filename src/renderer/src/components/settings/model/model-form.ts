/** What the form of a model holds while it is being filled in, and the record that it gives. */
import type { ProviderType, ResponseSummary } from '../../../base/api/provider.ts'
import type { ModelRecord } from '../../../stores/provider/records.ts'

const NUMBERS = [
  'contextLength',
  'maxOutputTokens',
  'inputPrice',
  'outputPrice',
  'cacheCreationPrice',
  'cacheHitPrice',
] as const

export type NumberField = (typeof NUMBERS)[number]

/** Numbers are texts, as they are typed. */
export interface ModelDraft extends Record<NumberField, string> {
  id: string
  name: string
  type: ProviderType | 'none'
  category: NonNullable<ModelRecord['category']>
  /** Empty: chosen by the model's id. */
  icon: string
  responseSummary: ResponseSummary | 'none'
  enablePromptCache: boolean
  enableSystemPromptCache: boolean
  supportsVision: boolean
  supportsFunctionCall: boolean
}

export function startModelDraft(model?: ModelRecord): ModelDraft {
  const numbers = NUMBERS.map((field) => [field, String(model?.[field] ?? '')])
  return {
    id: model?.id ?? '',
    name: model?.name ?? '',
    type: model?.type ?? 'none',
    category: model?.category ?? 'chat',
    ...(Object.fromEntries(numbers) as Record<NumberField, string>),
    icon: model?.icon ?? '',
    responseSummary: model?.responseSummary ?? 'none',
    enablePromptCache: model?.enablePromptCache ?? true,
    enableSystemPromptCache: model?.enableSystemPromptCache ?? true,
    supportsVision: model?.supportsVision ?? false,
    supportsFunctionCall: model?.supportsFunctionCall ?? true,
  }
}

/** A field that says no more than its default is left out. What the form does not show stays as it was. */
export function buildModelRecord(draft: ModelDraft, initial?: ModelRecord): ModelRecord {
  const id = draft.id.trim()
  const numbers = NUMBERS.map((field) => [field, readNumber(field, draft[field])])
  return {
    id,
    name: draft.name.trim() || id,
    enabled: initial?.enabled ?? true,
    ...(draft.type !== 'none' && { type: draft.type }),
    category: draft.category,
    ...Object.fromEntries(numbers.filter(([, value]) => value !== undefined)),
    ...(draft.icon && { icon: draft.icon }),
    ...(draft.responseSummary !== 'none' && { responseSummary: draft.responseSummary }),
    enablePromptCache: draft.enablePromptCache,
    enableSystemPromptCache: draft.enableSystemPromptCache,
    ...(draft.supportsVision && { supportsVision: true }),
    ...(!draft.supportsFunctionCall && { supportsFunctionCall: false }),
    ...(initial?.supportsThinking !== undefined && { supportsThinking: initial.supportsThinking }),
    ...(initial?.thinkingConfig && { thinkingConfig: initial.thinkingConfig }),
  }
}

function readNumber(field: NumberField, text: string): number | undefined {
  const value = field.endsWith('Price') ? Number.parseFloat(text) : Number.parseInt(text, 10)
  // There is no limit or price below nothing, and a request with one would fail.
  return value >= 0 ? value : undefined
}
