/*
 * Drives the controls in a browser page through Playwright and checks where the focus goes, which
 * keys and clicks answer a dialog, and how notices and a searched list behave. One page serves all
 * tests, so what a test changes on it, such as the window size, has to be put back. Each test
 * starts from `sample.show('Layers')`. The helpers hold locators, which look their element up at
 * each use, and what settles late is polled within `SOON`.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect } from 'vitest'
import { openSamplePage, type SamplePage, test } from '#tests/support/sample-page.ts'
import { SOON } from '#tests/support/soon.ts'

let sample: SamplePage
let page: Page
beforeAll(async () => {
  sample = await openSamplePage()
  page = sample.page
})
// `sample` is still undefined when opening it has failed, and the teardown must not add an error
// of its own.
afterAll(() => sample?.close())
beforeEach(() => sample.show('Layers'))

/**
 * Without `exact`, a part of a longer name would match too, in upper or lower case.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const dialog = () => page.getByRole('dialog')
/**
 * Within a poll the key is pressed again at each attempt, so `Tab` walks on until it reaches
 * `target`.
 */
const press = async (key: string, target: Locator) => {
  await page.keyboard.press(key)
  return hasFocus(target)
}
const hasFocus = (element: Locator) => element.evaluate((found) => found === document.activeElement)

test('a dialog that a menu has opened gives the focus back to the button of the menu', async () => {
  const opener = button('Conversation')
  for (const [entry, role] of [
    [/^Rename/, 'dialog'],
    [/^Delete/, 'alertdialog'],
  ] as const) {
    await opener.press('Enter')
    await page.getByRole('menuitem', { name: entry }).press('Enter')
    await page.getByRole(role).waitFor()
    // Moves the focus more often than the page remembers.
    for (let step = 0; step < 15; step++) await page.keyboard.press('Tab')
    // Fifteen steps push the opener out of the twelve places remembered, so the way back must come
    // from the copy taken when the dialog opened.
    await page.keyboard.press('Escape')
    await page.getByRole(role).waitFor({ state: 'detached' })
    await expect.poll(() => hasFocus(opener), SOON).toBe(true)
  }
})

test('a dialog that has closed leaves the focus to what the user has turned to', async () => {
  // The button is looked up before the dialog opens: behind a dialog it has no role.
  const next = await button('Versions').elementHandle()
  await button('Dialog').press('Enter')
  await dialog().waitFor()
  // The moment between the dialog's removal and its giving back the focus is too short to hit from
  // the test, so the page itself moves the focus there.
  await next?.evaluate((element) => {
    // The observer runs before the dialog gives the focus back.
    const closing = new MutationObserver(() => {
      if (document.querySelector('[role=dialog]')) return
      // Later changes to the page must not pull the focus here again.
      closing.disconnect()
      ;(element as HTMLElement).focus()
    })
    closing.observe(document.body, { childList: true, subtree: true })
  })
  await page.keyboard.press('Escape')
  await dialog().waitFor({ state: 'detached' })
  // A poll would pass at once, as the focus is already right. The wait leaves time for something
  // to take it away.
  await page.waitForTimeout(100)
  expect(await hasFocus(button('Versions'))).toBe(true)
})

test('what opens a dialog does not answer it as well: a key still held, the second half of a double click', async () => {
  await button('Dialog').focus()
  // Playwright sends a repeated key press when the key is already down.
  for (let press = 0; press < 3; press++) {
    // The first round opens the dialog; the second and third send an Enter with `repeat` set,
    // which must not answer it.
    await page.keyboard.down('Enter')
    await dialog().waitFor()
  }
  await page.keyboard.up('Enter')
  // After the release this is a new press without `repeat`, so it counts as the answer.
  await page.keyboard.press('Enter')
  await dialog().waitFor({ state: 'detached' })

  // The first click opens the dialog, and the second lands outside it, well within the 500 ms of
  // `DOUBLE_CLICK_MS`.
  await button('Versions').dblclick({ delay: 50 })
  // A closing dialog stays in the document while it fades, so only its state tells whether it was
  // kept open.
  await expect.poll(() => dialog().getAttribute('data-state'), SOON).toBe('open')
})

test('a form that is not accepted leads to the field that stands against it', async () => {
  await button('Dialog').click()
  await page.getByRole('textbox', { name: 'Name' }).fill('')
  await button('Rename').click()
  // The description belongs to the search: the field is found only once the message is tied to it.
  const field = page.getByRole('textbox', { name: 'Name', description: 'A conversation needs a name.' })
  await expect.poll(() => hasFocus(field), SOON).toBe(true)
})

test('a notice about a click works above a dialog, one that stays lies below it, and none takes the focus', async () => {
  await button('With an action').click()
  await button('Versions').click()
  // Playwright clicks only what is not covered, so this also proves that the notice lies above the
  // dialog.
  await button('Undo').click()
  await button('Undo').waitFor({ state: 'detached' })
  expect(await dialog().getAttribute('data-state')).toBe('open')
  await page.keyboard.press('Escape')
  await dialog().waitFor({ state: 'detached' })

  await button('Preparing').click()
  await button('Versions').click()
  // Behind a dialog the list is hidden from the accessibility tree and would not be found
  // otherwise.
  const notices = page.getByRole('list', { name: 'Notifications', includeHidden: true })
  const isCovered = () =>
    notices.locator('li').evaluate((card) => {
      // Asks what lies on top a little inside the corner: for a card at 600, 300 that is the point
      // 620, 320.
      const { x, y } = card.getBoundingClientRect()
      return !card.contains(document.elementFromPoint(x + 20, y + 20))
    })
  expect(await isCovered()).toBe(true)
  await page.keyboard.press('Escape')
  await dialog().waitFor({ state: 'detached' })
  await notices.getByRole('button', { name: 'Close' }).click()
  await notices.locator('li').waitFor({ state: 'detached' })

  await button('Warning').click()
  await page.getByText('The key ring is locked').click()
  await button('Success').click()
  expect(await hasFocus(button('Success'))).toBe(true)
})

