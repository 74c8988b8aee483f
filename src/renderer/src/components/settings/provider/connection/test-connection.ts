/** Asks a model for its first word, as a conversation would, to see whether key, address and model are right. */
import { nanoid } from 'nanoid'
import { findFailureKind } from '../../../../base/api/failure-kind.ts'
import { isOnOwnNetwork } from '../../../../base/api/own-network.ts'
import type { ProviderConfig } from '../../../../base/api/provider.ts'
import { ProviderRequestError } from '../../../../base/api/provider-request-error.ts'
import { RequestError, unanswered } from '../../../../base/api/request-error.ts'
import { isBySignIn } from '../../../../lib/agent/explain-failure.ts'
import { createSignedInProvider } from '../../../../lib/provider-sign-in/signed-in-provider.ts'
import { texts } from '../../../../locales/texts.ts'
import type { ProviderRecord } from '../../../../stores/provider/records.ts'
import { createProviderConfig } from '../../../../stores/provider/request-config.ts'
import { adoptProvider } from './adopt-provider.ts'
import { whileMarked } from './connection-work.ts'
import { ensureAuthForRequest } from './ensure-auth.ts'
import { explainConnection, report } from './report.ts'

/**
 * The key type limits this shortcut to three fixed titles; the one title that needs a status
 * number is built directly in reportFailure.
 */
const t = (key: 'connectionFailed' | 'connectionSuccess' | 'invalidApiKey') =>
  texts.t(`provider.${key}`, { ns: 'settings' })

/**
 * The work runs inside whileMarked under 'checking' and the provider's id. ensureAuthForRequest
 * may hand back another record than the one shown, so everything after it uses that record;
 * without one, the test ends with no report from here.
 */
export function handleTestConnection(shown: ProviderRecord, testModelId: string): Promise<void> {
  return whileMarked('checking', shown.id, async () => {
    const provider = await ensureAuthForRequest('checking', shown)
    if (!provider) return
    // An empty testModelId falls through to the provider's first model, and a provider without
    // models is asked for the fixed id.
    const modelId = testModelId || provider.models[0]?.id || 'mimo-v2-flash'
    try {
      await hearModel(createProviderConfig(provider, modelId))
    } catch (error) {
      return reportFailure(provider, modelId, error)
    }
    // This stands outside the try, so an error thrown by adoptProvider is not reported as a failed
    // connection.
    const description = await adoptProvider(provider.id, modelId)
    report('success', 'checking', provider, { title: t('connectionSuccess'), description })
  })
}

const LONGEST_MS = 30_000
/** For models on the user's own machine, which may have to be loaded first. */
const LONGEST_LOADING_MS = 180_000

/**
 * Returns once the model has been heard and throws otherwise. Two signals can stop the request:
 * limit ends a wait that is too long, heard ends an answer that has begun. They stay separate so
 * that the last check can tell which one fired.
 */
async function hearModel(config: ProviderConfig): Promise<void> {
  const limitMs = isOnOwnNetwork(config.baseUrl) ? LONGEST_LOADING_MS : LONGEST_MS
  const limit = AbortSignal.timeout(limitMs)
  const heard = new AbortController()
  const question = { id: nanoid(), role: 'user' as const, content: 'Hi', createdAt: Date.now() }
  const answer = createSignedInProvider(config).sendMessage(
    [question],
    [],
    config,
    AbortSignal.any([limit, heard.signal]),
  )
  // Aborting does not leave the loop by itself: it runs on until the stream ends, and an error
  // event that still arrives fails the test.
  for await (const event of answer) {
    // Errors arrive as events, so they are thrown here to reach the catch in handleTestConnection.
    if (event.type === 'error') throw new ProviderRequestError(event.error)
    // The check ends with the first word of the answer, since the rest would cost money.
    if (/^(thinking|text)_|^message_end$/.test(event.type)) heard.abort()
  }
  // A stream that merely ends when the time is up would otherwise pass as success. If a word was
  // heard first, a limit that fires later does not matter. The message gives seconds: 180_000
  // becomes "180s".
  if (limit.aborted && !heard.signal.aborted)
    throw unanswered({ error: `Request timed out (${limitMs / 1000}s)`, words: { reason: 'timedOut' } })
}

/**
 * Chooses title and tone; the explanation is the same in each case. A status of 0 stands for an
 * error without one, so it falls under "connection failed", as does an error inside an answer with
 * status 200. A 500 that is not a refused key becomes a warning that names the number.
 */
function reportFailure(provider: ProviderRecord, modelId: string, error: unknown): void {
  const description = explainConnection(error, provider, { modelId })
  const status = (error instanceof RequestError && error.status) || 0
  const kind = error instanceof RequestError ? findFailureKind(error) : undefined
  // A 403 classed as requestRefused counts as a refused key, matching what explainConnection says
  // in the description.
  const isKeyRefused = kind === 'keyRefused' || (status === 403 && kind === 'requestRefused')
  // With a sign-in there is no key for the user to correct, so such a refusal goes on to the
  // branches that judge by status.
  if (isKeyRefused && !isBySignIn(provider))
    report('error', 'checking', provider, { title: t('invalidApiKey'), description })
  else if (status < 300) report('error', 'checking', provider, { title: t('connectionFailed'), description })
  else {
    const title = texts.t('provider.abnormalStatus', { ns: 'settings', status })
    report('warning', 'checking', provider, { title, description })
  }
}
