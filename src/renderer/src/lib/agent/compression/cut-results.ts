import { changeBlocks, cutResult } from '../../../base/api/cut-results.ts'
import type { UnifiedMessage } from '../../../base/api/messages.ts'
import { cutText } from '../../../base/cut-text.ts'

/**
 * In characters. When the latest results alone are more than the model can read, they are cut to one length after the other
 * until there is room, so that the longest are cut first.
 */
export const LENGTHS = [16_000, 6000, 2000]

/** Answers the same list when no result is longer than the limit. */
export function cutAllResults(messages: UnifiedMessage[], limit: number): UnifiedMessage[] {
  const cut = messages.map((message) => changeBlocks(message, (block) => cutResult(block, limit, tellCut)))
  return cut.every((message, index) => message === messages[index]) ? messages : cut
}

/** Says why the result was cut, or a model would take it for the limit of its tool and do the same again. */
const tellCut = (text: string, limit: number) =>
  `${cutText(text, limit)}\n[Together these results were more than you can read at once. Ask for fewer at a time, or for a part: Read with offset and limit, or Grep.]`
