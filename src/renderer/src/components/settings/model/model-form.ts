/** What the form of a model holds while it is being filled in, and the record that it gives. */
import type { ProviderType, ResponseSummary } from '../../../base/api/provider.ts'
import type { ModelFields, ModelRecord } from '../../../stores/provider/records.ts'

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

/** What was changed in the form; a field that was emptied is undefined. */
export function readModelDraft({ id, ...draft }: ModelDraft, initial?: ModelRecord): ModelFields {
  const start = startModelDraft(initial)
  const fields = Object.keys(draft) as (keyof typeof draft)[]
  const changed = fields.filter((field) => draft[field] !== start[field])
  return Object.fromEntries(changed.map((field) => [field, readField(field, draft[field])]))
}

function readField(field: string, value: string | boolean): unknown {
  if (typeof value === 'boolean') return value
  if (isNumber(field)) return readNumber(field, value)
  if (field === 'type' && value === 'none') return undefined
  return value.trim() || undefined
}

const isNumber = (field: string): field is NumberField => (NUMBERS as readonly string[]).includes(field)

function readNumber(field: NumberField, text: string): number | undefined {
  const value = field.endsWith('Price') ? Number.parseFloat(text) : Number.parseInt(text, 10)
  // There is no limit or price below nothing, and a request with one would fail.
  return value >= 0 ? value : undefined
}
