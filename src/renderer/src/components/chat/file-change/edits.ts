import type { ToolCallView } from '../tool-call/call-view.ts'
import type { EditInput } from '../tool-call/MultiEditList.tsx'
import { textOf } from '../tool-call/tool-input.ts'

export interface Edit {
  oldText: string
  newText: string
  explanation?: string | undefined
}

/** An empty text may still be on its way; once the call is whole, it tells that something goes or is new. */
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
  if (name === 'Write' && replaced?.text !== undefined && typeof input.content === 'string') {
    const { content } = input
    const before = content.slice(0, replaced.start) + replaced.text
    return [{ oldText: before + content.slice(content.length - replaced.end), newText: content }]
  }
  const edits =
    name === 'Edit' ? [input] : name === 'MultiEdit' && Array.isArray(input.edits) ? input.edits : []
  return edits.map((edit: EditInput | null) => ({
    oldText: textOf(edit?.old_string),
    newText: textOf(edit?.new_string),
    explanation: typeof edit?.explanation === 'string' ? edit.explanation : undefined,
  }))
}
