/**
 * A question that a model asks its user. The input may have any form, and while it arrives the last question may be
 * anything.
 */
export interface AskedQuestion {
  question: string
  options?: QuestionOption[]
  multiSelect?: boolean
}

interface QuestionOption {
  label: string
  description?: string
}

/** The questions of an input in a form that can be shown. What is no question is left out. */
export function readQuestions(input: unknown): AskedQuestion[] {
  const items: unknown[] = Array.isArray(input) ? input : []
  return items.filter(isQuestion).map((item) => ({
    ...item,
    options: Array.isArray(item.options) ? item.options.map(readOption).filter(({ label }) => label) : [],
  }))
}

export const isQuestion = (item: unknown): item is AskedQuestion => typeof Object(item).question === 'string'

/** Some models give an option as its label alone. */
function readOption(option: unknown): QuestionOption {
  const { label, description } = typeof option === 'object' ? Object(option) : { label: option }
  return { label: toText(label), description: toText(description) }
}

const toText = (value: unknown = '') =>
  typeof value === 'string' || value === null ? (value ?? '') : JSON.stringify(value)
