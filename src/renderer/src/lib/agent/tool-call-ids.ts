/**
 * Some servers count their calls from 0 in every answer. Cards, approvals and results are found by the call's id,
 * so a call whose id was there before gets one of its own.
 */
import { nanoid } from 'nanoid'
import { blocksOf, type UnifiedMessage } from '../../base/api/messages.ts'
import { isUsableId } from '../../base/usable-id.ts'

const taken = new Set<string>()

export function claimToolCallId(given: string): string {
  const id = !isUsableId(given) || taken.has(given) ? `${given || 'call'}_${nanoid(8)}` : given
  taken.add(id)
  return id
}

/** Adds the ids of calls that were made before this start of the application. */
export function noteToolCallIds(messages: UnifiedMessage[]): void {
  for (const block of messages.flatMap(blocksOf)) if (block.type === 'tool_use') taken.add(block.id)
}
