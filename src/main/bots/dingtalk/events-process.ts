import type { DWClientDownStream } from 'dingtalk-stream'
import { systemAgentFor } from '../../http/system-agent.ts'
import { reportToHost, tell } from '../own-process.ts'
import { openConnection } from './api.ts'
import { ROBOT_TOPIC } from './robot-message.ts'

const BETWEEN_LOOKS_MS = 1000

const loadClient = () => import('dingtalk-stream')

reportToHost(loadClient, async ({ DWClient, EventAck }, { appKey = '', appSecret = '' }) => {
  const client = new DWClient({ clientId: appKey, clientSecret: appSecret, keepAlive: true, debug: false })
  // The client must not reconnect by itself: the host makes the next attempt, in a new process.
  client.config.autoReconnect = false
  client.registerAllEventListener(() => ({ status: EventAck.SUCCESS }))
  client.registerCallbackListener(ROBOT_TOPIC, ({ headers, data }: DWClientDownStream) => {
    tell({ is: 'message', message: data })
    // A message that is not acknowledged within a minute comes again.
    client.send(headers.messageId, { response: {} })
  })
  // The client's own `connect` asks for the address past every proxy, and tells of no failure.
  const address = await openConnection(appKey, appSecret, client.config.subscriptions)
  Object.assign(client, { dw_url: address, sslopts: { agent: systemAgentFor(address) } })
  await client._connect()
  tell({ is: 'listening' })
  // The client tells nobody of a lost connection either.
  setInterval(() => client.connected || process.exit(), BETWEEN_LOOKS_MS)
})
