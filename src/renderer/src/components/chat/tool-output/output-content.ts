/** What a tool gave back, for the cards that show it. */
import { type ToolResultContent, textsOf } from '../../../base/api/messages.ts'

/** Undefined when there is no text, as in a list of pictures. */
export function outputAsString(output: ToolResultContent | undefined): string | undefined {
  if (typeof output !== 'object') return output
  return textsOf(output).join('\n') || undefined
}

export function hasImageBlocks(output: ToolResultContent | undefined): boolean {
  return typeof output === 'object' && output.some((block) => block.type === 'image')
}

/** Their cards open by themselves once there is an output. */
export const EXPAND_TOOLS = new Set(['Edit', 'MultiEdit', 'Write', 'Delete', 'Bash', 'TaskCreate'])
