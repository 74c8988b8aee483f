/** OpenAI writes "try again in 1m26.4s" or "in 20ms", Google "retry in 34.07s". */
const WORDS = /(?:retry|try again) in (?:(\d+)h)?(?:(\d+)m(?!s))?(?:(\d+(?:\.\d+)?)(m?s))?/i

/** For how many milliseconds a busy service wants to be left alone, by what it says; undefined when it does not. */
export function readToldWait(text: string): number | undefined {
  const [, hours = 0, minutes = 0, rest = 0, unit] = WORDS.exec(text) ?? []
  const seconds = Number(hours) * 3600 + Number(minutes) * 60 + Number(rest) / (unit === 'ms' ? 1000 : 1)
  return seconds ? Math.ceil(seconds * 1000) : undefined
}
