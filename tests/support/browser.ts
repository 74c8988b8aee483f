import { type Browser, chromium, type Page } from 'playwright-core'
import { findBrowser } from '#main/desktop/browser/find-browser.ts'

export function startBrowser(): Promise<Browser> {
  return chromium.launch({ executablePath: findBrowser() })
}

/** A fresh window on the application. An error that the page does not handle fails the test. */
export async function openWindow(browser: Browser, address: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  // Below the tests' own limit, so that a failure names what was waited for.
  page.setDefaultTimeout(25_000)
  page.on('pageerror', (error) => {
    throw error
  })
  await page.goto(address)
  return page
}
