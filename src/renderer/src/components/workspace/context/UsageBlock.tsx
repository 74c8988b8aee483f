/*
 * Adds up the tokens of the conversation's messages and of its teams, and shows the total with its
 * cost. Below come the share of the context window in use, if known, and the form that compresses
 * the context. Both sums are made in store selectors and merged while drawing. Until a token is
 * counted, nothing of the block appears.
 */
import { Zap } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import { calculateCost, formatCost, formatTokens } from '../../../base/api/usage.ts'
import { mergeUsage } from '../../../lib/agent/usage.ts'
import { withNote } from '../../../locales/combine.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { useContextShare } from '../../chat/use-context-share.ts'
import { useAnsweringModel } from '../../models/use-answering-model.ts'
import { ListProgress } from '../ListProgress.tsx'
import { CompressionForm } from './CompressionForm.tsx'
import { Fact } from './Fact.tsx'
import { sumMessageUsage, sumTeamUsage } from './session-facts.ts'

/** What the session and its teams have used, and how full the context is. */
export function UsageBlock({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation('common')
  const ofMessages = useChatStore(useShallow((state) => sumMessageUsage(state.getSessionMessages(sessionId))))
  // A session may have had several teams: the finished ones come from the history, and the present
  // one is added if there is one. getSessionTeam can give null, which must be dropped before the
  // members are read.
  const ofTeams = useTeamStore(
    useShallow(({ teamHistory, getSessionTeam }) =>
      sumTeamUsage([
        ...teamHistory.filter((team) => team.sessionId === sessionId),
        ...[getSessionTeam(sessionId)].filter((team) => team !== null),
      ]),
    ),
  )
  const { model } = useAnsweringModel()
  const share = useContextShare(sessionId)
  const usage = mergeUsage(ofMessages, ofTeams)
  const { inputTokens, outputTokens, cacheReadTokens, reasoningTokens } = usage
  // The check stands after all hooks, because React needs them called in the same order at each
  // drawing. It holds back the context bar and the compression form as well.
  if (inputTokens + outputTokens === 0) return null
  // Only null hides the price; a cost of 0 is still shown.
  const cost = calculateCost(usage, model)
  // Input and output alone make the total: 1200 in and 300 out give 1500 tokens. Cached and
  // reasoning tokens are named beside it without being added, and are left out when zero or
  // unknown.
  return (
    <>
      <Fact icon={<Zap />}>
        {formatTokens(inputTokens + outputTokens)} {t('unit.tokens')}
        <span className="text-ink-faint">
          {' '}
          {withNote('', `${formatTokens(inputTokens)}↓ ${formatTokens(outputTokens)}↑`)}
        </span>
        {cost !== null && (
          <>
            {' · '}
            <span className="text-success">{formatCost(cost)}</span>
          </>
        )}
        {cacheReadTokens ? ` · ${formatTokens(cacheReadTokens)} ${t('unit.cached')}` : null}
        {reasoningTokens ? ` · ${formatTokens(reasoningTokens)} ${t('unit.reasoning')}` : null}
      </Fact>
      {share && (
        <div className="mt-2">
          <ListProgress label={t('contextWindow')} percent={share.percent} tone={share.tone}>
            {formatTokens(share.used)} / {formatTokens(share.limit)} ({Math.round(share.percent)}%)
          </ListProgress>
        </div>
      )}
      <CompressionForm key={sessionId} sessionId={sessionId} />
    </>
  )
}
