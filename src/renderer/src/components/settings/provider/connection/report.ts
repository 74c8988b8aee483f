/** Tells how an attempt to reach a provider ended: what happened, and in one sentence what to do about it. */
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { findFailureKind } from '../../../../base/api/failure-kind.ts'
import { readReason } from '../../../../base/api/reason.ts'
import type { Failure } from '../../../../base/api/request-error.ts'
import { isBySignIn } from '../../../../lib/agent/explain-failure.ts'
import { withNote } from '../../../../locales/combine.ts'
import { texts } from '../../../../locales/texts.ts'
import { hasAddress, isBrokenKey } from '../../../../stores/provider/readiness.ts'
import type { ProviderRecord } from '../../../../stores/provider/records.ts'
import { shownProviderName } from '../../../../stores/provider/shown-name.ts'
import type { Work } from './connection-work.ts'

/** The notice of a failure stays this long, since the user reads it again while doing what it says. */
const FAILURE_SHOWN_MS = 30_000

interface Report {
  title: string
  description?: string | undefined
}

type Tone = 'success' | 'info' | 'warning' | 'error'

/** Shows how some work for a provider ended, in place of the last report on the same work. */
export function report(tone: Tone, work: Work, { id }: ProviderRecord, { title, description }: Report): void {
  const duration = tone === 'warning' || tone === 'error' ? FAILURE_SHOWN_MS : undefined
  toast[tone](title, { id: `${work}-${id}`, description, duration })
}

/** Says in a sentence why a request to a provider failed, with the words of the host or the service behind it. */
export function explainConnection(
  failure: unknown,
  provider: ProviderRecord,
  asked: { modelId: string } | 'catalogue',
): string {
  const known = failure instanceof Error ? failure : { message: errorMessage(failure) }
  const kind = findKind(known, provider, asked === 'catalogue')
  const model = asked === 'catalogue' ? '' : asked.modelId
  const sentence = texts.t(`connection.${kind}`, {
    ns: 'settings',
    service: shownProviderName(provider),
    model,
  })
  return withNote(sentence, quoteAnswer(known))
}

/** The service's own words with the HTTP status, which may tell something to people who set up a connection. */
export function quoteAnswer({ status, message }: Failure): string {
  const words = readReason(message)
  return [status && `HTTP ${status}`, words].filter(Boolean).join(': ')
}

function findKind(failure: Failure, provider: ProviderRecord, isCatalogue: boolean) {
  if (isBrokenKey(provider.apiKey)) return 'brokenKey'
  if (!hasAddress(provider)) return 'noAddress'
  const kind = findFailureKind(failure)
  if (kind === 'keyRefused' && isBySignIn(provider)) return 'signInOver'
  // Some services answer 403 when the key is not allowed to do what was asked.
  if (failure.status === 403 && kind === 'requestRefused') return 'keyRefused'
  if (failure.status === 404 && isCatalogue) return 'noCatalogue'
  if (kind) return kind === 'tooLong' ? 'requestRefused' : kind
  if (globalThis.navigator?.onLine === false) return 'offline'
  return provider.useSystemProxy ? 'unreachableByProxy' : 'unreachable'
}
