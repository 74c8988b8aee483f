import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startApplication } from '../support/application.ts'
import { type Display, startDisplay } from '../support/display.ts'
import { endProcess } from '../support/end-process.ts'
import { type Panel, startPanel } from '../support/panel.ts'
import { SOON } from '../support/soon.ts'
import { startInWindow, type WindowedApplication } from '../support/window.ts'

let display: Display
let panel: Panel
let home: string
let app: WindowedApplication

beforeAll(async () => {
  ;[display, panel] = await Promise.all([startDisplay(), startPanel()])
  home = await mkdtemp(join(tmpdir(), 'zenthari-tray-'))
  const before = await startApplication({ home })
  // The job has no model, so that it has to tell its user about it.
  const job = {
    name: 'Call the harbour',
    prompt: 'Remind me',
    madeBy: 'owner' as const,
    schedule: { kind: 'every' as const, every: 2000 },
  }
  await before.invoke('CronScheduler.addJob', job)
  await endProcess(before.process)
  await panel.leave()
  app = await startInWindow(home, { DISPLAY: display.name, DBUS_SESSION_BUS_ADDRESS: panel.address })
})
afterAll(async () => {
  app.process.kill('SIGKILL')
  await Promise.all([display.close(), panel.close()])
  await rm(home, { recursive: true, force: true, maxRetries: 5 })
})

const isVisible = async () => (await display.windows()).includes('Zenthari')

test('where no panel shows the icon yet, or any more, closing minimizes the window', async () => {
  const page = await app.page()
  const session = await page.context().newCDPSession(page)
  const state = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState
  for (const isAgain of [false, true]) {
    if (isAgain) await panel.leave()
    await expect.poll(isVisible, SOON).toBe(true)
    await display.press('alt+F4')
    await expect.poll(state, SOON).toBe('minimized')
    await panel.comeBack()
    const menu = await panel.bus.proxy(await panel.icon, '/MenuBar')
    await menu.Event(1, 'clicked', ['i', 0], 0)
    await expect.poll(state, SOON).toBe('normal')
  }
})

test('the tray icon brings a hidden window back and quits the application', async () => {
  const destination = await panel.icon
  const item = await panel.bus.proxy(destination, '/StatusNotifierItem')
  const { Title, ToolTip, IconPixmap } = await item.$props.$all()
  const [[width, height, pixels]] = IconPixmap as [[number, number, Buffer]]
  expect({
    Title,
    ToolTip,
    width,
    height,
    middle: pixels.readUInt32BE((24 * 48 + 24) * 4).toString(16),
  }).toEqual({
    Title: 'Zenthari',
    ToolTip: ['', [], 'Zenthari', ''],
    width: 48,
    height: 48,
    middle: 'ffffffff',
  })

  const menu = await panel.bus.proxy(destination, '/MenuBar')
  const readMenu = async () => {
    const [, [, , entries]] = await menu.GetLayout(0, -1, [])
    return entries
  }
  const named = (show: string, exit: string) => [
    [1, { label: show }, []],
    [2, { type: 'separator' }, []],
    [3, { label: exit }, []],
  ]
  // The menu is in the language of the window, and changes as soon as the user chooses another one.
  await expect.poll(readMenu, SOON).toEqual(named('显示窗口', '退出'))
  const redrawn = Promise.withResolvers<void>()
  await menu.$watch('LayoutUpdated', () => redrawn.resolve())
  const page = await app.page()
  await page.keyboard.press('Control+,')
  await page.getByRole('combobox', { name: 'Language' }).click()
  await page.getByRole('option', { name: 'English' }).click()
  await redrawn.promise
  expect(await readMenu()).toEqual(named('Show App', 'Exit'))

  await vi.waitFor(async () => expect(await isVisible()).toBe(true), SOON)
  await display.press('alt+F4')
  await vi.waitFor(async () => expect(await isVisible()).toBe(false), SOON)
  // What a job has to say reaches the user also while the window is hidden.
  await page.evaluate(() => {
    const System = Notification
    globalThis.Notification = class extends System {
      constructor(title: string, options?: NotificationOptions) {
        super(title, options)
        Object.assign(globalThis, { shown: this })
      }
    }
  })
  const shown = await page.waitForFunction(() => Reflect.get(globalThis, 'shown') as Notification | undefined)
  expect(await shown.evaluate((notice) => notice?.title)).toBe('Call the harbour')
  await shown.evaluate((notice) => notice?.dispatchEvent(new Event('click')))
  await vi.waitFor(async () => expect(await isVisible()).toBe(true), SOON)
  await display.press('alt+F4')
  await vi.waitFor(async () => expect(await isVisible()).toBe(false), SOON)

  const click = (id: number) => menu.Event(id, 'clicked', ['i', 0], 0)
  await click(1)
  await vi.waitFor(async () => expect(await isVisible()).toBe(true), SOON)
  await click(3)
  expect(await app.ended).toBe(0)
})
