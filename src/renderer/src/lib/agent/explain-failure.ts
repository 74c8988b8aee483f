/** Says in the user's language which service failed and what to do about it, then in its own words why. */
import { errorMessage } from '#shared/error-message.ts'
import { EndlessAnswerError } from '../../base/api/answer-limit.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { ProviderRequestError } from '../../base/api/provider-request-error.ts'
import { type Failure, RequestError } from '../../base/api/request-error.ts'
import { withNote } from '../../locales/combine.ts'
import { texts } from '../../locales/texts.ts'
import { findUsable } from '../../stores/provider/choices.ts'
import type { ProviderRecord } from '../../stores/provider/records.ts'
import { shownProviderName } from '../../stores/provider/shown-name.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import type { Wait } from '../../stores/waiting-store.ts'

/**
 * What services answer, by the status or the words. The first that fits counts: many report an empty balance as a rate
 * limit or a bad request.
 */
const ANSWERS = [
  {
    kind: 'noCredit',
    status: 402,
    words:
      /insufficient[_ ](quota|user_quota|balance|credit|funds)|credit balance|balance is (insufficient|not enough)|exceeded_current_quota|Arrearage|余额不足|额度不足|欠费/i,
  },
  /** Of a plan, for hours or days; a free one has none of some models. */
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
      /model_not_found|model not exist|invalid model\b|model\b.{1,80}(does not exist|is not supported when)/i,
  },
  /** Some speak of tokens and of the length of the prompt: in a minute there is room for them again. */
  { kind: 'tooManyRequests', status: 429 },
  {
    kind: 'tooLong',
    status: 413,
    words:
      /(prompt|input) is too long|context.(length|window|size|limit)|(input|prompt) length|input token count|model token limit|exceeds? max (length|message tokens)|reduce the length|length of prompt_tokens|length of all messages|too many tokens|request too large/i,
  },
  { kind: 'tooManyRequests', words: /rate_limit/ },
] as const satisfies { kind: string; status?: number; words?: RegExp }[]

/**
 * Whether a single request is more than the service ever allows, though it answers with the status for too many: by its
 * figures, or because the account has no right to conversations of this length.
 */
function isBeyondLimit(message: string): boolean {
  const [, limit, requested] = /\blimit:? (\d+),.*\brequested:? (\d+)/i.exec(message) ?? []
  return Number(requested) > Number(limit) || /extra usage is required for long context/i.test(message)
}

/** What has happened where no service has answered, or its answer has ended too early. */
const INTERRUPTIONS = [
  [/^No address/, 'noAddress'],
  [/header content \["(authorization|x-api-key|api-key)"/i, 'keyUnreadable'],
  [/^The proxy .* does not connect|Proxy response|HTTP\/1\.1 407/, 'proxyFailed'],
  [/HTTPS_PROXY/, 'proxyScripted'],
  [/certificate (is not yet valid|has expired)/, 'wrongClock'],
  [/certificate/, 'intercepted'],
  [/timeout|timed out|ETIMEDOUT/i, 'timedOut'],
  [/broke off|interrupted|hang up|ECONNRESET/, 'brokeOff'],
] as const

/** What happened, by what the service or the host says of it; undefined when no server was reached. */
export function findFailureKind({ message: words, status, errorType = '' }: Failure) {
  const message = `${words} ${errorType}`.trim()
  if (isBeyondLimit(message)) return 'tooLong'
  const answer = ANSWERS.find(
    (known) =>
      ('status' in known && known.status === status) || ('words' in known && known.words.test(message)),
  )
  if (answer) return answer.kind
  if (status === undefined) return INTERRUPTIONS.find(([words]) => words.test(message))?.[1]
  if (status >= 500) return 'outOfOrder'
  // Some report a refusal as a success. A redirection leads to a page, such as the one where a hotel's network asks for a
  // sign-in.
  const isRefused = status >= 400 || (status < 300 && /^\s*\{\s*"error"/.test(message))
  return isRefused ? 'requestRefused' : 'noModelServer'
}

/**
 * Whether the conversation is more than the model takes; each service has its own words for it. It may also be more than
 * Anthropic allows in a minute: then no waiting helps.
 */
export const isTooLong = (answer: unknown): boolean =>
  answer instanceof Error &&
  (findFailureKind(answer) === 'tooLong' || /reduce the prompt length/i.test(answer.message))

/** The answer came to its end and held nothing. */
export class EmptyAnswerError extends Error {
  override readonly name = 'EmptyAnswerError'
}

/** An error that did not come from the service speaks for itself. */
export function explainFailure(error: unknown, config: ProviderConfig): string {
  const isWithinAnswer = error instanceof ProviderRequestError
  const isEmpty = error instanceof EmptyAnswerError
  const isEndless = error instanceof EndlessAnswerError
  if (!(error instanceof RequestError || isWithinAnswer || isEmpty || isEndless)) return errorMessage(error)
  const service = nameService(config)
  if (isEndless) return texts.t('answeredWithoutEnd', { ns: 'failures', service })
  const found = findFailureKind(error)
  const known = found === 'keyRefused' && isBySignIn(findRecord(config)) ? 'signInOver' : found
  const kind = isEmpty ? 'answeredNothing' : (known ?? (isWithinAnswer ? 'brokeOff' : 'unreachable'))
  const sentence = texts.t(kind, { ns: 'failures', service, model: config.model })
  const reason = isWithinAnswer && error.errorType === 'broken_off' ? '' : readReason(error.message)
  return withNote(sentence, reason)
}

/** Its provider has been switched off, or is gone. One that is asked by its address alone never is. */
export function isOutOfUse({ providerId }: ProviderConfig): boolean {
  return providerId !== undefined && !findUsable(useProviderStore.getState(), providerId)
}

export const explainOutOfUse = ({ model }: ProviderConfig): string =>
  texts.t('switchedOff', { ns: 'failures', model })

/** For as long as another attempt is to come. */
export function explainRetry(error: Error, config: ProviderConfig): Pick<Wait, 'text' | 'values'> {
  const type = error instanceof ProviderRequestError ? error.errorType : ''
  const kind = findFailureKind(error)
  const isBusy =
    /overload|rate_limit/.test(type) || ['tooManyRequests', 'limitReached', 'outOfOrder'].includes(kind ?? '')
  return { text: isBusy ? 'busyService' : 'lostConnection', values: { service: nameService(config) } }
}

const findRecord = ({ providerId }: ProviderConfig) =>
  useProviderStore.getState().providers.find(({ id }) => id === providerId)

export function nameService(config: ProviderConfig): string {
  const provider = findRecord(config)
  return provider ? shownProviderName(provider) : (config.baseUrl ?? '')
}

/** Its key is the token of a sign-in, which nobody has ever seen. */
export const isBySignIn = (provider: Pick<ProviderRecord, 'authMode'> | undefined): boolean =>
  provider?.authMode !== undefined && provider.authMode !== 'apiKey'

const LONGEST_REASON = 300

/** The service's own words in one line. */
export function readReason(answer: string): string {
  const body = answer.trim()
  // A web page says nothing in one line.
  if (body.startsWith('<')) return ''
  return (readMessage(body) ?? body).replace(/\s+/g, ' ').slice(0, LONGEST_REASON)
}

/** Each service has its own place for it, and some put a list around it. */
function readMessage(body: string): string | undefined {
  try {
    const [answer] = [JSON.parse(body)].flat()
    const { error, message, detail, error_description, msg } = Object(answer)
    return [error?.message, message, error_description, msg, error, detail?.error, detail].find(
      (text) => typeof text === 'string',
    )
  } catch {
    return undefined
  }
}
