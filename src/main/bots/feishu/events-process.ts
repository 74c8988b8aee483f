import { EventDispatcher, type HttpInstance, WSClient } from '@larksuiteoapi/node-sdk'
import { reportToHost, tell } from '../own-process.ts'

const LONGEST_REQUEST_MS = 15_000
/** How long the platform may leave a ping unanswered. */
const LONGEST_SILENCE_SECONDS = 10

reportToHost(async ({ appId = '', appSecret = '', domain = '' }) => {
  const refuse = (reason: string, isFinal: boolean) => tell({ is: 'refused', reason, isFinal })
  const client = new WSClient({
    appId,
    appSecret,
    domain,
    httpInstance: { request } as unknown as HttpInstance,
    wsConfig: { pingTimeout: LONGEST_SILENCE_SECONDS },
    onReady: () => tell({ is: 'listening' }),
    onError: ({ message }) => refuse(message, true),
    // Whoever has started this process begins the next attempt, and sooner.
    onReconnecting: () => process.exit(),
  })
  const eventDispatcher = new EventDispatcher({}).register({
    // What is not acknowledged within three seconds comes again, so nothing is waited for here.
    'im.message.receive_v1': (message) => tell({ is: 'message', message }),
  })
  await client.start({ eventDispatcher })
  // The client says nothing when it does not even try.
  if (client.getConnectionStatus().state === 'idle')
    refuse('Feishu refuses the App ID: it has another form.', true)
})

/** The client's own way fails for an answer that says why it refuses. */
async function request({
  url,
  method,
  headers,
  data,
}: {
  url: string
  method: string
  headers?: object
  data?: unknown
}) {
  const response = await fetch(url, {
    method: method.toUpperCase(),
    headers: { 'Content-Type': 'application/json', ...headers },
    signal: AbortSignal.timeout(LONGEST_REQUEST_MS),
    ...(data !== undefined && { body: JSON.stringify(data) }),
  })
  return response.json()
}
