/** The request parameters of a model's thinking, as JSON that the user writes. */
import type { ThinkingConfig } from '../../../base/api/provider.ts'

export interface ThinkingDraft {
  bodyParams: string
  disabledBodyParams: string
  forceTemperature: number | undefined
}

/** Keys of the texts that say what is wrong. */
export type JsonProblem = 'thinkJsonInvalid' | 'thinkJsonObjError'

export type ThinkingProblems = Partial<Record<'bodyParams' | 'disabledBodyParams', JsonProblem>>

export function startThinkingDraft(config: ThinkingConfig | undefined): ThinkingDraft {
  const write = (value: object | undefined) => value && JSON.stringify(value, null, 2)
  return {
    bodyParams: write(config?.bodyParams) ?? '{\n  \n}',
    disabledBodyParams: write(config?.disabledBodyParams) ?? '',
    forceTemperature: config?.forceTemperature,
  }
}

export function readThinkingDraft(
  draft: ThinkingDraft,
  { reasoningEffortLevels, defaultReasoningEffort }: Partial<ThinkingConfig> = {},
): { config: ThinkingConfig } | { problems: ThinkingProblems } {
  const bodyParams = readObject(draft.bodyParams)
  const disabled = draft.disabledBodyParams.trim() ? readObject(draft.disabledBodyParams) : undefined
  if (typeof bodyParams === 'string' || typeof disabled === 'string') {
    const problems: ThinkingProblems = {}
    if (typeof bodyParams === 'string') problems.bodyParams = bodyParams
    if (typeof disabled === 'string') problems.disabledBodyParams = disabled
    return { problems }
  }
  const { forceTemperature } = draft
  return {
    config: {
      bodyParams,
      ...(disabled && { disabledBodyParams: disabled }),
      ...(forceTemperature !== undefined && { forceTemperature }),
      // The form has no fields for the levels of effort. They stay as they were, since the choice of the effort needs them.
      ...(reasoningEffortLevels && { reasoningEffortLevels }),
      ...(defaultReasoningEffort && { defaultReasoningEffort }),
    },
  }
}

function readObject(text: string): Record<string, unknown> | JsonProblem {
  try {
    const value: unknown = JSON.parse(text)
    const isObject = typeof value === 'object' && value !== null && !Array.isArray(value)
    return isObject ? (value as Record<string, unknown>) : 'thinkJsonObjError'
  } catch {
    return 'thinkJsonInvalid'
  }
}
