import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SOON } from '#tests/support/soon.ts'
import { type ModelServer, startModelServer } from '../peers/model-server/model-server.ts'
import { type Application, startApplication } from '../support/application.ts'
import { openWindow, startBrowser } from '../support/browser.ts'

let browser: Browser
let model: ModelServer
let app: Application
beforeAll(async () => {
  ;[browser, model, app] = await Promise.all([startBrowser(), startModelServer(), startApplication()])
})
afterAll(() => Promise.all([browser.close(), model.close(), app.close()]))

test('a typed message reaches the model, and its answer is there after a restart', async () => {
  model.nameConversations('Greetings')
  model.setScript([{ text: 'Good ' }, { delay: 400 }, { text: 'morning, ' }, { text: '世界.' }])
  const page = await openWindow(browser, app.address)

  // No provider is set up yet, so a notice leads to the page for that.
  await page.getByPlaceholder('输入消息').fill('Hello')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: '配置服务商' }).click()
  await page.getByText('选择一个服务商开始配置').waitFor()
  await page.getByRole('button', { name: '添加自定义服务商' }).click()
  await page.getByLabel('服务商名称').and(page.locator(':focus')).fill('Ours')
  await page.getByLabel('API 代理地址').fill(`${model.address}/v1/chat/completions`)
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByRole('button', { name: 'Ours' }).click()
  await page.getByLabel('API Key').fill(' secret-key ')
  // The first provider that works is also the chosen one.
  await page.getByRole('button', { name: '获取模型列表' }).click()
  await page.getByText('会话现在使用 scripted-model。').waitFor()
  await page.getByRole('button', { name: '会话', exact: true }).click()

  // The second click comes when the answer has begun.
  await page.getByRole('button', { name: '开始' }).dblclick({ delay: 50 })
  await page.getByText('Good morning, 世界.').waitFor()
  expect(model.requests[0]).toMatchObject({
    headers: { authorization: 'Bearer secret-key' },
    body: { model: 'scripted-model', messages: [{ role: 'system' }, { role: 'user', content: 'Hello' }] },
  })

  await page.close()
  app = await app.restart()
  const again = await openWindow(browser, app.address)
  await again.getByText('Good morning, 世界.').waitFor()
  await again.getByText('Hello').waitFor()
})

test('nothing is sent while what was said before cannot be read', async () => {
  const page = await openWindow(browser, app.address)
  // Without a keyring, the API key was lost when the last host ended.
  await page.getByRole('button', { name: '请重新填写 Ours 的 API Key' }).click()
  await page.getByRole('button', { name: 'Ours' }).click()
  await page.getByLabel('API Key').fill('secret-key')
  const disk = new DatabaseSync(join(app.dataDir, 'data.db'), { timeout: 5000 })
  disk.exec('ALTER TABLE messages RENAME COLUMN sort_order TO unreadable')
  await page.reload()
  await page.getByRole('button', { name: '重试' }).waitFor()

  const field = page.getByPlaceholder('输入消息')
  await field.fill('And then?')
  const refused = page.waitForEvent('console', (line) => line.text().includes('Failed to load'))
  await field.press('Enter')
  await refused

  disk.exec('ALTER TABLE messages RENAME COLUMN unreadable TO sort_order')
  disk.close()
  expect(await field.inputValue()).toBe('And then?')
  await field.press('Enter')
  const [, request] = await model.received(2)
  expect(request?.body).toMatchObject({ messages: [{}, { content: 'Hello' }, {}, { content: 'And then?' }] })
  await page.close()
})

test('a window that takes over shows all that the other one has shown of an answer, and that it is not whole', async () => {
  const page = await openWindow(browser, app.address)
  const pieces = Array.from({ length: 200 }, (_, count) => [{ text: `${count} ` }, { delay: 30 }])
  model.setScript([...pieces.flat(), { wait: 'forever' }])
  await page.getByText('And then?').waitFor()
  await page.getByPlaceholder('输入消息').fill('Count')
  await page.keyboard.press('Enter')
  await page
    .getByText(/ 20 21 /)
    .last()
    .waitFor()
  const second = await openWindow(browser, app.address)
  await second.getByRole('button', { name: '仍在此继续' }).click()
  await page.getByText('Zenthari 已在另一个窗口中打开').waitFor()
  const shown = (
    await page
      .getByText(/ 20 21 /)
      .last()
      .innerText()
  ).trim()
  await second.getByText(shown).last().waitFor()
  await page.close()

  const interrupted = second.getByText('应用在回答完成前被关闭或重新加载')
  // Two answers were interrupted: this one, and the one before, when its window was closed.
  await expect.poll(() => interrupted.count(), SOON).toBe(2)
  model.setScript([{ text: 'All counted.' }])
  await second.getByPlaceholder('输入消息').fill('继续')
  await second.keyboard.press('Enter')
  await second.getByText('All counted.').waitFor()
  const goOn = { role: 'user', content: expect.stringMatching(/broke off.*继续$/s) }
  expect(model.requests.at(-1)?.body).toMatchObject({
    messages: expect.arrayContaining([
      { role: 'assistant', content: expect.stringContaining(' 20 21 ') },
      goOn,
    ]),
  })
  await second.reload()
  await second.getByText('All counted.').waitFor()
  expect(await interrupted.count()).toBe(2)
  await second.close()
})

test('a second window takes over, and the first one takes back, whatever dialog is open in it', async () => {
  const first = await openWindow(browser, app.address)
  await first.getByRole('textbox').waitFor()
  await first.keyboard.press('Control+/')
  await first.getByRole('dialog').waitFor()
  const second = await openWindow(browser, app.address)
  await first.getByRole('button', { name: '在此继续' }).and(first.locator(':focus')).click()
  await second.getByText('Zenthari 已在另一个窗口中打开').waitFor()
  await first.getByPlaceholder('输入消息').waitFor()
})

test('unsent text stays with its conversation, also where a part of the page comes only at the second try', async () => {
  const page = await openWindow(browser, app.address)
  const field = page.getByPlaceholder('输入消息')
  const first = page.getByRole('button', { name: 'Greetings' })
  await first.and(page.locator('[aria-current=true]')).waitFor()
  await field.fill('unsent')
  await page.getByRole('button', { name: '新建会话' }).click()
  await expect.poll(() => field.inputValue()).toBe('')
  await first.click()
  await expect.poll(() => field.inputValue()).toBe('unsent')

  const part = '**/assets/conversation-*.js'
  await page.route(part, (request) => request.abort())
  await page.reload()
  const tryAgain = page.getByRole('button', { name: '重试' })
  await tryAgain.waitFor()
  await page.unroute(part)
  await tryAgain.click()
  await expect.poll(() => field.inputValue()).toBe('unsent')
})

test('a window says so when the application behind it has gone', async () => {
  const page = await openWindow(browser, app.address)
  // The host may die before the page is whole.
  app.process.kill('SIGKILL')
  await page.getByText('Zenthari 已停止运行').waitFor()
})
