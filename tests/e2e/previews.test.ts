/** What a file may do that is shown in the window, whoever wrote it and wherever it lies. */
import { once } from 'node:events'
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { createServer, get } from 'node:http'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type SshServer, startSshServer } from '../peers/ssh-server/ssh-server.ts'
import { type Application, startApplication } from '../support/application.ts'
import { openWindow, startBrowser } from '../support/browser.ts'
import { listen } from '../support/listen.ts'
import { SOON } from '../support/soon.ts'

const PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"><rect width="30" height="20"/></svg>'
let browser: Browser
let server: SshServer
let app: Application
let page: Page
let here: string

beforeAll(async () => {
  server = await startSshServer()
  ;[browser, app, here] = await Promise.all([
    startBrowser(),
    startApplication({ files: server.files }),
    mkdtemp(join(tmpdir(), 'zenthari-preview-')),
  ])
  // Opens the page without its key, so that it does not take the host over from the test's client.
  page = await openWindow(browser, new URL(app.address).origin)
})
afterAll(async () => {
  await Promise.all([browser.close(), app.close(), server.close()])
  await rm(here, { recursive: true })
})

async function open(request: Parameters<typeof app.invoke<'PreviewService.open'>>[1]) {
  const answer = await app.invoke('PreviewService.open', request)
  if (answer.error !== undefined) throw new Error(answer.error)
  return answer.address
}

/** Shows a preview as the page does, and answers what it posts at the end of its script. */
const show = (address: string) =>
  page.evaluate((src) => {
    const frame = document.createElement('iframe')
    Object.assign(frame, { src })
    frame.setAttribute('sandbox', 'allow-scripts')
    document.body.append(frame)
    return new Promise<unknown>((resolve) =>
      addEventListener('message', ({ data }) => resolve(data), { once: true }),
    )
  }, address)

test('an HTML file is shown as edited, with the files that lie beside it, and reaches nothing else', async () => {
  const visits: string[] = []
  const outside = await listen(
    createServer((request, response) => {
      visits.push(request.url ?? '')
      response.setHeader('Access-Control-Allow-Origin', '*').end('alert(1)')
    }),
  )
  await mkdir(join(here, 'docs'))
  await writeFile(join(here, 'docs', 'größe #1.html'), 'not this')
  await writeFile(join(here, 'picture 漢.svg'), PICTURE)
  await writeFile(join(here, 'docs', 'style.css'), 'p { color: rgb(1, 2, 3) }')
  await writeFile(join(here, 'docs', 'script.js'), 'globalThis.isScriptLoaded = true')
  const { origin, host } = new URL(app.address)
  const text = `<!doctype html><link rel=stylesheet href=style.css><p>漢字</p>
    <img id=own src="../picture 漢.svg"><img src="${outside.address}/picture">
    <script src=script.js></script><script src="${outside.address}/script"></script>
    <iframe src="${outside.address}/frame"></iframe>
    <script>
      const attempt = async (act) => { try { await act(); return 'worked' } catch { return 'refused' } }
      addEventListener('load', async () => parent.postMessage({
        text: document.querySelector('p').textContent,
        colour: getComputedStyle(document.querySelector('p')).color,
        width: document.getElementById('own').naturalWidth,
        scripts: String(globalThis.isScriptLoaded),
        application: await attempt(() => parent.document.body),
        storage: await attempt(() => localStorage.length),
        file: await attempt(() => fetch('style.css')),
        network: await attempt(() => fetch('${outside.address}/fetch')),
        channel: await attempt(() => new Promise((resolve, reject) => {
          const socket = new WebSocket('ws://${host}')
          socket.onopen = resolve
          socket.onerror = reject
        })),
        window: await attempt(() => { if (!open('${outside.address}/window')) throw 0 }),
        top: await attempt(() => { top.location = '${outside.address}/top' }),
        saving: await attempt(() => {
          if (!dispatchEvent(new KeyboardEvent('keydown', { key: 's', ctrlKey: true, cancelable: true }))) throw 0
        }),
        leaving: await attempt(() => { setTimeout(() => { location = '${outside.address}/leaving' }) }),
      }, '*'))
    </script>`
  const address = await open({ path: join(here, 'docs', 'größe #1.html'), folder: here, text })
  expect(await show(address)).toEqual({
    text: '漢字',
    colour: 'rgb(1, 2, 3)',
    width: 30,
    scripts: 'true',
    application: 'refused',
    // The page has a storage of its own, which nobody else sees.
    storage: 'worked',
    file: 'refused',
    network: 'refused',
    channel: 'refused',
    window: 'refused',
    top: 'refused',
    // Ctrl+S would have the browser save the whole application as a page.
    saving: 'refused',
    leaving: 'worked',
  })
  await page.waitForTimeout(500)
  expect(visits).toEqual([])
  expect(new URL(page.url()).origin).toBe(origin)
  await outside.close()
})

