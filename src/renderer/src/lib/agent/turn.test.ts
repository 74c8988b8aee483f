/*
 * Sends a message through the real modules of the page to a local model server while two host
 * calls, for the configuration and the agent list, are held back. Each is released in turn, and
 * the test passes only if the send succeeds and the request carries the `Task` tool.
 */
import { expect, test } from 'vitest'
import { startModelServer } from '#tests/peers/model-server/model-server.ts'
import { configFor } from '#tests/support/agent-window.ts'
import { beginPage, joinRuns, startApplicationForPage } from '#tests/support/page-modules.ts'

test('what is sent before the window has heard of its models and tools waits for both', async () => {
  const model = await startModelServer([{ text: 'Hello.' }])
  model.nameConversations('Greetings')
  const app = await startApplicationForPage({ files: configFor(`${model.address}/v1`) })
  const { ipcClient } = await import('../../base/ipc/ipc-client.ts')
  // Taken before `ipcClient.invoke` is replaced, so the pings below reach the host without passing
  // through the hold.
  const { invoke } = ipcClient
  const held = {
    'ConfigStore.get': Promise.withResolvers(),
    'AgentCatalog.listAgents': Promise.withResolvers(),
  }
  ipcClient.invoke = (...request) =>
    new Promise((resolve, reject) => {
      // A call that `held` does not name gets `undefined` here and goes on at once.
      const turn = Promise.resolve(Reflect.get(held, request[0])?.promise)
      turn.then(() => invoke(...request)).then(resolve, reject)
    })
  const { registerAllProviders } = await import('../../base/api/registry.ts')
  const { registerAllTools } = await import('../tools/families.ts')
  const { useChatStore } = await import('../../stores/chat-store.ts')
  const { sendMessage } = await import('./send-message.ts')
  registerAllProviders()
  await joinRuns()
  void registerAllTools()
  void beginPage()

  const sessionId = useChatStore.getState().createSession('tavrin')
  const sent = sendMessage('Hello', [], undefined, sessionId)
  // A round trip to the host gives a send that does not wait the time to go wrong before the
  // configuration is released.
  await invoke('AppInfo.ping')
  held['ConfigStore.get'].resolve(undefined)
  expect(await sent).toBe(true)
  await invoke('AppInfo.ping')
  held['AgentCatalog.listAgents'].resolve(undefined)
  const [request] = await model.received(1)
  expect(JSON.stringify(request?.body)).toContain('"name":"Task"')
  ipcClient.close()
  await Promise.all([app.close(), model.close()])
})
