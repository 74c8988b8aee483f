/** The inputs of calls that write or edit a file. */
import { DiffBlock } from '../diff/DiffBlock.tsx'
import { hasArrived } from '../file-change/edits.ts'
import { WrittenFile } from '../file-change/WrittenFile.tsx'
import type { ToolCallView } from './call-view.ts'
import { MultiEditList } from './MultiEditList.tsx'
import { AllFields } from './StructuredInput.tsx'
import { pathOf, textOf } from './tool-input.ts'

interface FileInputProps {
  call: ToolCallView
}

export function EditInput({ call: { input, status } }: FileInputProps) {
  const path = pathOf(input)
  const [oldText, newText] = [textOf(input.old_string), textOf(input.new_string)]
  // One text is enough, so a pure insertion or deletion also shows as a diff. This pair wins over
  // a list of edits.
  if (oldText || newText) {
    // Nothing is drawn until hasArrived accepts the pair for this status, so a half-received edit
    // does not show as a diff.
    if (!hasArrived({ oldText, newText }, status)) return null
    return <DiffBlock oldStr={oldText} newStr={newText} filePath={path} />
  }
  if (Array.isArray(input.edits)) return <MultiEditList edits={input.edits} filePath={path} />
  return <AllFields input={input} isOwn />
}

export function WriteInput({ call: { input, status } }: FileInputProps) {
  // Missing and empty content both end here, so a call that writes an empty file lists its fields
  // instead.
  if (!input.content) return <AllFields input={input} isOwn />
  const content = textOf(input.content)
  return <WrittenFile path={pathOf(input)} content={content} isStreaming={status === 'streaming'} hasTitle />
}
