import type { ExchangeWords } from '#shared/services/api-proxy.ts'

/**
 * The transport's own words, as far as they help: "aborted" sounds as if the user had stopped, a host name
 * with several addresses fails without any words, and a proxy's failure says what happened in its cause.
 */
export function describeFailure(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  if (error.message === 'aborted') return 'The connection broke off before the end of the answer'
  if (error instanceof AggregateError && !error.message)
    return [...new Set(error.errors.map(describeFailure))].join('; ')
  const cause = error.cause instanceof Error ? describeFailure(error.cause) : ''
  if (!error.message) return cause || error.name
  return cause && !error.message.includes(cause) ? `${error.message}: ${cause}` : error.message
}

/** True when the address or a header cannot be sent at all. */
export const isSetUpFailure = (error: unknown) => error instanceof TypeError

/** Why an exchange has failed, by the codes that Node gives to errors. The first that fits counts. */
const REASONS: [RegExp, ExchangeWords['reason']][] = [
  [/^CERT_(NOT_YET_VALID|HAS_EXPIRED)$/, 'wrongClock'],
  [/CERT|^UNABLE_TO_|^INVALID_(CA|PURPOSE)$|^HOSTNAME_MISMATCH$/, 'intercepted'],
  [/^ERR_PROXY/, 'proxyFailed'],
  [/TIMEDOUT|TIMEOUT/, 'timedOut'],
  [/^ECONNRESET$/, 'brokeOff'],
]

/** Only Node's message says which header has a value that cannot be sent. */
const KEY_HEADER = /"(authorization|x-api-key|api-key)"/i

/** Why an exchange has failed, for the page to put into words. An error of this application has its `words` already. */
export function wordsOf(error: unknown): ExchangeWords {
  const { words, code, message, errors = [] } = Object(error)
  if (words) return words
  if (code === 'ERR_INVALID_CHAR' && KEY_HEADER.test(message)) return { reason: 'keyUnreadable' }
  // A host name may have several addresses, each with an error of its own.
  const codes = [code, ...errors.map((each: { code?: string }) => each.code)]
  return { reason: REASONS.find(([known]) => codes.some((code) => known.test(code)))?.[1] ?? 'unreachable' }
}
