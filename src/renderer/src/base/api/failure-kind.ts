/** What has gone wrong with a request, by what the service or the host says of it. */
import type { Failure } from './request-error.ts'

/**
 * What services answer, by the status or the words. The first that fits counts: many report an empty balance as a rate
 * limit or a bad request.
 */
const ANSWERS = [
  {
    kind: 'noCredit',
    status: 402,
    words:
      /insufficient[_ ](quota|user_quota|balance|credit|funds)|credit balance|balance is (insufficient|not enough)|exceeded_current_quota|prepayment credits are depleted|Arrearage|余额不足|额度不足|欠费/i,
  },
  /** The limit of a plan, for hours or days. It is 0 for models that a free plan does not have. */
  { kind: 'limitReached', words: /usage[_ ]limit|使用上限|limit: 0\b/i },
  {
    kind: 'closedRegion',
    words: /unsupported_country|territory not supported|location is not supported|Request not allowed/i,
  },
  { kind: 'signInOver', words: /invalid_grant|token_expired/ },
  { kind: 'keyRefused', status: 401, words: /API key not valid|(invalid|incorrect)[_ ]api[_ ]key/i },
  { kind: 'proxyFailed', status: 407 },
  { kind: 'timedOut', status: 408 },
  { kind: 'intercepted', status: 511 },
  {
    kind: 'unknownModel',
    status: 404,
    words:
      /model_not_found|model not exist|invalid model\b|supported API model names|model\b.{1,80}(does not exist|is not supported when)|模型不存在/i,
  },
  /**
   * Stands before "tooLong": some services speak of tokens and of the prompt's length when too much was sent within a
   * minute.
   */
  { kind: 'tooManyRequests', status: 429 },
  {
    kind: 'tooLong',
    status: 413,
    words:
      /(prompt|input) is too long|context.(length|window|size|limit)|(input|prompt) length|input token count|model token limit|exceeds? max (length|message tokens)|reduce the length|length of prompt_tokens|length of all messages|too many tokens|request too large|Prompt 超长/i,
  },
  { kind: 'tooManyRequests', words: /rate_limit/ },
] as const satisfies { kind: string; status?: number; words?: RegExp }[]

/**
 * Whether a single request is larger than the service ever allows, though its status says "too many requests": the refusal
 * names a lower limit, or the account has no right to conversations of this length.
 */
function isBeyondLimit(message: string): boolean {
  const [, limit, requested] = /\blimit:? (\d+),.*\brequested:? (\d+)/i.exec(message) ?? []
  return Number(requested) > Number(limit) || /extra usage is required for long context/i.test(message)
}

/**
 * What servers say when they do not know the path: mostly the end of the address is missing. One of them answers with the
 * status 200.
 */
const NO_SUCH_PATH =
  /Unexpected endpoint or method|Invalid URL \(|404 page not found|Cannot POST|"detail": ?"Not Found"|<title>404/i

/** `NO_SUCH_PATH` only counts with these statuses: with any other, its words are about a picture or the like. */
const isWrongPath = (status: number | undefined, message: string): boolean =>
  status === 405 || ((status === 404 || status === 200) && NO_SUCH_PATH.test(message))

/** What happened, by what the host knows or the service says of it; undefined when no server was reached. */
export function findFailureKind({ message: said, status, words, errorType = '' }: Failure) {
  if (words) return words.reason === 'unreachable' ? undefined : words.reason
  const message = `${said} ${errorType}`.trim()
  if (isBeyondLimit(message)) return 'tooLong'
  if (isWrongPath(status, message)) return 'noModelServer'
  const answer = ANSWERS.find(
    (known) =>
      ('status' in known && known.status === status) || ('words' in known && known.words.test(message)),
  )
  if (answer) return answer.kind
  // Without a status, the failure came within an answer.
  if (status === undefined) {
    if (errorType === 'broken_off') return 'brokeOff'
    return /timeout|timed out/i.test(message) ? 'timedOut' : undefined
  }
  if (status >= 500) return 'outOfOrder'
  // Some services report a refusal as a success. A redirection leads to a page, such as the one where a hotel's network asks
  // for a sign-in.
  const isRefused = status >= 400 || (status < 300 && /^\s*\{\s*"error"/.test(message))
  return isRefused ? 'requestRefused' : 'noModelServer'
}

/**
 * What services call it when their filter refuses what a conversation holds. Only names and sentences in their own place
 * count: some repeat all that was asked, which may be about filters.
 */
const FILTERED =
  /"(code|type)":\s*"(data_?inspection_?failed|content_filter|\w*SensitiveContent[\w.]*|1301)"|"message":\s*"(Content Exists Risk|Output blocked by content filter|[^"]*\byour (input|prompt) was flagged)/i

/** A relay puts the service's own answer into a text, in which its quotes are escaped. */
const unpackRelayed = (answer: string) =>
  answer.replace(/"raw":\s*"((?:[^"\\]|\\.)*)"/, (_, raw: string) => raw.replaceAll('\\"', '"'))

export const isByFilter = ({ message, errorType }: Failure): boolean =>
  FILTERED.test(unpackRelayed(message)) ||
  (!!errorType && FILTERED.test(JSON.stringify({ type: errorType, message })))

/**
 * Whether the conversation is more than the model takes; each service has its own words for it. It may also be more than
 * Anthropic allows in a minute: then no waiting helps.
 */
export const isTooLong = (answer: unknown): boolean =>
  answer instanceof Error &&
  (findFailureKind(answer) === 'tooLong' || /reduce the prompt length/i.test(answer.message))