test('the keyboard passes a notice, and goes on where it was once its button is pressed', async () => {
  await button('With an action').click()
  const undo = button('Undo')
  await expect.poll(() => press('Tab', undo), SOON).toBe(true)
  await page.keyboard.press('Tab')
  // Neither button may have the focus: the notice does not hold the keyboard, nor send it back to
  // the start.
  expect(await hasFocus(button('With an action'))).toBe(false)
  expect(await hasFocus(undo)).toBe(false)
  await button('With an action').focus()
  await expect.poll(() => press('Tab', undo), SOON).toBe(true)
  await page.keyboard.press('Enter')
  await undo.waitFor({ state: 'detached' })
  // The pressed button is gone, and a lost focus would lie on the body, giving 0.
  expect(await page.locator('button:focus').count()).toBe(1)
})

test('a progress moves on in its place, is not told for each per cent, and stays away once it is closed', async () => {
  const cards = page.getByRole('list', { name: 'Notifications' }).getByRole('listitem')
  const bar = page.getByRole('progressbar', { name: /^Downloading/ })
  await button('Preparing').click()
  // A progress bar without a value is one whose end is not known yet.
  expect(await bar.getAttribute('aria-valuenow')).toBeNull()
  // Handles stay with these very elements, where a locator would also accept a replacement.
  const [card, content] = [await cards.elementHandle(), await bar.elementHandle()]
  for (const percent of ['42', '43']) {
    await button(`${percent} %`).click()
    await expect.poll(() => bar.getAttribute('aria-valuenow'), SOON).toBe(percent)
  }
  // A notice that was made anew would fade in again, or be read out again.
  expect([await card?.isVisible(), await content?.isVisible()]).toEqual([true, true])

  await cards.getByRole('button', { name: 'Close' }).click()
  // Further progress must not bring the closed notice back, while the end of the download is still
  // told.
  await button('42 %').click()
  await cards.waitFor({ state: 'detached' })
  await button('43 %').click()
  await button('Downloaded').click()
  await cards.getByText('Downloaded').waitFor()
  expect(await bar.count()).toBe(0)
})

test('several long notices stay within a low window, and the keyboard reaches all of their text', async () => {
  const size = page.viewportSize()
  const long = button('Long text')
  for (const _notice of ['one', 'two', 'three']) await long.click()
  await page.setViewportSize({ width: 900, height: 400 })
  const text = page.getByRole('region', { name: /^Backup/ }).first()
  // The text becomes a stop for the keyboard after the window has shrunk, which takes a moment.
  await expect.poll(() => text.getAttribute('tabindex'), SOON).toBe('0')
  const isInSight = (element: Locator) =>
    element.evaluate((found) => {
      // 400 is the height set above: a bottom edge at 390 passes, one at 410 does not.
      const { top, bottom } = found.getBoundingClientRect()
      return top >= 0 && bottom <= 400
    })
  await expect.poll(() => isInSight(page.getByRole('list', { name: 'Notifications' })), SOON).toBe(true)
  const texts = await page.getByRole('region', { name: /^Backup/ }).all()
  expect(texts).toHaveLength(3)
  for (const each of texts) {
    await each.focus()
    await expect.poll(() => isInSight(each), SOON).toBe(true)
  }
  await text.focus()
  await page.keyboard.press('End')
  await expect.poll(() => text.evaluate(({ scrollTop }) => scrollTop), SOON).toBeGreaterThan(500)
  // The next test uses the same page and needs its former size.
  if (size) await page.setViewportSize(size)
})

test('a searched list opens at what is chosen, and shows and tells what Enter would choose', async () => {
  await sample.show('Fields')
  const model = page.getByRole('combobox', { name: 'Model' })
  const last = page.getByRole('option', { name: 'qwen-29' })
  await model.press('Enter')
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  // The next Enter should open the list anew, so the old one has to be gone first.
  await last.waitFor({ state: 'detached' })
  await model.press('Enter')
  await last.and(page.locator('[aria-selected="true"]')).waitFor()
  const isInSight = (option: Locator) =>
    option.evaluate((element) => {
      // An option scrolled out of the list still has a place on the page; only looking at that
      // point shows whether it is visible.
      const { left, top } = element.getBoundingClientRect()
      return element.contains(document.elementFromPoint(left + 20, top + 10))
    })
  await expect.poll(() => isInSight(last), SOON).toBe(true)

  await page.keyboard.type('qwen')
  const first = page.getByRole('option', { name: 'qwen-0' })
  await first.and(page.locator('[aria-selected="true"]')).waitFor()
  await expect.poll(() => isInSight(first), SOON).toBe(true)
  // The focus stays on one element while this attribute names, by id, the option that a screen
  // reader tells.
  const told = () => page.locator(':focus').getAttribute('aria-activedescendant')
  await expect.poll(told, SOON).toBe(await first.getAttribute('id'))
})
