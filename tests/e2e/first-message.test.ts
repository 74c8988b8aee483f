import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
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
  model.setScript([{ text: 'Good ' }, { text: 'morning, ' }, { text: '世界.' }])
  const page = await openWindow(browser, app.address)

  await page.getByRole('button', { name: '模型：' }).click()
  await page.getByLabel('服务商名称').click()
  await page.getByRole('option', { name: '添加自定义服务商' }).click()
  await page.getByLabel('Base URL').fill(`${model.address}/v1`)
  await page.getByLabel('API Key').fill('secret-key')
  await page.getByLabel('模型 ID').fill('scripted')
  await page.getByRole('button', { name: '保存' }).click()

  await page.getByPlaceholder('输入消息').fill('Hello')
  await page.keyboard.press('Enter')
  await page.getByText('Good morning, 世界.').waitFor()
  expect(model.requests[0]).toMatchObject({
    headers: { authorization: 'Bearer secret-key' },
    body: { model: 'scripted', messages: [{ role: 'user', content: 'Hello' }] },
  })

  await page.close()
  app = await app.restart()
  const again = await openWindow(browser, app.address)
  await again.getByText('Good morning, 世界.').waitFor()
  await again.getByText('Hello').waitFor()
})
