/** Says in the user's language which service failed and what to do about it, then in its own words why. */
import { texts } from '../../locales/texts.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import type { ProviderConfig } from '../api/provider.ts'

/** The first that fits counts: many services report an empty balance as a rate limit or a bad request. */
const FAILURES = [
  [/^No address/, 'noAddress'],
  [/insufficient[_ ](quota|balance|credit|funds)|credit balance|余额不足|欠费|^HTTP 402/i, 'noCredit'],
  [/^HTTP 401/, 'keyRefused'],
  [/^HTTP 407|Proxy response/, 'proxyFailed'],
  [/^HTTP 404|model_not_found/, 'unknownModel'],
  [/^HTTP 429/, 'tooManyRequests'],
  [/^HTTP 5/, 'outOfOrder'],
  [/^HTTP /, 'requestRefused'],
  [/^No event stream/, 'noModelServer'],
  [/timeout|timed out|ETIMEDOUT/i, 'timedOut'],
  [/broke off|interrupted|hang up|ECONNRESET/, 'brokeOff'],
] as const

/** `failure` is what the host said against the request; an empty one stands for an answer without content. */
export function explainFailure(failure: string, { providerId, baseUrl, model }: ProviderConfig): string {
  const provider = useProviderStore.getState().providers.find(({ id }) => id === providerId)
  const service = provider?.name ?? baseUrl
  const [, known = 'unreachable'] = FAILURES.find(([pattern]) => pattern.test(failure)) ?? []
  const kind = failure ? known : 'answeredNothing'
  const sentence = texts.t(kind, { ns: 'failures', service, model })
  const reason = readReason(failure)
  return reason ? `${sentence} (${reason})` : sentence
}

const LONGEST_REASON = 300

function readReason(failure: string): string {
  const body = failure.replace(/^(HTTP \d+: |No event stream: |No address)/, '').trim()
  // A web page says nothing in one line.
  if (body.startsWith('<')) return ''
  return (readMessage(body) ?? body).replace(/\s+/g, ' ').slice(0, LONGEST_REASON)
}

function readMessage(body: string): string | undefined {
  try {
    const answer = JSON.parse(body)
    const message = answer?.error?.message ?? answer?.message ?? answer?.error
    return typeof message === 'string' ? message : undefined
  } catch {
    return undefined
  }
}
