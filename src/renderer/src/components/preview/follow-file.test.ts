/*
 * Checks, against a running application, that an open file is still read again on changes after
 * the page's socket has closed.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { pageSocket, startApplicationForPage } from '#tests/support/page-modules.ts'

let app: Application
beforeAll(async () => {
  app = await startApplicationForPage()
})
afterAll(() => app.close())

test('a file is followed on after the connection broke', async () => {
  // Imported inside the test because imports at the top would run before `beforeAll` has started
  // the application.
  const { ipcClient } = await import('../../base/ipc/ipc-client.ts')
  const { findFile } = await import('./open-files.ts')
  const { showFile } = await import('./show-file.ts')
  const name = { filePath: join(app.home, 'notes.txt') }
  await writeFile(name.filePath, 'one')
  const close = showFile(name, false)
  await expect.poll(() => findFile(name)?.text).toBe('one')

  pageSocket?.close()
  await expect.poll(() => pageSocket?.readyState).toBe(WebSocket.CLOSED)
  // An answer proves that calls get through again, so the second write happens after the
  // connection is back.
  await ipcClient.invoke('AppInfo.ping')
  await writeFile(name.filePath, 'two')
  await expect.poll(() => findFile(name)?.text, { timeout: 10_000 }).toBe('two')
  close()
})
