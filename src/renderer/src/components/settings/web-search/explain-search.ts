import { findFailureKind } from '../../../lib/agent/explain-failure.ts'
import { texts } from '../../../locales/texts.ts'
import { quoteAnswer } from '../provider/connection/report.ts'

/** What is said of a model provider in these cases holds for a search engine as well. */
const SHARED = ['keyRefused', 'noCredit', 'tooManyRequests', 'outOfOrder'] as const

/** Why a search has failed, by what the host says of it. */
export function explainSearch(failure: string, service: string): string {
  const refusal = failure.match(/ API error: (\d+) - (.*)/s)
  if (!refusal) {
    const isUnheard = /timeout|E[A-Z]{4,}/.test(failure)
    return isUnheard
      ? `${texts.t('websearch.unreachable', { ns: 'settings', service })} (${failure})`
      : failure
  }
  const answer = { status: Number(refusal[1]), message: refusal[2] ?? '' }
  const reason = quoteAnswer(answer)
  const kind = SHARED.find((kind) => kind === findFailureKind(answer))
  return kind ? `${texts.t(`connection.${kind}`, { ns: 'settings', service })} (${reason})` : reason
}
