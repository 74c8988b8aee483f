/** The application in its real window, as it stands on a user's desktop. */
import { execFile } from 'node:child_process'
import { chown, mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { OFFERED_FILES, RELOAD_WISH } from '#shared/services/main-window.ts'
import { findBrowser } from '../../resources/skills-shared/find-browser.mjs'
import { connect, ENTRY } from '../support/application.ts'
import { composerOf } from '../support/browser.ts'
import { copyApplication } from '../support/copied-application.ts'
import { type Display, startDisplay } from '../support/display.ts'
import { listen } from '../support/listen.ts'
import { AS_MAC } from '../support/mac.ts'
import { SOON } from '../support/soon.ts'
import { processesOf, startInWindow, type WindowedApplication } from '../support/window.ts'

const SKILLS = fileURLToPath(new URL('../../resources/skills', import.meta.url))
const ICON = fileURLToPath(new URL('../../resources/icon.png', import.meta.url))
const NOBODY = 65534
let display: Display
let home: string
/** Lists what the user's programs were asked to open. */
let opened: string
let app: WindowedApplication

beforeAll(async () => {
  display = await startDisplay()
  home = await mkdtemp(join(tmpdir(), 'zenthari-window-'))
  opened = join(home, 'opened')
  await writeFile(join(home, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${opened}'\n`, { mode: 0o755 })
  app = await startInWindow(home, { DISPLAY: display.name, PATH: `${home}:${process.env.PATH}` })
})
afterAll(async () => {
  app.process.kill('SIGKILL')
  await display.close()
  await rm(home, { recursive: true, force: true, maxRetries: 5 })
})

const isVisible = async () => (await display.windows()).includes('Zenthari')
const seeWindow = (visible: boolean) => vi.waitFor(async () => expect(await isVisible()).toBe(visible), SOON)
const crashLog = async () => {
  const file = join(home, '.Zenthari', 'logs', `crash-${new Date().toISOString().slice(0, 10)}.log`)
  return (await readFile(file, 'utf8'))
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))
}

test('closing the window only hides it, and a second start brings the same page back', async () => {
  const page = await app.page()
  await page.evaluate(() => Object.assign(globalThis, { mark: 'same page' }))
  await seeWindow(true)
  await display.press('alt+F4')
  await seeWindow(false)

  const second = await new Promise<string>((resolve, reject) => {
    const env = { ...process.env, HOME: home, DISPLAY: display.name }
    execFile(process.execPath, [ENTRY], { env }, (error, output) => (error ? reject(error) : resolve(output)))
  })
  expect(second).toBe('Zenthari is already running; its window is shown.\n')
  await seeWindow(true)
  expect(await page.evaluate(() => Reflect.get(globalThis, 'mark'))).toBe('same page')
})

test('the page stays in its window, and addresses it leads to open in the programs of the user', async () => {
  const visits: string[] = []
  const elsewhere = createServer((request, response) => {
    visits.push(request.url ?? '')
    response.end()
  })
  const { address: other, close } = await listen(elsewhere)
  const page = await app.page()
  const follow = (href: string, target = '') =>
    page.evaluate((link) => Object.assign(document.createElement('a'), link).click(), { href, target })
  const expectOpened = (...addresses: string[]) =>
    vi.waitFor(
      async () => expect((await readFile(opened, 'utf8')).trim().split('\n')).toEqual(addresses),
      SOON,
    )

  await page.evaluate((address) => {
    const refresh = Object.assign(document.createElement('meta'), { content: `0;url=${address}/refresh` })
    refresh.httpEquiv = 'refresh'
    const picture = Object.assign(document.createElement('img'), { src: `${address}/picture` })
    const frame = Object.assign(document.createElement('iframe'), { src: `${address}/frame` })
    document.head.append(refresh)
    document.body.append(picture, frame)
  }, other)
  await page.waitForTimeout(500)
  await follow('other-program:run')
  await follow(`${other}/link`)
  await expectOpened(`${other}/link`)
  await follow('mailto:someone@example.com', '_blank')
  await expectOpened(`${other}/link`, 'mailto:someone@example.com')
  await page.evaluate((address) => void window.open(address), `${other}/window`)
  await expectOpened(`${other}/link`, 'mailto:someone@example.com', `${other}/window`)
  expect(visits).toEqual([])
  expect(await page.evaluate(() => Reflect.get(globalThis, 'mark'))).toBe('same page')
  await close()
})

test('no command line, which other users of the machine can read, gives the key away', async () => {
  const page = await app.page()
  const key = await page.evaluate(() => sessionStorage.getItem('zenthari-key'))
  expect(key).toMatch(/^[\w-]{32}$/)
  expect((await processesOf(home)).join('\n')).not.toContain(key)
})

test('the browser asks the page before it loads it again, and has its menu only where it edits', async () => {
  const page = await app.page()
  const menus = await page.evaluate(() => {
    const show = (element: Element, { left, top }: DOMRect) =>
      element.dispatchEvent(
        new MouseEvent('contextmenu', {
          bubbles: true,
          cancelable: true,
          clientX: left + 1,
          clientY: top + 1,
        }),
      )
    const field = document.querySelector('textarea') as Element
    const text = document.querySelector('h1, h2') as Element
    const place = text.getBoundingClientRect()
    const before = show(text, place)
    getSelection()?.selectAllChildren(text)
    const found = {
      field: show(field, field.getBoundingClientRect()),
      before,
      // A key opens the menu at a rounded place, which may lie beside the text.
      selected: show(text, new DOMRect(place.left - 2, place.top)),
      elsewhere: show(document.querySelector('button') as Element, new DOMRect()),
    }
    getSelection()?.empty()
    return found
  })
  expect(menus).toEqual({ field: true, before: false, selected: true, elsewhere: false })

  const devTools = await page.context().newCDPSession(page)
  const mark = () => page.evaluate(() => Reflect.get(globalThis, 'mark')).catch(() => 'leaving')
  await page.evaluate((wish) => {
    addEventListener(wish, () => sessionStorage.setItem('asked', 'yes'))
  }, RELOAD_WISH)
  // Loads the page again as the browser's menu does, or a key that the page does not hear of.
  void devTools.send('Page.reload').catch(() => undefined)
  await expect.poll(mark, SOON).toBeUndefined()
  await composerOf(page).waitFor()
  expect(await page.evaluate(() => sessionStorage.getItem('asked'))).toBe('yes')
})

test('the page can size its window, search outside, copy a picture and learn where a dropped file lies', async () => {
  const page = await app.page()
  const key = await page.evaluate(() => sessionStorage.getItem('zenthari-key'))
  const host = connect(`${new URL(page.url()).origin}/#key=${key}`)
  try {
    const states: boolean[] = []
    host.on('MainWindow.maximizedChanged', (isMaximized) => states.push(isMaximized))
    await host.invoke('MainWindow.toggleMaximize')
    await vi.waitFor(() => expect(states).toEqual([true]), SOON)
    expect(await host.invoke('MainWindow.isMaximized')).toBe(true)
    await host.invoke('MainWindow.toggleMaximize')
    await vi.waitFor(() => expect(states).toEqual([true, false]), SOON)

    const search = { query: 'a b', provider: 'baidu' }
    const address = 'https://www.baidu.com/s?wd=a%20b'
    const answer = await host.invoke('WebSearchService.search', search)
    expect(answer).toMatchObject({ results: [{ url: address }], totalResults: 1 })
    expect(await readFile(opened, 'utf8')).toContain(address)

    const devTools = await page.context().newCDPSession(page)
    const { windowId } = await devTools.send('Browser.getWindowForTarget')
    await devTools.send('Browser.setWindowBounds', { windowId, bounds: { width: 500, height: 400 } })
    await vi.waitFor(async () => {
      const { bounds } = await devTools.send('Browser.getWindowBounds', { windowId })
      expect(bounds).toMatchObject({ width: 900, height: 600 })
    }, SOON)

    const data = (await readFile(ICON)).toString('base64')
    expect(await host.invoke('ClipboardService.writeImage', { data })).toEqual({ success: true })
    expect(await host.invoke('ClipboardService.writeImage', { data: 'AAAA' })).toMatchObject({
      success: false,
    })

    const file = join(home, 'a dropped file.txt')
    await writeFile(file, '')
    await page.evaluate((offers) => {
      const offered = new Map([['made', new File(['text'], 'made.txt')]])
      Object.assign(globalThis, { [offers]: offered })
      const take = (event: DragEvent) => {
        event.preventDefault()
        event.stopPropagation()
        const [dropped] = event.dataTransfer?.files ?? []
        if (dropped) offered.set('dropped', dropped)
      }
      addEventListener('dragover', take, true)
      addEventListener('drop', take, true)
    }, OFFERED_FILES)
    const drag = { items: [], files: [file], dragOperationsMask: 1 }
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await devTools.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data: drag })
    expect(await host.invoke('MainWindow.getFilePath', { offer: 'dropped' })).toBe(file)
    expect(await host.invoke('MainWindow.getFilePath', { offer: 'made' })).toBeNull()
    expect(await host.invoke('MainWindow.getFilePath', { offer: 'unknown' })).toBeNull()
  } finally {
    host.close()
  }
})