test.each([
  ['this machine', false],
  ['a server', true],
])('the page reads parts of a file on %s, and nobody gets one that was not opened', async (_where, isFar) => {
  const folder = isFar ? server.session.workingFolder : here
  const inFolder = (name: string) =>
    isFar
      ? { path: posix.join(server.session.workingFolder, name), connectionId: server.session.sshConnectionId }
      : { path: join(folder, name) }
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, 'book.pdf'), '0123456789')
  await writeFile(join(folder, 'hidden'), 'secret')
  await mkdir(join(folder, 'inner'))
  await writeFile(join(folder, 'inner', 'page.html'), '')
  await symlink(join(folder, 'hidden'), join(folder, 'inner', 'link'))
  const address = await open(inFolder('book.pdf'))
  const read = (url: string, range = '') =>
    page.evaluate(
      async ([url, range]) => {
        const answer = await fetch(url, range ? { headers: { Range: range } } : {})
        return [answer.status, answer.headers.get('content-range'), await answer.text()]
      },
      [url, range] as const,
    )
  expect(await read(address)).toEqual([200, null, '0123456789'])
  expect(await read(address, 'bytes=2-4')).toEqual([206, 'bytes 2-4/10', '234'])
  expect(await read(address, 'bytes=-3')).toEqual([206, 'bytes 7-9/10', '789'])
  expect(await read(address, 'bytes=10-')).toEqual([416, 'bytes */10', ''])

  const inner = await open(inFolder('inner/page.html'))
  /** Asks this machine under the preview's host name, which only a browser can resolve. */
  const status = async (url: string) => {
    const { port, host, pathname } = new URL(url)
    const [answer] = await once(
      get({ host: '127.0.0.1', port, path: pathname, headers: { host } }),
      'response',
    )
    answer.resume()
    return answer.statusCode
  }
  expect(await status(inner)).toBe(200)
  for (const path of ['link', '..%2Fhidden', '%2e%2e%2fhidden', '', 'missing'])
    expect(await status(inner.replace('page.html', path)), path).toBe(404)
  await app.invoke('PreviewService.close', { address: inner })
  expect(await status(inner)).toBe(404)
})

test('the picture of the account, which lies outside, comes through the host', async () => {
  const outside = await listen(
    createServer((_request, response) => {
      response.writeHead(200, { 'Content-Type': 'image/svg+xml' }).end(PICTURE)
    }),
  )
  const window = await openWindow(browser, app.address)
  await window.evaluate((avatar) => {
    const user = { id: 'u1', email: 'ann@example.com', nickname: 'Ann', avatar, level: 3 }
    localStorage.setItem('zenthari-auth', JSON.stringify({ state: { user }, version: 0 }))
  }, `${outside.address}/ann`)
  await window.reload()
  const picture = window.getByRole('button', { name: 'Ann' }).locator('img')
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth), SOON).toBe(30)
  await outside.close()
})
