import type { SearchRefusal } from '#shared/services/web-search.ts'
import { findFailureKind } from '../../../lib/agent/explain-failure.ts'
import { texts } from '../../../locales/texts.ts'
import { quoteAnswer } from '../provider/connection/report.ts'

/** What is said of a model provider in these cases holds for a search engine as well. */
const SHARED = ['keyRefused', 'noCredit', 'tooManyRequests', 'outOfOrder'] as const

/** Why a search has failed, by what the host says of it. */
export function explainSearch(
  { error, refusal }: { error: string; refusal?: SearchRefusal },
  { value, label: service }: { value: string; label: string },
): string {
  if (!refusal) {
    const isUnheard = /timeout|E[A-Z]{4,}/.test(error)
    return isUnheard ? `${texts.t('websearch.unreachable', { ns: 'settings', service })} (${error})` : error
  }
  const answer = { status: refusal.status, message: refusal.answer }
  const reason = quoteAnswer(answer)
  if (value === 'searxng') return `${texts.t('websearch.ownInstance', { ns: 'settings' })} (${reason})`
  const kind = SHARED.find((kind) => kind === findFailureKind(answer))
  return kind ? `${texts.t(`connection.${kind}`, { ns: 'settings', service })} (${reason})` : reason
}
