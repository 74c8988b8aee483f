/*
 * Shows a line of figures under an answer. Until the usage is known, the tokens are estimated from
 * the text; after that the reported numbers and, where it can be calculated, the cost take their
 * place. An answer without text shows no tokens, but may still show its times.
 */
import { useTranslation } from 'react-i18next'
import type { TokenUsage } from '../../../base/api/messages.ts'
import {
  calculateCost,
  formatCost,
  formatTokens,
  type ModelPrices,
  usageToPay,
} from '../../../base/api/usage.ts'
import { useDebouncedTokens } from '../../../hooks/use-debounced-tokens.ts'
import { withNote } from '../../../locales/combine.ts'
import { formatMs } from './durations.ts'

export interface AnswerFactsProps {
  /** What the answer says. */
  text: string
  usage: TokenUsage | undefined
  prices: ModelPrices | undefined
}

/** What an answer has cost: tokens, money and time. */
export function AnswerFacts({ text, usage, prices }: AnswerFactsProps) {
  const { t } = useTranslation('chat')
  const { totalDurationMs, requestTimings } = usage ?? {}
  // The number of requests covers the whole answer, while the times beside it are those of the
  // last request. A time or speed of 0 is left out like a missing one.
  const last = requestTimings?.at(-1)
  return (
    <div className="facts answer-facts">
      {text && !usage && <Estimate text={text} />}
      {text && usage && usage.inputTokens + usage.outputTokens > 0 && <Usage usage={usage} prices={prices} />}
      {totalDurationMs ? (
        <span>{t('assistantMessage.totalDuration', { duration: formatMs(totalDurationMs) })}</span>
      ) : null}
      {last && (
        <span title={t('assistantMessage.timings')}>
          {[
            `${t('assistantMessage.req', { count: requestTimings?.length })} ${formatMs(last.totalMs)}`,
            last.ttftMs && `${t('assistantMessage.ttft')} ${formatMs(last.ttftMs)}`,
            last.tps && `${t('assistantMessage.tps')} ${last.tps.toFixed(1)}`,
          ]
            .filter(Boolean)
            .join(' · ')}
        </span>
      )}
    </div>
  )
}

function Usage({ usage, prices }: { usage: TokenUsage; prices: ModelPrices | undefined }) {
  const { t } = useTranslation('common')
  const { inputTokens, outputTokens, cacheReadTokens, reasoningTokens } = usage
  // Cached and reasoning tokens are only listed in the note: the total below adds up input and
  // output alone.
  const parts = [`${formatTokens(inputTokens)}↓ ${formatTokens(outputTokens)}↑`]
  if (cacheReadTokens) parts.push(`${formatTokens(cacheReadTokens)} ${t('unit.cached')}`)
  if (reasoningTokens) parts.push(`${formatTokens(reasoningTokens)} ${t('unit.reasoning')}`)
  // Null leaves the cost out, while a cost of 0 is still shown.
  const cost = calculateCost(usageToPay(usage), prices)
  return (
    <span>
      {withNote(`${formatTokens(inputTokens + outputTokens)} ${t('unit.tokens')}`, parts.join(' · '))}
      {cost !== null && (
        <>
          {' · '}
          <span className="text-success">{formatCost(cost)}</span>
        </>
      )}
    </span>
  )
}

/** Counting the tokens of a longer text would keep the processor busy for minutes. */
const LONGEST_COUNTED = 200_000

function Estimate({ text }: { text: string }) {
  const { t } = useTranslation('common')
  // Only the start of a long text is counted, and the next line scales the result up.
  const counted = useDebouncedTokens(text.slice(0, LONGEST_COUNTED))
  // If the first 200,000 of 500,000 characters have 50,000 tokens, the factor is 2.5 and the
  // estimate 125,000. `Math.max` keeps the factor at 1 for shorter texts, which are counted whole.
  const count = Math.round(counted * Math.max(1, text.length / LONGEST_COUNTED))
  return <span>{count > 0 && `~${formatTokens(count)} ${t('unit.tokens', { count })}`}</span>
}
