/** The page for servers, from the first server that is saved to a server whose key has changed. */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { HIDE_BROWSER_MENU } from '#main/browser-menu.ts'
import { type SshServer, startSshServer } from '../peers/ssh-server/ssh-server.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'

let server: SshServer
let work: AgentWindow
beforeAll(async () => {
  ;[server, work] = await Promise.all([startSshServer(), openAgentWindow()])
  await mkdir(join(server.home, 'docs'))
  await writeFile(join(server.home, 'docs/notes.txt'), 'one')
  await writeFile(join(server.home, 'docs/long.txt'), `${'line\n'.repeat(500)}end`)
})
afterAll(() => Promise.all([work.close(), server.close()]))

const button = (name: string | RegExp) => work.page.getByRole('button', { name, exact: true })
const tab = (name: string | RegExp) => work.page.getByRole('tab', { name, exact: true })
const row = (name: string) => work.page.getByRole('treeitem', { name, exact: true })
/** What the terminal on screen shows. */
const screen = () => work.page.locator('.xterm-rows:visible')
/** The terminal takes the keyboard by itself, a moment after it shows. */
const keyboard = () => work.page.locator('.xterm-helper-textarea:focus')
const type = async (command: string) => {
  await work.page.keyboard.type(command)
  await work.page.keyboard.press('Enter')
}
/** Chooses a path in the dialog for files of this machine. */
const pick = async (path: string) => {
  const dialog = work.page.getByRole('dialog', { name: 'Open a file' })
  await dialog.getByTitle('Type a path').click()
  await dialog.getByRole('textbox', { name: 'Path' }).fill(path)
  await work.page.keyboard.press('Enter')
  // The click waits until the file has been found, since the button is off before.
  await dialog.getByRole('button', { name: 'Open', exact: true }).click()
}

test('whoever has no server yet finds the way to their first terminal', async () => {
  const { page } = work
  await page.getByRole('navigation').getByRole('button', { name: 'Work', exact: true }).click()
  await button(/^Select working folder/).click()
  await button('Add Server').click()
  const host = page.getByLabel('Host', { exact: true })
  await host.fill('given.up')
  await button('Cancel').click()
  await button('Add Server').click()
  expect(await host.inputValue()).toBe('')
  for (const [label, text] of [
    ['Host', '127.0.0.1'],
    ['Port', '70000'],
    ['Username', server.connection.username],
  ] as const) {
    await page.getByLabel(label, { exact: true }).fill(text)
  }
  // A server may have no name, and then goes by that of its host.
  await button('Save').click()
  await page.getByText('Up to 65535').waitFor()
  await page.getByLabel('Server Name').fill('Box')
  await page.getByLabel('Port').fill(String(server.port))
  await page.getByText('Private Key', { exact: true }).click()
  await button('Browse').click()
  await pick(server.connection.privateKeyPath)
  await button('Save').click()
  // The new server can be chosen at once, and is also listed on the page for servers.
  await button('Select: Box').waitFor()
  await button('SSH Management').click()
  await button('Connect').click()
  await tab(/^Box/).waitFor()
  await keyboard().waitFor()
  // Editors ask a terminal for its colours, and read the answer.
  const ask = String.raw`printf '\033]11;?\007'; IFS= read -rsd '\' answer`
  await type(`cd; PS1="> "; clear; yes . | head -400000; ${ask}; seq 200; echo "en"d`)
  await screen().getByText('end', { exact: true }).waitFor()

  // Pasted lines wait for Enter, also where one of them says that the paste is over.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await type("bind 'set enable-bracketed-paste on'")
  // The shell tells the terminal how to paste with its next prompt, ahead of what is typed there.
  await page.keyboard.type('true;')
  await screen().getByText('> true;').waitFor()
  await page.evaluate(() => navigator.clipboard.writeText('echo a\x1b[201~\ntouch pasted\n'))
  await page.keyboard.press('Control+Shift+V')
  await screen().getByText('touch pasted').waitFor()
  // A shell that still draws the paste would miss Ctrl+C.
  await page.keyboard.press('Control+U')
  await type('ls pasted; clear; seq 200; echo "en"d')
  await screen().getByText('end', { exact: true }).waitFor()
  expect(await readdir(server.home)).not.toContain('pasted')

  // In the terminal, the application's own window shows the browser's menu, which is needed to copy and paste.
  const isMenuShown = await page.evaluate((hide) => {
    new Function(hide)()
    return new Promise((resolve) => {
      const place = document.querySelector('.xterm-screen')
      const { left: clientX = 0, top: clientY = 0 } = place?.getBoundingClientRect() ?? {}
      addEventListener('contextmenu', (event) => resolve(!event.defaultPrevented))
      const at = { clientX: clientX + 50, clientY: clientY + 50 }
      place?.dispatchEvent(new MouseEvent('contextmenu', { ...at, bubbles: true, cancelable: true }))
    })
  }, HIDE_BROWSER_MENU)
  expect(isMenuShown).toBe(true)
})

