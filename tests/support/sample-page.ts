/**
 * The page that shows all controls, in a real browser and against the real host: for tests of what only a
 * browser does, such as focus, keys and input methods.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { build, preview } from 'vite'
import { test as testAnywhere } from 'vitest'
import { findBrowser } from '../../resources/skills-shared/find-browser.mjs'
import { type Application, startApplication } from './application.ts'
import { openWindow, startBrowser } from './browser.ts'

const SAMPLE = 'src/sample/index.html'

/** Skips tests in Wine, which has no browser. */
export const test = testAnywhere.runIf(process.platform !== 'win32' || findBrowser())

export interface SamplePage {
  page: Page
  home: Application['home']
  /** Loads the page afresh, on one of its tabs. */
  show(tab: string): Promise<void>
  close(): Promise<void>
}

export async function openSamplePage(): Promise<SamplePage> {
  const outDir = await mkdtemp(join(tmpdir(), 'zenthari-sample-'))
  const input = fileURLToPath(new URL(`../../src/renderer/${SAMPLE}`, import.meta.url))
  await build({ logLevel: 'error', build: { outDir, emptyOutDir: true, rolldownOptions: { input } } })
  const files = await preview({
    logLevel: 'error',
    build: { outDir },
    preview: { host: '127.0.0.1', port: 0 },
  })
  const [fileServer = ''] = files.resolvedUrls?.local ?? []
  const app = await startApplication({ env: { ZENTHARI_DEV_SERVER: fileServer } })
  const { origin, hash } = new URL(app.address)
  const address = `${origin}/${SAMPLE}${hash}`
  const browser = await startBrowser()
  const page = await openWindow(browser, 'about:blank')

  return {
    page,
    home: app.home,
    async show(tab) {
      // Leaves the page first: an address that differs only behind its "#" would not be loaded again.
      await page.goto('about:blank')
      await page.goto(address)
      await page.getByRole('radio', { name: 'English' }).check({ force: true })
      await page.getByRole('tab', { name: tab }).click()
    },
    async close() {
      await browser.close()
      await app.close()
      await files.close()
      await rm(outDir, { recursive: true, force: true })
    },
  }
}
