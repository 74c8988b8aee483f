/** The endings of tool calls that the user, his rules or the end of the work have kept from finishing. */
import type { CallFailure, ToolResultBlock, ToolResultContent } from '../../base/api/messages.ts'

/** The texts are for models; the cards say the same in the user's language. */
const callEndings = {
  denied: 'Permission denied by user. Do not try the same in other words or in another way.',
  unattended:
    'Not run: you have read what strangers have written, so the user would have to allow this, and nobody is there to be asked. Go on without it, and say in your result what you have left undone.',
  notPermitted: "This bot's permissions do not allow it.",
  stopped: 'Stopped by the user while it ran. What it had done by then stays done.',
  notBegun: 'Not run: the work was ended before this call had its turn.',
  notWhole: 'Not run: the user stopped you while you were writing this call, so its input is not whole.',
  brokenOff: 'Not run: the answer that called it broke off.',
  interrupted: 'Interrupted, and nobody knows how far it came: it may have run in part or as a whole.',
} as const

/** The length to which the error in a `failure` is cut. Models read the whole of it in the result. */
export const LONGEST_ERROR = 2000

export type CallEnding = keyof typeof callEndings

export const ending = (reason: CallEnding): CallFailure => ({ reason, error: callEndings[reason] })

export const isEnding = ({ reason }: CallFailure): boolean => Object.hasOwn(callEndings, reason)

/** Stands between the text of an ending and what the call had put out by then. */
const OUTPUT = '\n\nIts output until then:\n'

/** The result for a call that has none of its own, so that the model that goes on knows what was done. */
export function endingResult(
  toolUseId: string,
  reason: CallEnding,
  output: ToolResultContent = '',
): ToolResultBlock {
  const failure = ending(reason)
  const printed = typeof output === 'string' && output.trim() ? OUTPUT + output : ''
  return { type: 'tool_result', toolUseId, content: failure.error + printed, isError: true, failure }
}

export const outputUntilEnding = (content: ToolResultContent): string | undefined =>
  typeof content === 'string' ? content.split(OUTPUT).slice(1).join(OUTPUT) || undefined : undefined

/** Whether the call has done nothing, because its turn or the rest of its input never came. */
export const wasNotRun = ({ failure }: Pick<ToolResultBlock, 'failure'>): boolean =>
  ['notBegun', 'notWhole', 'brokenOff'].includes(failure?.reason ?? '')
