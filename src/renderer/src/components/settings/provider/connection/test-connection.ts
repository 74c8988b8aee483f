/** Asks a model for a single token, to see whether key, address and model are right. */
import type { HttpAnswer, HttpRequest } from '#shared/services/api-proxy.ts'
import { baseAddress } from '../../../../base/api/address.ts'
import { ANTHROPIC } from '../../../../base/api/anthropic.ts'
import { OPENAI } from '../../../../base/api/openai-api.ts'
import { isOnOwnNetwork } from '../../../../base/api/own-network.ts'
import { RequestError } from '../../../../base/api/request-error.ts'
import { ipcClient } from '../../../../base/ipc/ipc-client.ts'
import { findFailureKind } from '../../../../lib/agent/explain-failure.ts'
import { texts } from '../../../../locales/texts.ts'
import type { ProviderRecord } from '../../../../stores/provider/records.ts'
import { createProviderConfig } from '../../../../stores/provider/request-config.ts'
import { adoptProvider } from './adopt-provider.ts'
import { whileMarked } from './connection-work.ts'
import { ensureAuthForRequest } from './ensure-auth.ts'
import { explainConnection, report } from './report.ts'

const t = (key: 'connectionFailed' | 'connectionSuccess' | 'invalidApiKey') =>
  texts.t(`provider.${key}`, { ns: 'settings' })

export function handleTestConnection(shown: ProviderRecord, testModelId: string): Promise<void> {
  return whileMarked('checking', shown.id, async () => {
    const provider = await ensureAuthForRequest('checking', shown)
    if (!provider) return
    const modelId = testModelId || provider.models[0]?.id || 'mimo-v2-flash'
    try {
      const request = buildTestRequest(provider, modelId)
      const answer = await ipcClient.invoke('ApiProxy.request', request)
      const failure = findRefusal(answer)
      if (failure) return reportRefusal(provider, modelId, failure)
    } catch (error) {
      return report('error', 'checking', provider, {
        title: t('connectionFailed'),
        description: explainConnection(error, provider, { modelId }),
      })
    }
    const description = await adoptProvider(provider.id, modelId)
    report('success', 'checking', provider, { title: t('connectionSuccess'), description })
  })
}

/** Of a model on the user's own machine. */
const LONGEST_LOADING_MS = 180_000

export function buildTestRequest(
  provider: ProviderRecord,
  model: string,
): HttpRequest & { limitMs?: number } {
  const config = createProviderConfig(provider, model)
  const { type, apiKey, userAgent, useSystemProxy } = config
  const base = baseAddress(config, type === 'anthropic' ? ANTHROPIC : OPENAI)
  if (!base) throw new Error('No address')
  const isBigmodel = provider.builtinId?.startsWith('bigmodel') ?? false
  const bearer = { ...(apiKey && { Authorization: `Bearer ${apiKey}` }) }
  const messages = [{ role: 'user', content: 'Hi' }]
  const format = {
    anthropic: {
      path: isBigmodel ? '/messages' : '/v1/messages',
      auth: isBigmodel ? bearer : { 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' },
      body: { model, max_tokens: 1, messages },
    },
    'openai-chat': { path: '/chat/completions', auth: bearer, body: { model, max_tokens: 1, messages } },
    'openai-responses': {
      path: '/responses',
      auth: bearer,
      body: { model, input: 'Hi', max_output_tokens: 1, stream: false },
    },
  }[type]
  return {
    url: base + format.path,
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      ...format.auth,
      ...(userAgent && { 'User-Agent': userAgent }),
    },
    body: JSON.stringify(format.body),
    ...(useSystemProxy !== undefined && { useSystemProxy }),
    ...(isOnOwnNetwork(base) && { limitMs: LONGEST_LOADING_MS }),
  }
}

/** Some want to give more than one token, or only a stream. They say so once they have accepted the key. */
const MINDS_BREVITY = /max_(output_|completion_)?tokens|\bstream\b|\binstructions\b|\bstore\b/i

/** What the host or the service says against the request; undefined when a model has answered. */
function findRefusal({ statusCode: status, body = '', error }: HttpAnswer): RequestError | undefined {
  if (error !== undefined) return new RequestError(error)
  if (status === 400 && MINDS_BREVITY.test(body)) return undefined
  // A mistyped address often answers with a web page, and some services report a refusal as a success.
  const isAnswer = status >= 200 && status < 300 && !/^\s*(<|\{\s*"error"\s*:\s*[{"])/.test(body)
  return isAnswer ? undefined : new RequestError(body.slice(0, 2000), status)
}

function reportRefusal(provider: ProviderRecord, modelId: string, failure: RequestError): void {
  const { status = 0 } = failure
  const description = explainConnection(failure, provider, { modelId })
  const kind = findFailureKind(failure)
  const isKeyRefused = kind === 'keyRefused' || (status === 403 && kind === 'requestRefused')
  if (isKeyRefused) report('error', 'checking', provider, { title: t('invalidApiKey'), description })
  else if (status < 300) report('error', 'checking', provider, { title: t('connectionFailed'), description })
  else {
    const title = texts.t('provider.abnormalStatus', { ns: 'settings', status })
    report('warning', 'checking', provider, { title, description })
  }
}
