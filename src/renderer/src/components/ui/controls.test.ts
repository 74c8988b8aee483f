import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSamplePage, type SamplePage } from '../../../../../tests/support/sample-page.ts'

let sample: SamplePage
let page: Page
beforeAll(async () => {
  sample = await openSamplePage()
  page = sample.page
})
afterAll(() => sample?.close())

test('a dialog that a menu has opened gives the focus back to the button of the menu', async () => {
  await sample.show('Layers')
  const opener = page.getByRole('button', { name: 'Conversation', exact: true })
  for (const [entry, role] of [
    [/^Rename/, 'dialog'],
    [/^Delete/, 'alertdialog'],
  ] as const) {
    await opener.press('Enter')
    await page.getByRole('menuitem', { name: entry }).press('Enter')
    await page.getByRole(role).waitFor()
    // More steps than the page remembers places.
    for (let step = 0; step < 15; step++) await page.keyboard.press('Tab')
    await page.keyboard.press('Escape')
    await page.getByRole(role).waitFor({ state: 'detached' })
    await expect.poll(() => opener.evaluate((button) => button === document.activeElement)).toBe(true)
  }
})
