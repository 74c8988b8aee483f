import type { ReplacedText } from '../../../base/api/messages.ts'
import type { ToolCallView } from '../tool-call/call-view.ts'
import type { EditInput } from '../tool-call/MultiEditList.tsx'
import { textOf } from '../tool-call/tool-input.ts'

export interface Edit {
  oldText: string
  newText: string
  explanation?: string | undefined
}

/**
 * While a call arrives, an empty text may still be on its way. Once the call is whole, it means that lines are only removed
 * or only added.
 */
export function hasArrived(
  { oldText, newText }: Pick<Edit, 'oldText' | 'newText'>,
  status: ToolCallView['status'],
): boolean {
  return status === 'streaming' ? oldText !== '' && newText !== '' : oldText !== newText
}

/** The replacements of a call, as far as they have arrived. */
export function editsOf({
  name,
  input,
  replaced,
}: Pick<ToolCallView, 'name' | 'input' | 'replaced'>): Edit[] {
  if (name === 'Write' && replaced && typeof input.content === 'string') {
    const oldText = putBack(input.content, replaced)
    if (oldText !== undefined) return [{ oldText, newText: input.content }]
  }
  const edits =
    name === 'Edit' ? [input] : name === 'MultiEdit' && Array.isArray(input.edits) ? input.edits : []
  return edits.map((edit: EditInput | null) => ({
    oldText: textOf(edit?.old_string),
    newText: textOf(edit?.new_string),
    explanation: typeof edit?.explanation === 'string' ? edit.explanation : undefined,
  }))
}

/** The text that was replaced, as far as it was kept. */
function putBack(content: string, { changes, text, start = 0, end = 0 }: ReplacedText): string | undefined {
  const replaced =
    changes ?? (text !== undefined && [{ at: start, length: content.length - start - end, text }])
  if (!replaced) return undefined
  let next = 0
  const pieces = replaced.map(({ at, length, text: lines }) => {
    const piece = content.slice(next, at) + lines
    next = at + length
    return piece
  })
  return pieces.join('') + content.slice(next)
}