test('a page or browser that dies is recorded and comes back', async () => {
  const devTools = await (await app.page()).context().browser()?.newBrowserCDPSession()
  const processes = await devTools?.send('SystemInfo.getProcessInfo')
  for (const { type, id } of processes?.processInfo ?? [])
    if (type === 'renderer') process.kill(id, 'SIGKILL')
  await vi.waitFor(async () => {
    const page = await app.page()
    expect(await page.evaluate(() => Reflect.get(globalThis, 'mark'))).toBeUndefined()
  }, SOON)

  for (const { type, id } of processes?.processInfo ?? []) if (type === 'browser') process.kill(id, 'SIGKILL')
  await vi.waitFor(async () => expect((await crashLog()).length).toBe(3), SOON)
  await app.page()
  await seeWindow(true)
  expect((await crashLog()).map(({ event, payload }) => ({ event, payload }))).toMatchObject([
    { event: 'app_started', payload: { crashLogDir: join(home, '.Zenthari', 'logs') } },
    { event: 'window_render_process_gone', payload: { details: { reason: 'killed' } } },
    { event: 'app_child_process_gone', payload: { details: { signal: 'SIGKILL' } } },
  ])
})

test('a killed host takes its window along; quitting saves what the page still sends and leaves no process', async () => {
  app.process.kill('SIGKILL')
  app = await startInWindow(home, { DISPLAY: display.name })
  const page = await app.page()
  await page.addInitScript(() => {
    const { send } = WebSocket.prototype
    WebSocket.prototype.send = function (frame) {
      Object.assign(globalThis, { channel: this })
      send.call(this, frame)
    }
  })
  await page.reload()
  // The composer appears only after the channel was opened.
  await composerOf(page).waitFor()
  await page.evaluate(() => {
    addEventListener('pagehide', () => {
      const socket = Reflect.get(globalThis, 'channel') as WebSocket
      for (let count = 1; count <= 50; count++) {
        const args = { key: 'farewell', value: count }
        socket.send(JSON.stringify({ value: { name: 'SettingsFile.set', args } }))
      }
    })
  })
  app.process.kill('SIGINT')
  expect(await app.ended).toBe(0)
  expect(JSON.parse(await readFile(join(home, '.Zenthari', 'settings.json'), 'utf8'))).toMatchObject({
    farewell: 50,
  })
  // The shell that watches over the commands of the host ends a moment after it.
  await expect.poll(() => processesOf(home), SOON).toEqual([])
})

