import { createServer } from 'node:http'
import { json } from 'node:stream/consumers'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from '../support/application.ts'
import { composerOf, openWindow, startBrowser } from '../support/browser.ts'
import { listen, type OpenServer } from '../support/listen.ts'

const requests: unknown[] = []
const service = createServer(async (request, response) => {
  const body = await json(request)
  requests.push([request.url, body])
  const isRight = request.url?.endsWith('send-code') || (body as { code?: string }).code === '123456'
  const user = { id: '1', email: 'kim@example.com', nickname: 'Kim', avatar: '' }
  response.end(
    JSON.stringify(isRight ? { success: true, token: 't', user } : { success: false, error: '验证码错误' }),
  )
})

let opened: OpenServer
let browser: Browser
let app: Application
let page: Page
beforeAll(async () => {
  opened = await listen(service)
  const settings = { accountServiceUrl: opened.address }
  ;[browser, app] = await Promise.all([
    startBrowser(),
    startApplication({ files: { 'settings.json': JSON.stringify(settings) } }),
  ])
  page = await openWindow(browser, app.address)
})
afterAll(() => Promise.all([browser.close(), app.close(), opened.close()]))

test('signing in by e-mail and code', async () => {
  const dialog = page.getByRole('dialog', { name: '登录', exact: true })
  await page.locator('.window-title-bar').getByRole('button').first().hover()
  // Puts the focus into the composer, where it is on a page that has just been loaded.
  await composerOf(page).focus()
  await page.getByRole('button', { name: '登录', exact: true }).click()
  const email = dialog.getByLabel('邮箱地址')
  await email.fill('kim@example')
  await email.press('Enter')
  await page.getByText('邮箱格式不正确').waitFor()
  await email.fill('kim@example.com')
  await email.press('Enter')
  await dialog.getByRole('button', { name: /^\d\ds$/ }).waitFor()

  const code = dialog.getByLabel('验证码')
  await code.fill('12a34')
  await code.press('Enter')
  await page.getByText('验证码错误').waitFor()
  await code.fill('12 34 56 7')
  await dialog.getByRole('button', { name: '登录', exact: true }).click()
  await dialog.waitFor({ state: 'detached' })
  expect(requests).toEqual([
    ['/auth/send-code', { email: 'kim@example.com' }],
    ['/auth/login', { email: 'kim@example.com', code: '1234' }],
    ['/auth/login', { email: 'kim@example.com', code: '123456' }],
  ])
})
