/**
 * A conversation that grew too long while an agent works on it is shortened for the model and in the store alike, so
 * that the next turn starts from there. The answer that is being written stays, with the rounds that were kept.
 */

import { blocksOf, type ContentBlock, type UnifiedMessage } from '../../../base/api/messages.ts'
import type { ProviderConfig } from '../../../base/api/provider.ts'
import { stripSystemReminders } from '../../../stores/chat/clean-up.ts'
import { isCompressionNote, isToolResults } from '../../../stores/chat/transcript.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { usePlanStore } from '../../../stores/plan-store.ts'
import { extractPlanSummaryItems } from '../plans/plan-summary.ts'
import type { Run } from '../runs.ts'
import { compressMessages } from './context-compression.ts'

export async function compressDuringRun(
  conversation: UnifiedMessage[],
  { sessionId, signal }: Run,
  answerId: string,
  provider: ProviderConfig,
): Promise<UnifiedMessage[]> {
  const pinned = describeActivePlan(sessionId)
  const { messages, result } = await compressMessages(conversation, provider, { signal, pinned })
  if (result.compressed) {
    const { getSessionMessages, replaceSessionMessages } = useChatStore.getState()
    replaceSessionMessages(sessionId, mergeCompressed(getSessionMessages(sessionId), answerId, messages))
  }
  return messages
}

/**
 * What the last answer has found. A conversation that only talks makes one request in each run, and would else grow
 * until every message is refused. 0 when it was summed up since.
 */
export function findContextTokens(messages: UnifiedMessage[]): number {
  const answer = messages.findLast(({ usage }) => usage?.contextTokens)
  const isShorterNow = messages.some(
    (message) => isCompressionNote(message) && message.createdAt >= (answer?.createdAt ?? 0),
  )
  return isShorterNow ? 0 : (answer?.usage?.contextTokens ?? 0)
}

function describeActivePlan(sessionId: string): string | undefined {
  const plan = usePlanStore.getState().getPlanBySession(sessionId)
  if (!plan) return undefined
  const items = extractPlanSummaryItems(plan).map((item) => `- ${item}`)
  return [`Active plan: ${plan.title}`, ...(items.length ? ['Summary:', ...items] : [])].join('\n')
}

/**
 * The loop has a message of its own for each round, the store one answer for all of them. So what was kept of the
 * rounds is cut out of the stored answer, behind everything that was said before.
 */
function mergeCompressed(
  stored: UnifiedMessage[],
  answerId: string,
  compressed: UnifiedMessage[],
): UnifiedMessage[] {
  const answerAt = stored.findIndex(({ id }) => id === answerId)
  const answer = stored[answerAt]
  if (!answer) return stored
  const blocks = blocksOf(answer)
  const callIds = new Set(blocks.flatMap((block) => (block.type === 'tool_use' ? block.id : [])))
  const isOfRun = (block: ContentBlock) => block.type === 'tool_use' && callIds.has(block.id)
  const firstRound = compressed.findIndex((message) => blocksOf(message).some(isOfRun))
  const rounds = firstRound < 0 ? [] : compressed.slice(firstRound)
  const before = firstRound < 0 ? compressed : compressed.slice(0, firstRound)

  const kept = new Set(
    rounds.flatMap(blocksOf).flatMap((block) => (block.type === 'tool_use' ? block.id : [])),
  )
  const lastDropped = blocks.findLastIndex((block) => block.type === 'tool_use' && !kept.has(block.id))
  const content = blocks.slice(lastDropped + 1)
  const isKept = (message: UnifiedMessage) =>
    !isToolResults(message) ||
    blocksOf(message).some((block) => block.type === 'tool_result' && kept.has(block.toolUseId))
  return [
    ...before.map(stripSystemReminders),
    { ...answer, content: content.length ? content : '' },
    ...stored.slice(answerAt + 1).filter(isKept),
  ]
}
