/*
 * Runs the chat store against a started application and checks which session folders count as
 * recent.
 */
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

test('recent folders are those that the user has chosen, and not those of chats with bots', async () => {
  const app = await startApplicationForPage()
  onTestFinished(app.close)
  const { ipcClient } = await import('../../base/ipc/ipc-client.ts')
  onTestFinished(ipcClient.close)
  await ipcClient.invoke('AppInfo.ping')
  const { useChatStore } = await import('../../stores/chat-store.ts')
  const { findRecentFolders } = await import('./working-folder.ts')
  // A folder below the application's own data directory, which stands for the chat of a bot.
  const ofChat = join(app.dataDir, 'plugins', 'bot', 'chats', '42.owner')
  const { createSession, setWorkingFolder } = useChatStore.getState()
  for (const folder of ['/home/ann/app', '/home/ann/shop', ofChat])
    setWorkingFolder(createSession('tavrin'), folder)
  // Sorted first, because sessions made within one millisecond have no dependable order by last
  // change.
  expect(findRecentFolders().toSorted()).toEqual(['/home/ann/app', '/home/ann/shop'])
})
