/** The model catalogues are tables: one line per model, its id and name first, then the columns they name. */
import type { ModelRecord } from '../records.ts'

export const LIMITS = ['contextLength', 'maxOutputTokens', 'supportsVision', 'supportsFunctionCall'] as const
/** Dollars per million tokens. */
export const PRICES = ['inputPrice', 'outputPrice'] as const
export const ALL_COLUMNS = [
  ...LIMITS,
  ...PRICES,
  'cacheCreationPrice',
  'cacheHitPrice',
  'thinkingConfig',
] as const

type Column = Exclude<keyof ModelRecord, 'id' | 'name' | 'enabled'>

/** A null, or a line that ends early, leaves the field out. */
type Row<Columns extends readonly Column[]> = [
  id: string,
  name: string,
  ...values: { [Index in keyof Columns]?: ModelRecord[Columns[Index]] | null },
]

export function models<const Columns extends readonly Column[]>(
  columns: Columns,
  rows: Row<Columns>[],
  common: Partial<ModelRecord> = {},
): ModelRecord[] {
  return rows.map(([id, name, ...values]) => {
    const given = columns.flatMap((column, index) => {
      const value = values[index]
      return value === undefined || value === null ? [] : [[column, value]]
    })
    const model: ModelRecord = {
      id,
      name,
      enabled: true,
      ...iconOf(id),
      ...common,
      ...Object.fromEntries(given),
    }
    if (model.thinkingConfig) model.supportsThinking = true
    return model
  })
}

export function pick(catalogue: ModelRecord[], ...ids: string[]): ModelRecord[] {
  return ids.flatMap((id) => catalogue.filter((model) => model.id === id))
}

/** Icons by model family. The first match counts: some ids name two families, such as "DeepSeek-R1-Distill-Qwen-7B". */
const ICONS: [RegExp, string][] = [
  [/claude/i, 'claude'],
  [/deepseek/i, 'deepseek'],
  [/qwen|qwq/i, 'qwen'],
  [/gemini/i, 'gemini'],
  [/^gpt-|^openai\/|^o\d/, 'openai'],
  [/glm/i, 'chatglm'],
  [/kimi/i, 'kimi'],
  [/moonshot/, 'moonshot'],
  [/minimax/i, 'minimax'],
  [/mimo/, 'mimo'],
  [/grok/, 'grok'],
  [/llama/, 'meta'],
  [/mistral/, 'mistral'],
  [/ernie/i, 'ernie'],
  [/hunyuan/i, 'hunyuan'],
  [/nemotron/, 'nvidia'],
  [/stepfun/, 'stepfun'],
  [/qianfan/, 'baidu'],
]

/** Without an icon there is no such field either: laid over the user's record, it would take theirs away. */
function iconOf(id: string): Pick<ModelRecord, 'icon'> {
  const icon = ICONS.find(([family]) => family.test(id))?.[1]
  return icon ? { icon } : {}
}