test('whoever installed the application, and has no tray icon, is asked by its window whether to exit', async () => {
  // On a display of its own, the window is sure to get the keys that are pressed.
  const [copy, screen] = await Promise.all([copyApplication(), startDisplay()])
  await copy.markInstalled()
  const ownHome = await mkdtemp(join(tmpdir(), 'zenthari-window-'))
  const installed = await startInWindow(ownHome, { DISPLAY: screen.name }, [process.execPath, copy.entry])
  onTestFinished(async () => {
    installed.process.kill('SIGKILL')
    await Promise.all([
      screen.close(),
      copy.remove(),
      rm(ownHome, { recursive: true, force: true, maxRetries: 5 }),
    ])
  })
  const page = await installed.page()
  const question = page.getByRole('alertdialog')
  const close = async () => {
    await page.bringToFront()
    // A window that is still opening would close before its page can ask.
    await page.waitForTimeout(1000)
    await vi.waitFor(async () => {
      // Until the display has given the window the keyboard, nobody hears the keys.
      await screen.press('alt+F4')
      await question.waitFor({ timeout: 5000 })
    }, SOON)
  }
  await close()
  await question.getByRole('button', { name: '继续工作' }).click()
  await question.waitFor({ state: 'detached' })
  expect(installed.process.exitCode).toBeNull()
  // A first start copies the skills. An exit meanwhile would cut that off, and have no exit code.
  const copied = join(ownHome, '.Zenthari', 'builtin-skills.json')
  const skills = await readdir(SKILLS)
  await vi.waitFor(async () => {
    expect(Object.keys(JSON.parse(await readFile(copied, 'utf8')))).toHaveLength(skills.length)
  }, SOON)
  await close()
  await question.getByRole('button', { name: '退出' }).click()
  expect(await installed.ended).toBe(0)
})

