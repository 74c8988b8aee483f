/** A token that a platform gives for some time, fetched when it is needed and a minute before it ends. */

const EARLY_SECONDS = 60

export function createToken(fetchToken: () => Promise<{ value: string; seconds: number }>) {
  let current: { value: Promise<string>; until: number } | undefined

  return {
    /** Callers that ask at the same time share one request. */
    get(): Promise<string> {
      if (current && Date.now() < current.until) return current.value
      const token = { until: Number.POSITIVE_INFINITY, value: Promise.resolve('') }
      token.value = fetchToken().then(
        ({ value, seconds }) => {
          token.until = Date.now() + (seconds - EARLY_SECONDS) * 1000
          return value
        },
        (error) => {
          if (current === token) current = undefined
          throw error
        },
      )
      current = token
      return token.value
    },

    /** For a token that the platform refuses, and when a new one has to prove that the credentials still hold. */
    forget(): void {
      current = undefined
    },
  }
}
