import type { DWClientDownStream } from 'dingtalk-stream'
import { systemAgentFor } from '../../http/system-agent.ts'
import { reportToHost, tell } from '../own-process.ts'
import { openConnection } from './api.ts'
import { ROBOT_TOPIC } from './robot-message.ts'

const BETWEEN_LOOKS_MS = 1000

const loadClient = () => import('dingtalk-stream')

reportToHost(loadClient, async ({ DWClient, EventAck }, { appKey = '', appSecret = '' }) => {
  const client = new DWClient({ clientId: appKey, clientSecret: appSecret, keepAlive: true, debug: false })
  // Whoever has started this process begins the next attempt, and with a new one.
  client.config.autoReconnect = false
  client.registerAllEventListener(() => ({ status: EventAck.SUCCESS }))
  client.registerCallbackListener(ROBOT_TOPIC, ({ headers, data }: DWClientDownStream) => {
    tell({ is: 'message', message: data })
    // What takes a minute to be acknowledged comes again.
    client.send(headers.messageId, { response: {} })
  })
  // Its `connect` asks for the address past every proxy, and tells of no failure.
  const address = await openConnection(appKey, appSecret, client.config.subscriptions)
  Object.assign(client, { dw_url: address, sslopts: { agent: systemAgentFor(address) } })
  await client._connect()
  tell({ is: 'listening' })
  // The client tells of no loss either.
  setInterval(() => client.connected || process.exit(), BETWEEN_LOOKS_MS)
})
