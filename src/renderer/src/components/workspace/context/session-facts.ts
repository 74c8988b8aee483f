/** Figures of a conversation. A flat record, so that the view is drawn anew only when one of them changes. */
import type { TFunction } from 'i18next'
import { blocksOf, type TokenUsage, type UnifiedMessage } from '../../../base/api/messages.ts'
import { mergeUsage } from '../../../lib/agent/usage.ts'
import { isQuestion, isToolResults } from '../../../stores/chat/transcript.ts'
import type { Team } from '../../../stores/team/teams.ts'

export function countMessages(messages: UnifiedMessage[]) {
  const calls = messages.flatMap(blocksOf).filter((block) => block.type === 'tool_use')
  const first = messages[0]?.createdAt ?? 0
  const last = messages.at(-1)?.createdAt ?? 0
  return {
    spoken: messages.filter((message) => message.role !== 'system' && !isToolResults(message)).length,
    turns: messages.filter(isQuestion).length,
    toolCalls: calls.length,
    subAgentRuns: calls.filter(({ name }) => name === 'Task').length,
    /** From the first message to the last. */
    span: messages.length > 1 && first && last > first ? last - first : 0,
  }
}

const NOTHING: TokenUsage = { inputTokens: 0, outputTokens: 0 }

/** The sum has no `contextTokens`, since each answer has used a context of its own. */
const sum = (usages: (TokenUsage | undefined)[]): TokenUsage =>
  usages.reduce<TokenUsage>((total, usage) => (usage ? mergeUsage(total, usage) : total), NOTHING)

export const sumMessageUsage = (messages: UnifiedMessage[]) => sum(messages.map(({ usage }) => usage))

export const sumTeamUsage = (teams: Team[]) =>
  sum(teams.flatMap(({ members }) => members.map(({ usage }) => usage)))

const MINUTE = 60_000

/** "just now", "12m ago", "3h ago", "2d ago" */
export function describeAge(since: number, now: number, t: TFunction): string {
  const minutes = Math.floor((now - since) / MINUTE)
  if (minutes < 1) return t('time.justNow')
  if (minutes < 60) return t('time.mAgo', { count: minutes })
  const hours = Math.floor(minutes / 60)
  return hours < 24 ? t('time.hAgo', { count: hours }) : t('time.dAgo', { count: Math.floor(hours / 24) })
}

/** "42s session", "12m session", "1h2m session" */
export function describeSpan(ms: number, t: TFunction): string {
  const minutes = Math.floor(ms / MINUTE)
  if (minutes < 1) return t('time.sSession', { count: Math.floor(ms / 1000) })
  if (minutes < 60) return t('time.mSession', { count: minutes })
  return t('time.hmSession', { h: Math.floor(minutes / 60), m: minutes % 60 })
}
