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

/** An address or a header that cannot be sent at all. */
export const isSetUpFailure = (error: unknown) => error instanceof TypeError
