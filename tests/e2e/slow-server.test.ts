/** Answers of a slow server that come after its user has gone on to something else must not change what is on screen. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type LongWay, startLongWay } from '../peers/ssh-server/long-way.ts'
import { type SshServer, startSshServer } from '../peers/ssh-server/ssh-server.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'

let server: SshServer
let way: LongWay
let work: AgentWindow
beforeAll(async () => {
  server = await startSshServer()
  way = await startLongWay(server.port, 200)
  const far = { id: 'far', name: 'Far', ...server.connection, port: way.port, defaultDirectory: '/etc' }
  const other = { ...far, id: 'other', name: 'Other', host: 'other.test' }
  const files = { 'ssh.json': JSON.stringify({ ssh: { connections: [far, other] } }) }
  work = await openAgentWindow({}, () => [{ id: 'next', title: 'Next', mode: 'tavrin' }], { files })
})
afterAll(() => Promise.all([work.close(), way.close(), server.close()]))

const button = (name: string | RegExp) => work.page.getByRole('button', { name, exact: true })

test('a folder that is found once its dialog is closed is not that of the next conversation', async () => {
  const { page } = work
  const folder = button(/^Select working folder/)
  await folder.click()
  await button('Select: Far').click()
  await page.keyboard.press('Escape')
  await page.getByRole('navigation').getByRole('button', { name: 'Next', exact: true }).click()
  // Answers come one after the other over the same line, so that the folder has been found once this path was answered.
  await folder.click()
  await button('Remote directory').first().click()
  await page.getByRole('textbox', { name: 'Remote directory: Far' }).fill('~/nowhere')
  await page.keyboard.press('Enter')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  await page.keyboard.press('Escape')
  expect(await folder.getAttribute('aria-label')).toBe('Select working folder')
})

test('a key that arrives on a server leaves the form of another connection alone', async () => {
  const { page } = work
  const dialog = page.getByRole('dialog')
  const edit = (name: string) =>
    page.getByRole('listitem').filter({ hasText: name }).getByRole('button', { name: 'Edit Server' }).click()
  await button(/^Select working folder/).click()
  await button('SSH Management').click()
  await edit('Far')
  await dialog.getByText('Password', { exact: true }).first().click()
  await button('Install Public Key').click()
  await button('Cancel').click()
  await edit('Other')
  await page.getByText('Public key installed').waitFor()
  expect(await page.getByLabel('Host', { exact: true }).inputValue()).toBe('other.test')
})

test('whoever has turned to a folder is not led away from it once that of the connection is there', async () => {
  const { page } = work
  const folder = (name: string) => page.getByRole('treeitem', { name, exact: true })
  await page.keyboard.press('Escape')
  await button('Connect').first().click()
  await folder('boot').click()
  await folder('etc').and(page.locator('[aria-expanded="true"]')).waitFor()
  expect(await page.locator('.remote-path .path').getAttribute('title')).toBe('/boot')
})
