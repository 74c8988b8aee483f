import type { FailedSearch } from '#shared/services/web-search.ts'
import { findFailureKind } from '../../../base/api/failure-kind.ts'
import { withNote } from '../../../locales/combine.ts'
import { texts } from '../../../locales/texts.ts'
import { quoteAnswer } from '../provider/connection/report.ts'

/** Failures that search engines and model providers have in common. Both are explained with the same texts. */
const SHARED = [
  'keyUnreadable',
  'keyRefused',
  'noCredit',
  'tooManyRequests',
  'outOfOrder',
  'proxyFailed',
  'proxyScripted',
  'wrongClock',
  'intercepted',
] as const

/** Why a search has failed, by what the host says of it. */
export function explainSearch(
  { error, words, refusal }: FailedSearch,
  { value, label: service }: { value: string; label: string },
): string {
  const answer = refusal ? { status: refusal.status, message: refusal.answer } : { message: error, words }
  const reason = quoteAnswer(answer)
  if (refusal && value === 'searxng')
    return withNote(texts.t('websearch.ownInstance', { ns: 'settings' }), reason)
  const isPage = refusal?.status === 200 && /^\s*</.test(refusal.answer)
  const kind = isPage ? 'intercepted' : SHARED.find((kind) => kind === findFailureKind(answer))
  if (kind) return withNote(texts.t(`connection.${kind}`, { ns: 'settings', service }), reason)
  return words ? withNote(texts.t('websearch.unreachable', { ns: 'settings', service }), error) : reason
}
