/** A conversation that works in a folder on a server: everything that shows or changes files goes there. */
import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type SshServer, startSshServer } from '../peers/ssh-server/ssh-server.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { composerOf } from '../support/browser.ts'

const PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"><rect width="30" height="20"/></svg>'

let server: SshServer
/** A server that takes every connection and says nothing. */
const silent = createServer()
let work: AgentWindow
beforeAll(async () => {
  silent.listen(0, '127.0.0.1')
  ;[server] = await Promise.all([startSshServer(), once(silent, 'listening')])
  const there = { id: 'server', title: 'There', mode: 'tavrin', ...server.session }
  const nowhere = { ...there, id: 'silent', title: 'Nowhere', sshConnectionId: 'silent' }
  const earlier = { ...there, id: 'earlier', title: 'Earlier', workingFolder: '~/app' }
  const files = { 'ssh.json': savedServers().replace(server.connection.privateKeyPath, 'lost') }
  work = await openAgentWindow({}, () => [nowhere, earlier, there], { files })
  await mkdir(inFolder('docs'), { recursive: true })
  await writeFile(inFolder('docs/notes.txt'), 'one')
  await writeFile(inFolder('docs/page.html'), '<img src="../a picture.svg">')
  await writeFile(inFolder('a picture.svg'), PICTURE)
})
afterAll(() => Promise.all([work.close(), server.close(), silent.close()]))

const savedServers = () => {
  const { port } = silent.address() as AddressInfo
  const box = { id: 'box', name: 'Box', ...server.connection }
  return JSON.stringify({ ssh: { connections: [box, { ...box, id: 'silent', name: 'Silent', port }] } })
}
const inFolder = (name: string) => join(server.session.workingFolder, name)
const choose = (title: string) =>
  work.page.getByRole('navigation').getByRole('button', { name: title, exact: true }).click()
const row = (name: string) => work.page.getByRole('treeitem', { name, exact: true })
const width = (picture: HTMLElement) => (picture as HTMLImageElement).naturalWidth

test('a server that does not answer is named, and nobody has to wait for it', async () => {
  const { page, model } = work
  await choose('Nowhere')
  const before = model.requests.length
  await composerOf(page).fill('Are you there?')
  await page.keyboard.press('Enter')
  const wait = page.getByText('Connecting to Silent…')
  await wait.waitFor()
  await page.getByRole('button', { name: 'Cancel', exact: true }).click()
  await wait.waitFor({ state: 'detached' })
  // No model was asked, and the message is still in the composer.
  expect(await composerOf(page).inputValue()).toBe('Are you there?')
  expect([await page.getByRole('article').count(), model.requests.length]).toEqual([0, before])
})

test('its tree says why there is none, and comes once the connection has been mended', async () => {
  await choose('There')
  await work.page.getByRole('tab', { name: 'Files' }).click()
  await work.page.getByText('Failed to read private key').waitFor()
  await work.page.getByRole('button', { name: 'Edit Server' }).waitFor()
  await writeFile(join(work.app.dataDir, 'ssh.json'), savedServers())
  await row('docs').waitFor()
})

test('a conversation that was begun in "~/app" goes on there, and asks for nothing more than others do', async () => {
  const { page, model, send } = work
  await choose('Earlier')
  model.setScript([
    [{ tool: 'Write', input: { file_path: 'earlier.txt', content: 'here' } }],
    [{ text: 'Went on' }],
  ])
  await send('Go on')
  await page.getByText('Went on', { exact: true }).waitFor()
  expect(await readFile(inFolder('earlier.txt'), 'utf8')).toBe('here')
  await choose('There')
})

test('its tree lists, makes, renames and deletes files there, and the preview shows them', async () => {
  const { page } = work
  await row('docs').click()
  await row('notes.txt').focus()
  await page.keyboard.press('F2')
  await page.keyboard.type('list')
  await page.keyboard.press('Enter')
  await row('list.txt').getByRole('button', { name: 'Copy path' }).click()
  await expect.poll(() => composerOf(page).inputValue()).toBe('docs/list.txt')
  for (const [entry, name] of [
    ['New File', 'b.txt'],
    ['New Folder', 'sub'],
  ] as const) {
    await row('docs').click({ button: 'right' })
    await page.getByRole('menuitem', { name: entry }).click()
    await page.getByRole('textbox', { name: entry }).fill(name)
    await page.keyboard.press('Enter')
    // The new entry's row has the focus.
    await row(name).and(page.locator(':focus')).waitFor()
  }
  await page.keyboard.press('Delete')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await row('sub').waitFor({ state: 'detached' })
  expect(readdirSync(inFolder('docs'))).toEqual(['b.txt', 'list.txt', 'page.html'])

  await row('a picture.svg').click()
  await expect.poll(() => page.locator('.picture-view img').evaluate(width)).toBe(30)
  await row('page.html').click()
  const picture = page.frameLocator('.preview-frame').locator('img')
  await expect.poll(() => picture.evaluate(width)).toBe(30)
})

test('a file that is shown is saved there, and follows the agent and whoever else has changed it', async () => {
  const { page, model, send } = work
  const editor = page.locator('.cm-content')
  const save = page.locator('.preview-content').getByRole('button', { name: 'Save', exact: true })
  const path = inFolder('docs/list.txt')
  await row('list.txt').click()
  await editor.getByText('one').click()
  await page.keyboard.type('mine ')
  await save.click()
  await save.waitFor({ state: 'detached' })
  expect(await readFile(path, 'utf8')).toContain('mine')

  const input = { file_path: 'docs/list.txt' }
  model.setScript([
    [{ tool: 'Read', input }],
    [{ tool: 'Write', input: { ...input, content: 'by the agent' } }],
    [{ text: 'Written' }],
  ])
  await send('Write')
  await editor.getByText('by the agent').waitFor()
  model.setScript([
    [{ tool: 'Write', input: { file_path: 'docs/new.txt', content: '' } }],
    [{ text: 'Made' }],
  ])
  await send('Make another')
  await row('new.txt').waitFor()
  await page.getByText('Written', { exact: true }).waitFor()
  await writeFile(path, 'by somebody')
  model.setScript([[{ tool: 'OpenPreview', input }], [{ text: 'Opened' }]])
  await send('Open')
  await editor.getByText('by somebody').waitFor()
  await page.getByText('Opened', { exact: true }).waitFor()
  await writeFile(path, 'meanwhile')
  await page.evaluate(() => dispatchEvent(new Event('focus')))
  await editor.getByText('meanwhile').waitFor()
})

test('its agent is told the system of the server, and the user sees and stops what runs there', async () => {
  const { page, model, send } = work
  const command = 'pwd; sleep 60'
  const before = model.requests.length
  const thought = Promise.withResolvers<void>()
  model.setScript([[{ until: thought.promise }, { tool: 'Bash', input: { command } }], [{ text: 'Stopped' }]])
  await send('Run')
  // The newly chosen folder counts from the next message on. The question names the place where this run still works.
  await page.getByRole('button', { name: /^Select working folder/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: /work-/ }).click()
  thought.resolve()
  const question = page.getByRole('alertdialog', { name: 'Permission Required' })
  await question.getByRole('img', { name: 'On a server' }).waitFor()
  await question.getByRole('button', { name: 'Allow' }).click()
  await page.locator('.output-terminal', { hasText: server.session.workingFolder }).waitFor()
  await page.getByRole('button', { name: 'Stop process' }).click()
  await page.getByText('Stopped', { exact: true }).waitFor()
  expect(JSON.stringify(model.requests[before]?.body)).toContain('Operating System: Linux (the server')
})
