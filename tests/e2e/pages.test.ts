/** Pages that agents make, and what they need to work beside the conversation. */
import { writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openAgentWindow } from '../support/agent-window.ts'
import { composerOf, openWindow, sendMessage } from '../support/browser.ts'
import { listen } from '../support/listen.ts'
import { openPreview } from '../support/open-preview.ts'

/** Files on another server that the page loads: a library in two modules, a style and a picture of the world. */
const OUTSIDE: Record<string, [mediaType: string, text: string]> = {
  '/chart.js': ['text/javascript', 'export * from "/parts/chart.mjs"'],
  '/parts/chart.mjs': ['text/javascript', 'export const draw = (data) => data.length + " bars"'],
  '/style.css': ['text/css', 'h1 { color: rgb(1, 2, 3) }'],
  '/data.json': ['application/json', '[1, 2, 3]'],
}

test('a page has its own scripts at once, what lies outside after a click, and its links open elsewhere once they were seen', async () => {
  const visits: string[] = []
  const { address, close } = await listen(
    createServer(({ url = '' }, response) => {
      visits.push(url)
      const [mediaType, text] = OUTSIDE[url] ?? ['text/plain', '']
      response.writeHead(200, { 'Content-Type': mediaType }).end(text)
    }),
  )
  onTestFinished(close)
  const work = await openAgentWindow()
  onTestFinished(work.close)
  const { page, folder } = work
  await writeFile(join(folder, 'own.js'), 'say("own", "here")')
  await writeFile(join(folder, 'next.html'), '<h1>Next page</h1>')
  await writeFile(
    join(folder, 'report.html'),
    `<!doctype html><link rel=stylesheet href="${address}/style.css"><h1>Report</h1><ul></ul>
    <script>
      const say = (...words) => document.querySelector('ul').append(Object.assign(document.createElement('li'), { textContent: words.join(' ') }))
      const name = location.search || '?'
    </script>
    <script src=own.js></script>
    <script type=module>
      import { draw } from '${address}/chart.js'
      say(draw(await (await fetch('${address}/data.json')).json()))
    </script>
    <form><input name=name><button>Send</button></form>
    <button onclick="say(confirm('Sure?'), prompt('Who?', 'Ada'))">Ask</button>
    <a href="${address}/page?a=1&amp;b=2" target=_blank>Read more</a>
    <a onmousedown="this.href = '${address}/' + document.querySelector('h1').textContent" href="#">Tell</a>
    <a href=next.html>Next</a>`,
  )
  await openPreview(work, 'report.html')
  const panel = page.locator('.preview-body')
  const content = panel.frameLocator('iframe')
  await content.getByText('own here').waitFor()
  await writeFile(join(folder, 'own.js'), 'say("own", "changed")')
  await content.getByText('own changed').waitFor()
  await panel.getByText(`This page uses files from ${new URL(address).host}.`).waitFor()
  expect(visits).toEqual([])

  await panel.getByRole('button', { name: 'Load them' }).click()
  await content.getByText('3 bars').waitFor()
  const heading = content.getByRole('heading')
  expect(await heading.evaluate((found) => getComputedStyle(found).color)).toBe('rgb(1, 2, 3)')
  expect(visits.toSorted()).toEqual(Object.keys(OUTSIDE).toSorted())

  // The page's script stands still until it has its answers, so the click does not end before.
  const asked = content.getByRole('button', { name: 'Ask' }).click()
  await panel.getByText('Sure?').waitFor()
  await panel.getByRole('button', { name: 'Confirm' }).click()
  const who = panel.getByRole('textbox', { name: 'Who?' })
  await who.focus()
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', { text: 'yi wa', selectionStart: 5, selectionEnd: 5 })
  // The key code 229 tells the page that the input method has taken the key.
  const key = { key: 'Escape', code: 'Escape', windowsVirtualKeyCode: 229 }
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key })
  await keyboard.send('Input.imeSetComposition', { text: '', selectionStart: 0, selectionEnd: 0 })
  await who.fill('Eve')
  await page.keyboard.press('Enter')
  await asked
  await content.getByText('true Eve').waitFor()

  // The user sees a link's address before it opens: it may tell somebody what the page holds, or what its author has read.
  await content.getByRole('link', { name: 'Tell' }).click()
  await panel.getByText(`The page leads to ${address}/Report`).waitFor()
  await content.getByRole('link', { name: 'Read more' }).click()
  await panel.getByText(`The page leads to ${address}/page?a=1&b=2`).waitFor()
  const notOpened = page.getByText('could not be opened')
  expect(await notOpened.count()).toBe(0)
  // Without a desktop there is no browser, and the window says so.
  await panel.getByRole('button', { name: 'Open', exact: true }).click()
  await notOpened.waitFor()
  await content.getByText('true Eve').waitFor()

  await content.getByRole('textbox').fill('Ann')
  await content.getByRole('button', { name: 'Send' }).click()
  await content.getByText('own changed').waitFor()
  await content.getByRole('link', { name: 'Next' }).click()
  await content.getByText('Next page').waitFor()
  expect(visits).toHaveLength(4)
})

test('in an ordinary browser a page hears nothing that is typed, and its scripts run in a tab of its own', async () => {
  const work = await openAgentWindow()
  onTestFinished(work.close)
  const { app, browser, folder, model } = work
  await work.page.close()
  const page = await openWindow(browser, app.address, true)
  await writeFile(
    join(folder, 'page.html'),
    `<h1>Page</h1><input><button onclick="this.textContent = confirm('Sure?')">Ask</button><script>
      addEventListener('keydown', ({ key }) => { document.querySelector('h1').textContent += key })
      const take = () => document.querySelector('input').focus()
      const timer = setInterval(take, 5)
      document.querySelector('h1').textContent = 'Runs '
    </script>`,
  )
  await openPreview({ page, model, folder, send: (text) => sendMessage(page, text) }, 'page.html')
  const panel = page.locator('.preview-body')
  const heading = panel.frameLocator('iframe').getByRole('heading')
  await heading.waitFor()
  await composerOf(page).click()
  await page.keyboard.type('secret', { delay: 20 })
  expect([await composerOf(page).inputValue(), await heading.textContent()]).toEqual(['secret', 'Page'])

  const opened = page.waitForEvent('popup')
  await panel.getByRole('button', { name: 'Run them' }).click()
  const tab = await opened
  await tab.getByRole('heading', { name: 'Runs' }).waitFor()
  tab.on('dialog', (dialog) => dialog.accept())
  await tab.getByRole('button', { name: 'Ask' }).click()
  await tab.getByRole('button', { name: 'true' }).waitFor()
  await page.bringToFront()
  await composerOf(page).click()
  await page.keyboard.type(' word', { delay: 20 })
  expect([await composerOf(page).inputValue(), await tab.getByRole('heading').textContent()]).toEqual([
    'secret word',
    'Runs ',
  ])
})
