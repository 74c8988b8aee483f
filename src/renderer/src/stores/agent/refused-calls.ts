/** What the user has refused is asked again, whatever was allowed since: a yes to one command is none to that one. */
import { DENIED } from './tool-call-lists.ts'
import type { ToolCallState } from './tool-calls.ts'

/** They say how a call is made, and not what it does. */
const BY_THE_WAY = new Set(['description', 'timeout', 'run_in_background', 'force_foreground', 'cwd'])

export function wasRefused({ name, input }: ToolCallState, earlier: ToolCallState[]): boolean {
  return earlier.some(
    (call) =>
      call.error === DENIED &&
      call.name === name &&
      Object.entries(call.input).some(
        ([field, refused]) => !BY_THE_WAY.has(field) && holds(input[field], refused),
      ),
  )
}

/** "make test 2>&1 | tail" is "make test" as well. */
function holds(value: unknown, refused: unknown): boolean {
  const [text, part] = [value, refused].map((each) =>
    typeof each === 'string' ? each.replace(/\s+/g, ' ').trim() : JSON.stringify(each),
  )
  return Boolean(text && part && text.includes(part))
}
