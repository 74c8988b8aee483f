import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startUpdateFeed } from '../peers/update-feed.ts'
import { openAgentWindow } from '../support/agent-window.ts'
import { connect } from '../support/application.ts'
import { openWindow } from '../support/browser.ts'
import { copyApplication } from '../support/copied-application.ts'

/**
 * A notice keeps the language in which it came. A window that opens for the first time learns its own a moment later, which
 * may be after the offer.
 */
async function offerInEnglish(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Conversations', exact: true }).waitFor()
  await page.reload()
}

test('an update is offered, fails once, waits for the agent at work, and the next version has everything', async () => {
  const [feed, copy] = await Promise.all([startUpdateFeed(), copyApplication()])
  onTestFinished(() => Promise.all([feed.close(), copy.remove()]).then(() => undefined))
  await copy.setFeed(feed.address)
  // Stands in for the real set-up: it waits for the application to end, replaces it, and starts it again.
  const setup = `#!/bin/sh
echo "$@" > "$HOME/setup-began"
while kill -0 $PPID; do sleep 0.05; done
sed -i 's/"version": "0.1.0"/"version": "0.2.0"/' '${copy.folder}/package.json'
echo $$ > "$HOME/process-id"
exec '${process.execPath}' '${copy.entry}' > "$HOME/second-start" 2>&1
`
  const notes = '"<ul><li>Bots connect again by themselves</li><li>Chinese paths work</li></ul>"'
  feed.publish('0.2.0', setup, { releaseNotes: notes })
  const whole = feed.files.get('/Zenthari-0.2.0-setup.exe')
  const { page, app, model, send, browser, close } = await openAgentWindow(
    { enableUpdateCheck: true },
    undefined,
    { entry: copy.entry, env: { XDG_CONFIG_HOME: '' } },
  )
  onTestFinished(close)
  await offerInEnglish(page)

  const offer = page.getByRole('listitem').filter({ hasText: 'Version 0.2.0 is available' })
  await offer.getByText('• Bots connect again by themselves\n• Chinese paths work').waitFor()
  model.setScript([{ text: 'I begin' }, { wait: 'forever' }])
  await send('Work for a while')
  await page.getByText('I begin').waitFor()

  feed.files.set('/Zenthari-0.2.0-setup.exe', (response) => {
    response.writeHead(200, { 'Content-Length': setup.length })
    response.write(setup.slice(0, setup.length / 2), () => setTimeout(() => response.destroy(), 300))
  })
  await offer.getByRole('button', { name: 'Update now' }).click()
  await page.getByRole('progressbar', { name: 'Downloading the update' }).waitFor()
  const failure = page.getByRole('listitem').filter({ hasText: 'The update failed' })
  await failure.getByText(/check your connection.*The connection broke off/).waitFor()
  expect(await failure.getByText('Downloading the update').count()).toBe(0)
  feed.files.set('/Zenthari-0.2.0-setup.exe', whole ?? '')
  await failure.getByRole('button', { name: 'Retry' }).click()

  await page.getByRole('button', { name: 'When it is done' }).click()
  await page.getByText('Still waiting for: an agent at work.').waitFor()
  await sleep(2500)
  expect(existsSync(join(app.home, 'setup-began'))).toBe(false)
  await page.getByRole('button', { name: 'Stop' }).first().click()

  await expect.poll(() => app.process.exitCode, { timeout: 20_000 }).toBe(0)
  const read = (name: string) => readFile(join(app.home, name), 'utf8').catch(() => '')
  onTestFinished(async () => {
    const id = Number(await read('process-id'))
    if (id) process.kill(id)
  })
  const findAddress = async () =>
    (await read('second-start')).match(/http:\/\/127\.\S+#key=[\w-]+(?=\s)/)?.[0]
  await expect.poll(findAddress, { timeout: 20_000 }).toBeTruthy()
  expect(await read('setup-began')).toBe('/UPDATE\n')

  const address = (await findAddress()) ?? ''
  const client = connect(address)
  expect(await client.invoke('Updater.checkForUpdate')).toMatchObject({
    currentVersion: '0.2.0',
    available: false,
  })
  client.close()
  const next = await openWindow(browser, address)
  await next.getByText('Work for a while').first().waitFor()
})

test('a restart waits for what only the window holds, and is called off as it was chosen', async () => {
  const [feed, copy] = await Promise.all([startUpdateFeed(), copyApplication()])
  onTestFinished(() => Promise.all([feed.close(), copy.remove()]).then(() => undefined))
  await copy.setFeed(feed.address)
  feed.publish('0.2.0', '#!/bin/sh\ntouch "$HOME/setup-began"\nsleep 5\n')
  const { page, app, model, send, close } = await openAgentWindow({ enableUpdateCheck: true }, undefined, {
    entry: copy.entry,
    env: { XDG_CONFIG_HOME: '' },
  })
  onTestFinished(close)
  await offerInEnglish(page)
  model.setScript([{ text: 'Well said' }])
  await send('A first try')
  await page.getByText('Well said').waitFor()
  await page.getByText('A first try').last().hover()
  await page.getByRole('button', { name: 'Edit' }).last().click()
  await page.getByRole('button', { name: 'Translate' }).first().click()
  await page.getByRole('textbox').first().fill('A long text')

  await page.getByRole('button', { name: 'Update now' }).click()
  const held = 'the texts on the translation page and a message that you are editing'
  await page.getByText(`A restart would end or lose: ${held}.`).waitFor()
  await page.getByRole('button', { name: 'When it is done' }).click()
  await page.getByText(`Still waiting for: ${held}.`).waitFor()
  // Deleting the conversation also removes the message that is being edited in it.
  await page.getByRole('button', { name: 'Conversations', exact: true }).click()
  await page.getByRole('listitem').getByRole('button', { name: 'Work' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  const undo = page.getByRole('button', { name: 'Undo' })
  await undo.hover()
  await page.getByText('Still waiting for: the texts on the translation page.').waitFor()
  await undo.click()
  await page.getByText(`Still waiting for: ${held}.`).waitFor()

  // The choice to restart later is kept after a reload.
  await page.reload()
  const choice = page.getByRole('listitem').filter({ hasText: 'Restarts with version 0.2.0' })
  await choice.getByRole('button', { name: 'Cancel' }).click()
  await choice.waitFor({ state: 'detached' })
  await sleep(5000)
  expect(existsSync(join(app.home, 'setup-began'))).toBe(false)
  expect(app.process.exitCode).toBeNull()
})
