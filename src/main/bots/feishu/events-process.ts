import type { HttpInstance } from '@larksuiteoapi/node-sdk'
import type { WebSocket } from 'ws'
import { systemAgentFor } from '../../http/system-agent.ts'
import { reportToHost, tell } from '../own-process.ts'
import { askJson } from '../request.ts'
import { endWhenSilent } from '../socket.ts'

const BETWEEN_LOOKS_MS = 1000
/** The credentials are wrong, or the app lacks the right. After anything else the next attempt may get through. */
const FINAL_CODES = ['403', '514']

interface ClientRequest {
  url: string
  headers?: Record<string, string>
  data: unknown
}

const loadClient = () => import('@larksuiteoapi/node-sdk')

reportToHost(loadClient, async ({ EventDispatcher, WSClient }, credentials) => {
  const { appId = '', appSecret = '', domain = '' } = credentials
  const refuse = (reason: string, isFinal: boolean) => tell({ is: 'refused', reason, isFinal })
  const client = new WSClient({
    appId,
    appSecret,
    domain,
    httpInstance: {
      // The client's own requests know no proxy, and lose the reason when the platform refuses.
      async request({ url, headers = {}, data: json }: ClientRequest) {
        const request = { url, method: 'POST', headers, json, mayRepeat: true } as const
        const { data, ...answer } = await askJson<{ data?: { URL?: string } | null }>(request)
        // The address of the events says by which protocol they come.
        Object.assign(client, { agent: systemAgentFor(data?.URL ?? domain) })
        return { ...answer, data: data ?? {} }
      },
    } as unknown as HttpInstance,
    // The client need not reconnect by itself: the host does so, and sooner.
    autoReconnect: false,
    onError({ message }) {
      const [, code = '', reason = message] = message.match(/code=(\d+), msg=(.*)/) ?? []
      refuse(`Feishu refuses the connection: ${reason}`, FINAL_CODES.includes(code))
    },
    onReady() {
      tell({ is: 'listening' })
      // The client itself looks only every two minutes whether the platform is still there.
      const { wsConfig } = client as unknown as { wsConfig: { getWSInstance(): WebSocket } }
      endWhenSilent(wsConfig.getWSInstance())
      // The client tells nobody of a lost connection.
      setInterval(() => isConnected() || process.exit(), BETWEEN_LOOKS_MS)
    },
  })
  const isConnected = () => client.getConnectionStatus().state === 'connected'
  const eventDispatcher = new EventDispatcher({}).register({
    // A message that is not acknowledged within three seconds comes again, so nothing is waited for here.
    'im.message.receive_v1': (message) => tell({ is: 'message', message }),
  })
  await client.start({ eventDispatcher })
  // With a malformed App ID, the client does not even try to connect, and reports nothing.
  if (client.getConnectionStatus().state === 'idle') refuse('This is no App ID of Feishu.', true)
})
