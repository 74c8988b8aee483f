/*
 * Sends messages against a scripted model server and checks what each request tells the model
 * beside the user's words: open files, an earlier working folder, work left behind and ended
 * commands. The setup fills the module variables that the tests share, so page, stores and
 * recorded requests outlive a single test. Each test creates its own session, scripts the answers,
 * sends or resends, waits until the session is at rest and only then reads the newest request.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ReceivedRequest, Step } from '#tests/peers/model-server/script.ts'
import { type ModelPage, openModelPage } from '#tests/support/model-page.ts'
import { beginPage } from '#tests/support/page-modules.ts'
import { UNTITLED } from '../../../stores/chat/session.ts'

let page: ModelPage
let send: typeof import('../send-message.ts').sendMessage
let again: typeof import('../answer-again.ts')
let isAtWork: (sessionId: string) => boolean
/**
 * Snapshots of the stores, taken once during setup. The tests only call actions on them; data read
 * from them could be stale.
 */
let chat: ReturnType<typeof import('../../../stores/chat-store.ts').useChatStore.getState>
let ui: ReturnType<typeof import('../../../stores/ui-store.ts').useUIStore.getState>

beforeAll(async () => {
  page = await openModelPage()
  page.model.nameConversations(UNTITLED)
  await (await import('../../tools/families.ts')).registerAllTools()
  await beginPage()
  await page.chooseModel()
  const { useSettingsStore } = await import('../../../stores/settings-store.ts')
  useSettingsStore.getState().updateSettings({ autoApprove: true })
  const { hasActiveSessionRun } = await import('../runs.ts')
  const { getPendingSessionMessages } = await import('../pending-messages.ts')
  // A waiting message counts as work too. Otherwise a poll that falls between two runs could end
  // before that message has gone out.
  isAtWork = (id) => hasActiveSessionRun(id) || getPendingSessionMessages(id).length > 0
  send = (await import('../send-message.ts')).sendMessage
  again = await import('../answer-again.ts')
  chat = (await import('../../../stores/chat-store.ts')).useChatStore.getState()
  ui = (await import('../../../stores/ui-store.ts')).useUIStore.getState()
})
afterAll(() => page.close())

const rest = (id: string) => expect.poll(() => isAtWork(id)).toBe(false)

