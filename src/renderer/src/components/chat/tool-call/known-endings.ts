import { NOT_PERMITTED } from '../../../lib/tools/file-reach.ts'
import { ABORTED, DENIED } from '../../../stores/agent/tool-call-lists.ts'
import { type CallEnding, CUT_OFF, callEndings, REFUSED } from '../../../stores/chat/call-endings.ts'

/** The sentences in which a run notes why a call did not come to its end; they are stored, and read by models too. */
const KNOWN = new Map<string, CallEnding | 'denied' | 'notPermitted'>([
  ...Object.entries(callEndings).map(([ending, sentence]) => [sentence, ending as CallEnding] as const),
  [REFUSED, 'denied'],
  [DENIED, 'denied'],
  [ABORTED, 'stopped'],
  [NOT_PERMITTED, 'notPermitted'],
  // Earlier versions have recorded these.
  ['Aborted by user', 'stopped'],
  ['Not run: the user has written meanwhile. Read the message, then decide anew.', 'notBegun'],
  ['Tool call stream ended before execution', 'brokenOff'],
])

/** A run notes a refusal in one sentence for itself and in another for the model. */
export function isSameFailure(one: unknown, other: string): boolean {
  return one === other || (typeof one === 'string' && KNOWN.has(one) && KNOWN.get(one) === KNOWN.get(other))
}

/** What the user, or the end of the work, has kept from its end is no error. */
export const isEndedEarly = (error: string | undefined) => error !== undefined && KNOWN.has(error)

/** What has kept a call from its end, if the application itself or the user did. */
export const findEnding = (error: string) => (error.startsWith(CUT_OFF) ? 'cutOff' : KNOWN.get(error))
