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
export function editsOf(name: string, input: ToolCallView['input']): Edit[] {
  const edits =
    name === 'Edit' ? [input] : name === 'MultiEdit' && Array.isArray(input.edits) ? input.edits : []
  return edits.map((edit: EditInput | null) => ({
    oldText: textOf(edit?.old_string),
    newText: textOf(edit?.new_string),
    explanation: typeof edit?.explanation === 'string' ? edit.explanation : undefined,
  }))
}
