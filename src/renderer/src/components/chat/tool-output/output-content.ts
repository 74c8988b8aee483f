/** What a tool gave back, for the cards that show it. */
import { type ToolResultContent, textsOf } from '../../../base/api/messages.ts'
import { parseJson } from './parse-output.ts'

/** Undefined when there is no text, as in a list of pictures. */
export function outputAsString(output: ToolResultContent | undefined): string | undefined {
  if (typeof output !== 'object') return output
  return textsOf(output).join('\n') || undefined
}

/**
 * The text of an MCP server's result, without its envelope. A result that holds more than texts and pictures shows as a
 * whole.
 */
export function readMcpText(output: string): string | undefined {
  const { content, structuredContent } = Object(parseJson(output))
  const isPlain = ({ type }: { type?: string }) => type === 'text' || type === 'image'
  if (!Array.isArray(content) || !content.map(Object).every(isPlain)) return output
  return textsOf(content).join('\n') || (structuredContent === undefined ? undefined : output)
}

export function hasImageBlocks(output: ToolResultContent | undefined): boolean {
  return typeof output === 'object' && output.some((block) => block.type === 'image')
}
