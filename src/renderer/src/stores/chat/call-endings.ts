/**
 * What the record says of a tool call that has no result of its own, so that whoever goes on knows what was done. Models
 * read it as it stands here; the cards say it in the user's language.
 */
import type { ContentBlock, ToolResultBlock, ToolResultContent } from '../../base/api/messages.ts'

export const callEndings = {
  stopped: 'Stopped by the user while it ran. What it had done by then stays done.',
  notBegun: 'Not run: the work was ended before this call had its turn.',
  notWhole: 'Not run: the user stopped you while you were writing this call, so its input is not whole.',
  brokenOff: 'Not run: the answer that called it broke off.',
  interrupted: 'Interrupted, and nobody knows how far it came: it may have run in part or as a whole.',
} as const

/** With advice behind it. */
export const CUT_OFF = 'This call was not run, because the answer ended before its input was complete.'

export type CallEnding = keyof typeof callEndings

/** What models read of a call that the user has refused. */
export const REFUSED = 'Permission denied by user'

const OUTPUT = '\n\nIts output until then:\n'

/** With what the call has given so far. */
export function endingResult(
  toolUseId: string,
  ending: CallEnding,
  output: ToolResultContent = '',
): ToolResultBlock {
  const printed = typeof output === 'string' && output.trim() ? OUTPUT + output : ''
  return { type: 'tool_result', toolUseId, content: callEndings[ending] + printed, isError: true }
}

/** Undefined for every other result. */
export function readEnding({
  content,
  isError,
}: Pick<ToolResultBlock, 'content' | 'isError'>): { error: string; output: string | undefined } | undefined {
  if (!isError || typeof content !== 'string') return undefined
  const error = Object.values(callEndings).find((sentence) => content.startsWith(sentence))
  return error && { error, output: content.slice(error.length + OUTPUT.length) || undefined }
}

/** The call has done nothing, for want of its turn or its end. */
export const saysNotRun = (block: ContentBlock): block is ToolResultBlock =>
  block.type === 'tool_result' && /^Not run: /.test(readEnding(block)?.error ?? '')
