/*
 * Runs duplicateSession against a started application whose messages table has been taken away,
 * and checks that neither a copy nor a success message results.
 */
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

let app: Application
beforeAll(async () => {
  app = await startApplicationForPage()
})
afterAll(() => app.close())

test('a conversation that cannot be read is not reported as copied', async () => {
  // The index serves as both times, so "old" gets 0 and "new" gets 1.
  for (const [index, id] of ['old', 'new'].entries()) {
    const times = { createdAt: index, updatedAt: index }
    await app.invoke('DbService.createSession', { id, title: id, mode: 'chat', ...times })
  }
  const message = { id: 'm', sessionId: 'old', role: 'user', content: '"Text"' }
  await app.invoke('DbService.addMessage', { ...message, createdAt: 1, sortOrder: 0 })
  const { toast } = await import('sonner')
  const { useChatStore } = await import('../../stores/chat-store.ts')
  const { duplicateSession } = await import('./session-keys.ts')

  // The sessions must be in the store before the table disappears; only reading the messages is
  // meant to fail.
  await useChatStore.getState().loadFromDb()
  // A second connection to the application's database file, which waits up to five seconds if the
  // file is locked.
  const db = new DatabaseSync(join(app.dataDir, 'data.db'), { timeout: 5000 })
  db.exec('ALTER TABLE messages RENAME TO elsewhere')
  db.close()
  useChatStore.getState().setActiveSession('old')
  await duplicateSession()
  expect(useChatStore.getState().sessions).toHaveLength(2)
  expect(toast.getHistory().map((told) => 'type' in told && told.type)).not.toContain('success')
})
