/*
 * Sends messages in conversations bound to an SSH connection and checks which of them get as far
 * as the scripted model. The server starts first because the page is opened with its files; both
 * are closed together at the end. The refused messages come before the accepted one, so that an
 * empty list of model requests proves that neither of them was passed on.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test as testAnywhere, vi } from 'vitest'
import { type SshServer, startSshServer } from '#tests/peers/ssh-server/ssh-server.ts'
import { type ModelPage, openModelPage } from '#tests/support/model-page.ts'
import { beginPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'

/** The server and its machine are those of Linux. */
const test = testAnywhere.runIf(process.platform !== 'win32')

let server: SshServer
let page: ModelPage
beforeAll(async () => {
  server = await startSshServer()
  page = await openModelPage({ files: server.files })
  page.model.nameConversations('Named')
  await (await import('../tools/families.ts')).registerAllTools()
  await beginPage()
  await page.chooseModel()
})
afterAll(() => Promise.all([page.close(), server.close()]))

test('a message to a server that cannot be reached is refused before a model is asked', async () => {
  const { toast } = await import('sonner')
  const tell = vi.spyOn(toast, 'error')
  const { useChatStore } = await import('../../stores/chat-store.ts')
  const { sendMessage } = await import('../agent/send-message.ts')
  const chat = useChatStore.getState()
  const { sshConnectionId, workingFolder } = server.session
  const open = (connection: string, folder: string) => {
    const id = chat.createSession('tavrin')
    chat.setSshConnectionId(id, connection)
    chat.setWorkingFolder(id, folder)
    return id
  }

  // The store holds no connection with this id, so the answer is a connection failure and gives
  // the first of the two titles below.
  const gone = open('deleted', '/srv')
  expect(await sendMessage('Look around', [], undefined, gone)).toBe(false)
  // `/dev/null` is a device, so `makeDir` fails below it although the server itself answers. That
  // gives the second title.
  const noFolder = open(sshConnectionId, '/dev/null/work')
  expect(await sendMessage('Look around', [], undefined, noFolder)).toBe(false)
  expect(page.model.requests).toEqual([])
  expect([gone, noFolder].flatMap(chat.getSessionMessages)).toEqual([])
  expect(tell.mock.calls.map(([title]) => title)).toEqual(['SSH 连接不可用', 'SSH 工作目录不可用'])

  page.model.setScript([
    [{ tool: 'Write', input: { file_path: 'a.txt', content: 'new' } }],
    [{ text: 'Done' }],
  ])
  // The check creates the missing folders with `makeDir` before the model is asked, so the later
  // Write finds its folder.
  const folder = join(workingFolder, 'not/there/yet')
  expect(await sendMessage('Write a.txt', [], undefined, open(sshConnectionId, folder))).toBe(true)
  // The run goes on after `sendMessage` has answered, so the file is waited for.
  await vi.waitFor(async () => expect(await readFile(join(folder, 'a.txt'), 'utf8')).toBe('new'), SOON)
})
