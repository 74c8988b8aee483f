import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '../../../../tests/support/application.ts'
import { startApplicationForPage } from '../../../../tests/support/page-modules.ts'

let app: Application
beforeAll(async () => {
  app = await startApplicationForPage()
})
afterAll(() => app.close())

async function openStore() {
  vi.resetModules()
  const { useChatStore } = await import('./chat-store.ts')
  return useChatStore
}

test('a conversation is there after a reload', async () => {
  const chat = (await openStore()).getState()
  await chat.loadFromDb()
  const id = chat.createSession('chat')
  chat.addMessage(id, { id: 'u1', role: 'user', content: 'Hello', createdAt: 1 })
  chat.addMessage(id, { id: 'a1', role: 'assistant', content: '', createdAt: 2 })
  chat.setStreamingMessageId(id, 'a1')
  chat.appendTextDelta(id, 'a1', 'Good ')
  chat.appendTextDelta(id, 'a1', 'day')
  await new Promise((resolve) => setTimeout(resolve, 700))
  const again = await openStore()
  await again.getState().loadFromDb()
  expect(again.getState().getActiveSession()).toMatchObject({
    id,
    messages: [{ content: 'Hello' }, { content: 'Good day' }],
  })
})
