/**
 * The transport's own words. A host name with several addresses fails with a list of failures and no words
 * at all, and a proxy's failure says what happened only in its cause.
 */
export function describeFailure(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  if (error instanceof AggregateError && !error.message)
    return [...new Set(error.errors.map(describeFailure))].join('; ')
  const cause = error.cause instanceof Error ? describeFailure(error.cause) : ''
  if (!error.message) return cause || error.name
  return cause && !error.message.includes(cause) ? `${error.message}: ${cause}` : error.message
}
