/*
 * Turns a result into text, then picks what draws it. Pictures go first: they get their own block,
 * below the text if there is any, and the tool's own view is not asked.
 */
import type { ToolCallView } from '../tool-call/call-view.ts'
import { viewOf } from '../tool-call/tool-views.tsx'
import { ImageOutputBlock } from './ImageOutputBlock.tsx'
import { OutputBlock } from './OutputBlock.tsx'
import { hasImageBlocks, outputAsString, readMcpText } from './output-content.ts'
import './tool-output.css'

/** The result of a call, in the form that its tool has for it. */
export function ToolOutput({ call: { name, input, output } }: { call: ToolCallView }) {
  const whole = outputAsString(output)
  // May become undefined even when `whole` is not, for a result with pictures only.
  const text = whole && name.startsWith('mcp__') ? readMcpText(whole) : whole
  if (output !== undefined && hasImageBlocks(output)) {
    return (
      <>
        {text && <OutputBlock output={text} />}
        <ImageOutputBlock output={output} />
      </>
    )
  }
  if (!text) return null
  // Tools without a view of their own, or whose view has no `Output`, get the plain block.
  const Output = viewOf(name)?.Output ?? OutputBlock
  return <Output output={text} input={input} />
}
