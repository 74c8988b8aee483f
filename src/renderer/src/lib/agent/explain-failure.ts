/** Says in the user's language which service failed and what to do about it, then in its own words why. */
import { errorMessage } from '#shared/error-message.ts'
import { EndlessAnswerError } from '../../base/api/answer-limit.ts'
import { findFailureKind } from '../../base/api/failure-kind.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { ProviderRequestError } from '../../base/api/provider-request-error.ts'
import { readReason } from '../../base/api/reason.ts'
import { RequestError } from '../../base/api/request-error.ts'
import { withNote } from '../../locales/combine.ts'
import { texts } from '../../locales/texts.ts'
import { findUsable } from '../../stores/provider/choices.ts'
import { isBrokenKey } from '../../stores/provider/readiness.ts'
import type { ProviderRecord } from '../../stores/provider/records.ts'
import { shownProviderName } from '../../stores/provider/shown-name.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import type { Wait } from '../../stores/waiting-store.ts'

/** The answer came to its end and held nothing. */
export class EmptyAnswerError extends Error {
  override readonly name = 'EmptyAnswerError'
}

/** Puts a failure into words for the user. An error that did not come from the service is shown in its own words. */
export function explainFailure(error: unknown, config: ProviderConfig): string {
  const sentence = nameFailure(error, config)
  if (sentence === undefined) return errorMessage(error)
  const saysNothing =
    error instanceof EndlessAnswerError ||
    (error instanceof ProviderRequestError && error.errorType === 'broken_off')
  return withNote(sentence, saysNothing ? '' : readReason(errorMessage(error)))
}

/**
 * Says what went wrong without the service's own words, which may repeat what it was asked. Undefined for an error that did
 * not come from a service.
 */
export function nameFailure(error: unknown, config: ProviderConfig): string | undefined {
  const isWithinAnswer = error instanceof ProviderRequestError
  const isEmpty = error instanceof EmptyAnswerError
  const isEndless = error instanceof EndlessAnswerError
  if (!(error instanceof RequestError || isWithinAnswer || isEmpty || isEndless)) return undefined
  const service = nameService(config)
  if (isEndless) return texts.t('answeredWithoutEnd', { ns: 'failures', service })
  const found = findFailureKind(error)
  const known = found === 'keyRefused' ? explainKey(config) : found
  const kind = isEmpty ? 'answeredNothing' : (known ?? (isWithinAnswer ? 'brokeOff' : 'unreachable'))
  return texts.t(kind, { ns: 'failures', service, model: config.model })
}

function explainKey(config: ProviderConfig) {
  if (isBySignIn(findRecord(config))) return 'signInOver'
  return isBrokenKey(config.apiKey) ? 'keyUnreadable' : 'keyRefused'
}

/**
 * Whether the provider was switched off or removed. False for a model that is asked by its address alone, without a
 * provider.
 */
export function isOutOfUse({ providerId }: ProviderConfig): boolean {
  return providerId !== undefined && !findUsable(useProviderStore.getState(), providerId)
}

export const explainOutOfUse = ({ model }: ProviderConfig): string =>
  texts.t('switchedOff', { ns: 'failures', model })

/** What the user reads while another attempt is still to come. */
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

/** Whether the key is the token of a sign-in, which no user has ever seen. */
export const isBySignIn = (provider: Pick<ProviderRecord, 'authMode'> | undefined): boolean =>
  provider?.authMode !== undefined && provider.authMode !== 'apiKey'