/** What the last request says of files, folders and commands beside the user's words. */
function readTold({ body }: ReceivedRequest): string[] {
  const { messages } = body as { messages: unknown[] }
  // Serializing copes with any shape of content but escapes line breaks and quotes. Both are put
  // back, or the split would find one line and `- "make"` would not match.
  const said = JSON.stringify(messages.at(-1)).replaceAll('\\n', '\n').replaceAll('\\"', '"')
  // Lines with other beginnings are dropped, so a new kind of line stays invisible to these tests
  // until its beginning is added here.
  return said.split('\n').filter((line) => /^- (Selected|The working|This message|")|^ {2}- /.test(line))
}

const lastTold = () => page.model.requests.slice(-1).flatMap(readTold)

test('a message that waits or is sent again is about the file that was open as it was written', async () => {
  const id = chat.createSession('tavrin')
  chat.setActiveSession(id)
  chat.setWorkingFolder(id, page.app.home)
  // Keeps the first answer open, so that the second message has to wait behind it.
  const answer = Promise.withResolvers<void>()
  page.model.setScript([
    [{ until: answer.promise }, { text: 'Done.' }],
    [{ status: 402, body: { error: { message: 'No balance' } } }],
    [{ text: 'It is shorter.' }],
    [{ text: 'It is longer.' }],
  ])
  const ofOffer = ['- Selected Files: 1 file', '  - offer.md']

  await send('Look around', [], undefined, id)
  ui.openFilePreview(`${page.app.home}/offer.md`)
  await send('Shorten this text', [], undefined, id)
  // Opened before the first answer is released: when the waiting message goes out, another file is
  // on the screen than when it was written.
  ui.openFilePreview(`${page.app.home}/contract.md`)
  answer.resolve()
  await rest(id)
  expect(lastTold()).toEqual(ofOffer)

  await again.retryLastMessage()
  await rest(id)
  expect(lastTold()).toEqual(ofOffer)

  // New words count as written now, so they go with `contract.md`, while the retry above kept
  // `offer.md`.
  await again.editAndResend('Make this text longer')
  await rest(id)
  expect(lastTold()).toEqual(['- Selected Files: 1 file', '  - contract.md'])
  // The later tests share this store and expect no lines on files.
  ui.closePreviewPanel()
})

test('the first message behind a change of the working folder says which one it was', async () => {
  const id = chat.createSession('tavrin')
  chat.setActiveSession(id)
  const ask = async (text: string, folder: string) => {
    chat.setWorkingFolder(id, folder)
    await send(text, [], undefined, id)
    await rest(id)
    return lastTold()
  }
  page.model.setScript([{ text: 'Yes' }])
  expect(await ask('One', '/wrong')).toEqual([])
  // A question that is answered again in another folder is about that folder.
  chat.setWorkingFolder(id, '/a')
  await again.retryLastMessage()
  await rest(id)
  expect(lastTold()).toEqual([])
  // The folder before is `/a`, not `/wrong`, because the retry moved the first question to `/a`.
  expect(await ask('Two', '/b')).toEqual([
    '- The working folder is `/b` now. Before this message, it was `/a`: relative paths from then refer to that folder.',
  ])
  // A trailing slash makes no other folder.
  expect(await ask('Three', '/b/')).toEqual([])
})

test('who puts a message in other words has the model told what the first answer has left behind', async () => {
  const id = chat.createSession('tavrin')
  chat.setActiveSession(id)
  chat.setWorkingFolder(id, page.app.home)
  const write = (name: string): Step => ({ tool: 'Write', input: { file_path: name, content: name } })
  const help = { subagent_type: 'Debugger', description: 'x', prompt: 'x' }
  // Lead and helper draw on the same list in turn: the helper started by `Task` takes the third
  // and fourth entries, then the lead goes on with the fifth. The edit of the absent `none.txt`
  // changes nothing and must not be reported.
  page.model.setScript([
    [write('tom.txt'), { tool: 'Edit', input: { file_path: 'none.txt', old_string: 'a', new_string: 'b' } }],
    [{ tool: 'Task', input: help }],
    [write('log.txt')],
    [{ text: 'It is noted.' }],
    [{ text: 'The date stands at the beginning.' }],
    [{ tool: 'Bash', input: { command: 'true' } }],
    [{ text: 'At the end.' }],
    [{ status: 402, body: { error: { message: 'No balance' } } }],
    [{ text: 'In the middle.' }],
    [{ text: 'You are welcome.' }],
  ])
  const leftBehind = (what: string) => [
    `- This message replaces an earlier one, which was taken back with your answer. What you did for that stays: ${what}. Check whether it fits this message.`,
  ]
  await send('Add a date at the beginning', [], undefined, id)
  await rest(id)

  await again.editAndResend('Add a date at the end')
  await rest(id)
  // The rewording causes two requests, one answered with the Bash call and one after its result.
  // Only the first ends with the user's message.
  const [first] = page.model.requests.slice(-2)
  expect(first && readTold(first)).toEqual(leftBehind('your changes to `tom.txt`, `log.txt`'))

  await again.editAndResend('Add a date in the middle')
  await rest(id)
  // The second rewording replaces an answer that only ran Bash, yet still names the files from the
  // first one: what is left behind adds up.
  const both = leftBehind('your changes to `tom.txt`, `log.txt`, and whatever was done by Bash')
  expect(lastTold()).toEqual(both)
  await again.retryLastMessage()
  await rest(id)
  expect(lastTold()).toEqual(both)

  await send('Thanks', [], undefined, id)
  await rest(id)
  expect(lastTold()).toEqual([])
})

test('the end of a command is told again with a message that is sent again or put in other words', async () => {
  const { useAgentStore } = await import('../../../stores/agent-store.ts')
  const id = chat.createSession('tavrin')
  chat.setActiveSession(id)
  const command = { id: 'build', command: 'make', sessionId: id, source: 'bash-tool' as const }
  const ended = { ...command, status: 'exited' as const, exitCode: 2, output: '', createdAt: 0, updatedAt: 0 }
  // Replaces the whole record of processes, so none from an earlier test can add a line.
  useAgentStore.setState({ backgroundProcesses: { build: ended } })
  page.model.setScript([
    [{ status: 402, body: { error: { message: 'No balance' } } }],
    [{ text: 'It has failed.' }],
    [{ text: 'It has failed, I said.' }],
    [{ text: 'Gladly.' }],
  ])
  // Functions rather than calls, so that each step starts only after the one before has come to
  // rest.
  const steps = [
    () => send('Is it built?', [], undefined, id),
    () => again.retryLastMessage(),
    () => again.editAndResend('Is it built by now?'),
    () => send('Thanks', [], undefined, id),
  ]
  const told: string[][] = []
  for (const take of steps) {
    await take()
    await rest(id)
    told.push(lastTold())
  }
  const ending = ['- "make" has ended with exit code 2.']
  expect(told).toEqual([ending, ending, ending, []])
})
