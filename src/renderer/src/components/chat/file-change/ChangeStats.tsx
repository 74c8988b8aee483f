import { useMemo } from 'react'
import { ChangedLines } from '../diff/ChangedLines.tsx'
import { computeDiff, countChanges } from '../diff/line-diff.ts'
import type { ToolCallView } from '../tool-call/call-view.ts'
import { countLines, textOf } from '../tool-call/tool-input.ts'
import { editsOf } from './edits.ts'

/** "+3 -1": how many lines the call adds and removes, as its diff shows them. */
export function ChangeStats({ name, input, replaced }: Change) {
  const change = useMemo(() => countChange({ name, input, replaced }), [name, input, replaced])
  return <ChangedLines {...change} />
}

type Change = Pick<ToolCallView, 'name' | 'input' | 'replaced'>

function countChange(change: Change): { added: number; removed: number } {
  const { name, input, replaced } = change
  const edits = editsOf(change)
  // `content` may be missing: the stores keep no long text of a sub-agent's call, and while a call arrives, its path comes
  // first.
  if (name === 'Write' && !edits.length && input.content !== undefined) {
    const text = textOf(input.content)
    // Counted like the numbers beside the lines: a line break at the end begins no further line.
    return { added: countLines(text) - Number(text.endsWith('\n')), removed: 0 }
  }
  const sum = { added: 0, removed: replaced?.missingLines ?? 0 }
  for (const { oldText, newText } of edits) {
    const { added, removed } = countChanges(computeDiff(oldText, newText))
    sum.added += added
    sum.removed += removed
  }
  return sum
}
