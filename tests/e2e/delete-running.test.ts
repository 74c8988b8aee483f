import { afterAll, beforeAll, expect, test } from 'vitest'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { composerOf } from '../support/browser.ts'

let work: AgentWindow
beforeAll(async () => {
  work = await openAgentWindow()
})
afterAll(() => work.close())

test('deleting a conversation at work ends its run first, and Undo brings back what was said', async () => {
  const { page, model, send } = work
  model.setScript([[{ text: 'Beginning to' }, { wait: 'forever' }]])
  await send('Go')
  await page.getByRole('main').getByText('Beginning to').waitFor()
  await send('Then this')
  await composerOf(page).fill('and that')

  const row = page.getByRole('listitem').getByRole('button', { name: 'Work' })
  await row.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  // It goes after a few seconds, but not from below the pointer.
  await page.getByRole('button', { name: 'Undo' }).hover()
  await row.waitFor({ state: 'detached' })
  await model.requests.at(-1)?.hungUp

  await page.getByRole('button', { name: 'Undo' }).click()
  await row.waitFor()
  await page.getByRole('main').getByText('Beginning to').waitFor()
  // It waits as before, and goes before what is written next.
  await page.getByText('Queued messages · 1').waitFor()
  await page.getByRole('main').getByText('Then this').waitFor()
  // So does what was being written, and it is on disk again.
  await page.waitForTimeout(500)
  await page.reload()
  await expect.poll(() => composerOf(page).inputValue()).toBe('Then this\nand that')
})

test('who takes back a clearing loses nothing of what has begun since', async () => {
  const { page, model, send } = work
  const written = Promise.withResolvers<void>()
  model.setScript([{ text: 'A new beginning ' }, { until: written.promise }, { text: 'and its end.' }])
  await composerOf(page).fill('')
  await page.getByRole('listitem').getByRole('button', { name: 'Work' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Clear Messages' }).click()
  await page.getByRole('button', { name: 'Undo' }).hover()
  await send('Anew')
  const conversation = page.getByRole('main')
  await conversation.getByText('A new beginning').waitFor()
  await page.getByRole('button', { name: 'Undo' }).click()
  await conversation.getByText('Beginning to').waitFor()
  written.resolve()
  await conversation.getByText('and its end.').waitFor()
  await page.reload()
  for (const text of ['Beginning to', 'Anew', 'and its end.']) await conversation.getByText(text).waitFor()
})
