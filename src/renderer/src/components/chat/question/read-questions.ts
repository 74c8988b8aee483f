import type { AskedQuestion } from '../../../lib/tools/ask-user-tool.ts'
import { textOf } from '../tool-call/tool-input.ts'

/** The questions of a call as they can be drawn: while its input arrives, the last of them may be anything. */
export function readQuestions(input: unknown): AskedQuestion[] {
  return Array.isArray(input)
    ? input.filter((item) => typeof item?.question === 'string').map(readOptions)
    : []
}

function readOptions(item: AskedQuestion): AskedQuestion {
  const { options } = item
  return Array.isArray(options)
    ? { ...item, options: options.map(readOption).filter(({ label }) => label) }
    : { ...item, options: [] }
}

/** Some models give the label alone. */
function readOption(option: unknown): { label: string; description: string } {
  const { label, description } = (typeof option === 'object' ? (option ?? {}) : { label: option }) as Record<
    string,
    unknown
  >
  return { label: textOf(label), description: textOf(description) }
}