test('a tab may be closed and its terminal opened again, with every line once; "Disconnect" ends them all', async () => {
  const { page } = work
  await button('New Terminal').click()
  await tab(/^Box \(2\)/).waitFor()
  await screen().getByText('$').or(screen().getByText('#')).first().waitFor()
  await button('Close: Box').click()
  await button('Close: Box (2)').click()
  const machine = page.getByRole('listitem').filter({ hasText: 'Box' })
  await machine.getByText('Online').waitFor()
  await machine.getByRole('button', { name: 'Open terminal' }).click()
  await tab(/^Box \(2\)/).waitFor()
  // Moving along the tabs by keyboard must not end in the first terminal.
  await tab(/^Box \(2\)/).focus()
  for (const key of ['ArrowLeft', 'ArrowRight']) await page.keyboard.press(key)
  await page.getByRole('tab', { name: /^Box(?! \()/, selected: true }).click()
  await screen().getByText('end', { exact: true }).waitFor()
  await button('Search').click()
  await page.keyboard.type('200')
  await page.getByText('1/1', { exact: true }).waitFor()
  await page.keyboard.press('Escape')
  // The terminal has the keyboard again, and its line is empty.
  await type('echo "he"re')
  await screen().getByText('here', { exact: true }).waitFor()
  await button('Clear').click()
  await type('echo "agai"n')
  await screen().getByText('again', { exact: true }).waitFor()

  // Shift+Escape leaves the terminal, since the Tab key belongs to the programs in it.
  await page.keyboard.press('Shift+Escape')
  await tab(/^Box(?! \()/)
    .and(page.locator(':focus'))
    .waitFor()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Control+,')
  await button('General Settings').and(page.locator(':focus')).waitFor()
  await page.getByRole('navigation').getByRole('button', { name: 'SSH', exact: true }).press('Enter')
  await page.locator('.xterm:visible :focus').waitFor()

  await type('seq 500 | less')
  await screen().getByText('20', { exact: true }).waitFor()
  await page.locator('.xterm:visible').hover()
  await page.mouse.wheel(0, 120)
  await expect.poll(async () => (await screen().innerText()).split('\n')[0]?.trim()).toBe('4')
  await page.keyboard.press('q')

  // After a reload, the page still leads to the open terminals.
  await page.reload()
  await page.getByRole('navigation').getByRole('button', { name: 'SSH', exact: true }).click()
  await machine.getByRole('button', { name: 'Disconnect' }).click()
  await machine.getByText('Offline').waitFor()
  await machine.getByRole('button', { name: 'Connect', exact: true }).click()
  await tab(/^Box/).waitFor()
  expect(await page.getByRole('tab').count()).toBe(1)
})

test('a lost line is told below what was printed last, and a server with another key is asked about', async () => {
  const { page } = work
  await keyboard().waitFor()
  await type('clear; echo "befor"e')
  await screen().getByText('before', { exact: true }).waitFor()
  // Waits for the list of the server's files, which would ask about the changed key as well if it came later.
  await row('docs').waitFor()
  await server.changeKey()
  await page.getByRole('alert').getByText('Connection error').waitFor()
  await button('Reconnect').click()
  const question = page.getByRole('dialog', { name: 'The key of Box has changed' })
  await question.waitFor()
  // Enter cancels the question, so that nobody trusts a key without reading.
  await question.getByRole('button', { name: 'Cancel', disabled: false }).waitFor()
  await page.keyboard.press('Enter')
  await question.waitFor({ state: 'detached' })
  await page.getByRole('alert').getByText('shows another key').waitFor()
  await button('Reconnect').click()
  await question.getByRole('button', { name: 'Trust the new key' }).click()
  await page.getByRole('alert').waitFor({ state: 'detached' })
  await screen().getByText('before', { exact: true }).waitFor()
  await keyboard().waitFor()
  await type('exit')
  await page.getByRole('heading', { name: /^All Servers/ }).waitFor()
})

test('files are edited in tabs, and nothing is overwritten or thrown away unasked', async () => {
  const { page } = work
  const notes = join(server.home, 'docs/notes.txt')
  const upload = join(work.app.home, 'notes.txt')
  await writeFile(upload, 'another one')
  await button('Connect').click()
  await row('docs').click()
  await row('long.txt').click()
  await page.getByText('line', { exact: true }).first().click()
  await page.keyboard.press('Control+End')
  await page.getByText('end', { exact: true }).waitFor()
  // The editor scrolls by itself, and not with all that is around it.
  expect((await button('Save').boundingBox())?.y).toBeGreaterThan(0)
  await button('Close: long.txt').click()
  await row('notes.txt').click()
  await page.locator('.cm-content').click()
  await page.keyboard.type(' more')
  await button('Close: notes.txt').click()
  await page.getByRole('dialog', { name: 'Unsaved changes' }).getByRole('button', { name: 'Save' }).click()
  await page.locator('.sheet-tab', { hasText: 'notes.txt' }).waitFor({ state: 'detached' })
  expect(await readFile(notes, 'utf8')).toBe('one more')

  for (const answer of ['Cancel', 'Replace']) {
    expect(await readFile(notes, 'utf8')).toBe('one more')
    await row('docs').click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Upload File...' }).click()
    await pick(upload)
    await page.getByRole('alertdialog').getByRole('button', { name: answer }).click()
  }
  await button('Uploads').click()
  await page.getByText('Upload complete').waitFor()
  expect(await readFile(notes, 'utf8')).toBe('another one')
})
