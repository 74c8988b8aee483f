import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from '../support/application.ts'
import { openWindow, startBrowser } from '../support/browser.ts'

let browser: Browser
let app: Application
let page: Page
beforeAll(async () => {
  ;[browser, app] = await Promise.all([startBrowser(), startApplication()])
  for (const id of ['first', 'second', 'third']) {
    const times = { createdAt: 1, updatedAt: 1 }
    await app.invoke('DbService.createSession', { id, title: id, mode: 'chat', ...times })
  }
  page = await openWindow(browser, app.address)
  await list().nth(2).waitFor()
})
afterAll(() => Promise.all([browser.close(), app.close()]))

const list = () => page.getByRole('navigation', { name: '会话列表' }).getByRole('listitem')

test('keys copy and delete conversations, and each question can be declined', async () => {
  await page.keyboard.press('Control+d')
  await expect.poll(() => list().count()).toBe(4)
  await page.keyboard.press('Control+2')
  await page.getByRole('radio', { name: '创作', checked: true }).waitFor()

  await page.keyboard.press('Control+Shift+Delete')
  await page.getByRole('alertdialog', { name: '4' }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('textbox').and(page.locator(':focus')).waitFor()
  expect(await list().count()).toBe(4)
})

test('on the home page keys and switches are for the conversation that begins there', async () => {
  const mode = (name: string) => page.getByRole('radio', { name, checked: true }).waitFor()
  await page.keyboard.press('Control+n')
  await page.getByRole('heading', { name: '开始创作会话' }).waitFor()
  await page.getByRole('main').getByText('对话', { exact: true }).click()
  await page.keyboard.press('Control+d')
  await page.keyboard.press('Control+l')
  await page.keyboard.press('Control+k')
  await page.getByRole('option', { name: '新建会话' }).waitFor()
  expect(await page.getByRole('option', { name: '删除当前会话' }).count()).toBe(0)
  await page.keyboard.press('Escape')

  await list().filter({ hasText: '副本' }).getByRole('button').click()
  await mode('创作')
  expect(await list().count()).toBe(4)
  await page.getByRole('main').getByText('对话', { exact: true }).click()
  await page.keyboard.press('Control+ArrowDown')
  await page.keyboard.press('Control+ArrowUp')
  await mode('对话')
})

test('the dialog of shortcuts keeps them from what lies behind it, and gives the focus back', async () => {
  const count = await list().count()
  await page.keyboard.press('Control+/')
  await page.getByRole('dialog').getByText('Ctrl+Shift+D', { exact: true }).waitFor()
  await page.keyboard.press('Control+d')
  await page.keyboard.press('Control+b')
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(await list().count()).toBe(count)
  await page.getByRole('textbox').and(page.locator(':focus')).waitFor()
})

test('the key that hides and shows the list takes no focus along', async () => {
  await list().first().getByRole('button').focus()
  await page.keyboard.press('Control+b')
  await page.getByRole('button', { name: '展开侧边栏' }).and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Control+b')
  // The focus stays somewhere in the window: on the same row, if its element still exists.
  await page.locator('.window :focus').waitFor()
})

test('in a narrow window the list lies over the page until something is chosen', async () => {
  const width = async () => (await page.getByRole('main').boundingBox())?.width
  await page.setViewportSize({ width: 900, height: 700 })
  await list().first().waitFor({ state: 'detached' })
  await page.getByRole('button', { name: '展开侧边栏' }).click()
  await list().first().waitFor()
  await expect.poll(width).toBe(835)
  await list().last().getByRole('button').click()
  await list().first().waitFor({ state: 'detached' })

  await page.keyboard.press('Control+b')
  await list().first().waitFor()
  await page.keyboard.press('Escape')
  await list().first().waitFor({ state: 'detached' })
  // The notice stands at the top, and not over the field and the end of the last answer.
  await page.keyboard.press('Control+p')
  const notice = page.getByText('已置顶')
  await notice.waitFor()
  await expect.poll(async () => (await notice.boundingBox())?.y).toBeLessThan(80)
  await page.setViewportSize({ width: 1280, height: 800 })
  await list().first().waitFor()
})

test('the window opens with all that stands beside its conversation', async () => {
  await list().first().getByRole('button').click()
  await page.keyboard.press('Control+2')
  await page.getByRole('complementary').waitFor()
  await page.addInitScript(() => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector('textarea')) return
      observer.disconnect()
      window.name = document.querySelector('aside') ? 'whole' : 'in parts'
    })
    observer.observe(document, { childList: true, subtree: true })
  })
  await page.reload()
  await page.getByRole('textbox').first().waitFor()
  expect(await page.evaluate(() => window.name)).toBe('whole')
})

test('another conversation stands in its place from its first moment on', async () => {
  const panel = page.getByRole('complementary')
  await list().first().getByRole('button').click()
  await page.keyboard.press('Control+2')
  await expect.poll(async () => (await page.getByRole('main').boundingBox())?.width).toBe(551)
  await page.evaluate(() => {
    const widths = new Set<number | undefined>()
    requestAnimationFrame(function note() {
      widths.add(document.querySelector('main')?.offsetWidth)
      window.name = [...widths].join()
      requestAnimationFrame(note)
    })
  })
  // The last conversation is in another mode, which has no panel.
  await list().last().getByRole('button').click()
  await panel.waitFor({ state: 'detached' })
  await list().first().getByRole('button').click()
  await panel.waitFor()
  expect((await page.evaluate(() => window.name)).split(',')).toHaveLength(2)
})
