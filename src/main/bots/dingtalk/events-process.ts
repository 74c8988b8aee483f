import type { DWClientDownStream } from 'dingtalk-stream'
import { reportToHost, tell } from '../own-process.ts'
import { ROBOT_TOPIC } from './robot-message.ts'

const BETWEEN_LOOKS_MS = 1000
/** The client would ask for its address through the proxy, and then go on without it. */
const OWN_HOSTS = 'api.dingtalk.com,oapi.dingtalk.com'

const direct = process.env.NO_PROXY || process.env.no_proxy || ''
if (!direct.includes('dingtalk.com')) process.env.NO_PROXY = direct ? `${direct},${OWN_HOSTS}` : OWN_HOSTS

const loadClient = () => import('dingtalk-stream')

reportToHost(loadClient, async ({ DWClient, EventAck }, { appKey = '', appSecret = '' }) => {
  const client = new DWClient({ clientId: appKey, clientSecret: appSecret, keepAlive: true, debug: false })
  // Whoever has started this process begins the next attempt, and with a new one.
  client.config.autoReconnect = false
  client.registerAllEventListener(() => ({ status: EventAck.SUCCESS }))
  client.registerCallbackListener(ROBOT_TOPIC, ({ headers, data }: DWClientDownStream) => {
    tell({ is: 'message', message: typeof data === 'string' ? JSON.parse(data) : data })
    // What takes a minute to be acknowledged comes again.
    client.send(headers.messageId, { response: {} })
  })
  // `connect` does the same, and tells of no failure.
  await client.getEndpoint()
  await client._connect()
  tell({ is: 'listening' })
  // The client tells of no loss either.
  setInterval(() => client.connected || process.exit(), BETWEEN_LOOKS_MS)
})
