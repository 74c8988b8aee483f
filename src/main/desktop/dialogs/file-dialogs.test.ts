/*
 * Runs the host's file dialogs against a running page server, with channel clients in the part of
 * the page. Each test gets a new channel, whose dialogs are set up before its server starts. The
 * pages that a test opens either answer a request or leave it open, and are closed before the
 * server.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ChannelClient } from '#shared/channel/client.ts'
import { connect } from '#tests/support/application.ts'
import { createChannel } from '../../channel/channel.ts'
import { type PageServer, startPageServer } from '../../channel/server.ts'
import { createFileDialogs, type PickPath } from './file-dialogs.ts'

let server: PageServer
let pickPath: PickPath
const pages: ChannelClient[] = []

beforeEach(async () => {
  const channel = createChannel()
  pickPath = createFileDialogs(channel)
  server = await startPageServer(channel, { page: { directory: '' }, dataDir: 'dialogs' })
})
afterEach(() => {
  for (const page of pages.splice(0)) page.close()
  server.close()
})

async function openPage() {
  const page = connect(server.address)
  pages.push(page)
  // Without a page pickPath gives null at once, so a test may go on only when the connection is
  // open.
  await new Promise<void>((resolve) => page.onStatus((status) => status === 'open' && resolve()))
  return page
}

test('the page is shown what is asked for, and its answer is the path', async () => {
  const page = await openPage()
  page.on('DialogService.requested', ({ id, kind, defaultPath }) =>
    page.send('DialogService.answer', { id, path: `${kind} ${defaultPath}` }),
  )
  expect(await pickPath({ kind: 'save', defaultPath: '/a.txt' })).toBe('save /a.txt')
})

test('nobody waits for a page that is not there or goes away, and the next one is told', async () => {
  expect(await pickPath({ kind: 'folder' })).toBeNull()

  const leaving = await openPage()
  const asked = new Promise<string>((resolve) =>
    leaving.on('DialogService.requested', ({ id }) => resolve(id)),
  )
  // Not awaited yet: nobody answers this dialog, so it ends only when the page leaves.
  const picked = pickPath({ kind: 'folder' })
  const id = await asked
  leaving.close()
  expect(await picked).toBeNull()
  const next = await openPage()
  // The withdrawal was emitted while no page was connected, and must still reach the next one
  // under the same id.
  expect(await new Promise((resolve) => next.on('DialogService.withdrawn', resolve))).toEqual({ id })
})