test('the browser neither warns an ordinary user in a bar of its own, nor keeps the keys that they type', async () => {
  const [screen, ownHome] = await Promise.all([startDisplay(), mkdtemp(join(tmpdir(), 'zenthari-window-'))])
  const start: [string, ...string[]] = [process.execPath, ENTRY]
  // Root's browser is started without its warning bars, so another user has to start it here.
  if (process.getuid?.() === 0) {
    await chown(ownHome, NOBODY, NOBODY)
    start.unshift('setpriv', `--reuid=${NOBODY}`, `--regid=${NOBODY}`, '--clear-groups')
  }
  const usual = await startInWindow(ownHome, { DISPLAY: screen.name }, start)
  onTestFinished(async () => {
    usual.process.kill('SIGKILL')
    await screen.close()
    await rm(ownHome, { recursive: true, force: true, maxRetries: 5 })
  })
  const page = await usual.page()
  await page.getByText('尚未配置 AI 服务商').click()
  await page.getByRole('button', { name: 'Anthropic', exact: true }).click()
  await page.getByLabel('API Key').pressSequentially('sk-0123456789')
  await page.keyboard.press('Control+n')
  await composerOf(page).waitFor()
  // After a key was typed, the browser takes a successful request for a login.
  await page.evaluate(async () => (await fetch('/')).text())
  await page.waitForTimeout(1000)
  expect(await page.evaluate(() => outerHeight - innerHeight)).toBe(0)
  usual.process.kill('SIGTERM')
  await usual.ended
  const logins = new DatabaseSync(join(ownHome, '.config/Zenthari/session-data/Default/Login Data'))
  // This table counts how often the browser has offered to keep a password.
  expect(logins.prepare('SELECT origin_domain FROM stats').all()).toEqual([])
  logins.close()
})

test('what a Mac brings to the browser of the window goes on to the own one of the user, and never back', async () => {
  const [screen, ownHome] = await Promise.all([startDisplay(), mkdtemp(join(tmpdir(), 'zenthari-window-'))])
  const appData = join(ownHome, 'Library', 'Application Support')
  await Promise.all([
    mkdir(appData, { recursive: true }),
    mkdir(join(ownHome, '.config', 'Zenthari'), { recursive: true }),
  ])
  await symlink(join(ownHome, '.config', 'Zenthari'), join(appData, 'Zenthari'))
  const log = join(ownHome, 'opened')
  const real = `"${findBrowser()}" --no-sandbox`
  const addProgram = (name: string, script: string) =>
    writeFile(join(ownHome, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  // Stands in for the Mac's `open`: the system knows one running program of each kind, and hands it every address.
  await addProgram(
    'open',
    `echo "system $1" >> '${log}'; exec ${real} --user-data-dir='${appData}/Zenthari/session-data' "$1"`,
  )
  await addProgram(
    'chrome',
    `case "$*" in *--user-data-dir=*) exec ${real} --remote-debugging-port=0 "$@";; esac; echo "own $*" >> '${log}'`,
  )
  const onMac = await startInWindow(ownHome, {
    ...AS_MAC,
    DISPLAY: screen.name,
    PATH: `${ownHome}:${process.env.PATH}`,
    CHROMIUM_PATH: join(ownHome, 'chrome'),
  })
  onTestFinished(async () => {
    onMac.process.kill('SIGKILL')
    await screen.close()
    await rm(ownHome, { recursive: true, force: true, maxRetries: 5 })
  })
  const page = await onMac.page()
  const expected: string[] = []
  for (const address of ['http://127.0.0.1:9/first', 'http://127.0.0.1:9/second']) {
    await page.evaluate((address) => void window.open(address), address)
    expected.push(`system ${address}`, `own ${address}`)
    await vi.waitFor(
      async () => expect((await readFile(log, 'utf8')).trim().split('\n')).toEqual(expected),
      SOON,
    )
  }
})
