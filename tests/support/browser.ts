import { type Browser, chromium, type Page } from 'playwright-core'
import { COMPOSER_FIELD } from '#renderer/components/chat/composer/composer-field.ts'
import { OWN_WINDOW } from '#shared/services/main-window.ts'
import { findBrowser } from '../../resources/skills-shared/find-browser.mjs'

export function startBrowser(): Promise<Browser> {
  return chromium.launch({ executablePath: findBrowser() })
}

/**
 * Opens the page in a new window, marked as the application's own unless the browser is to be an ordinary one. An error that
 * the page does not handle fails the test.
 */
export async function openWindow(browser: Browser, address: string, isOrdinary = false): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  if (!isOrdinary) await page.addInitScript((mark) => Object.assign(globalThis, { [mark]: true }), OWN_WINDOW)
  // This limit is shorter than the tests' own, so that a failure names what was waited for.
  page.setDefaultTimeout(45_000)
  page.on('pageerror', (error) => {
    throw error
  })
  await page.goto(address)
  return page
}

/** The field in which a message is written, by its name: the window may have other fields before it. */
export const composerOf = (page: Page) => page.locator(`textarea[name=${COMPOSER_FIELD}]`)

/** Sends a message as a user does, who sees that it has left the field before writing the next one. */
export async function sendMessage(page: Page, text: string): Promise<void> {
  const field = composerOf(page)
  await field.fill(text)
  await field.press('Enter')
  await field.and(page.locator(':placeholder-shown')).waitFor()
}
