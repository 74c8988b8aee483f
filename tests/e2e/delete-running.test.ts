import { afterAll, beforeAll, expect, test } from 'vitest'
import { RELOAD_WISH } from '#shared/services/main-window.ts'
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
  const question = page.getByRole('alertdialog', { name: 'Delete Conversation' })
  await question.getByText('will be stopped: running agent.').waitFor()
  await question.getByRole('button', { name: 'Stop & Delete' }).click()
  // The notice disappears after a few seconds, unless the pointer is on it.
  await page.getByRole('button', { name: 'Undo' }).hover()
  await row.waitFor({ state: 'detached' })
  await model.requests.at(-1)?.hungUp

  await page.getByRole('button', { name: 'Undo' }).click()
  await row.waitFor()
  await page.getByRole('main').getByText('Beginning to').waitFor()
  // The queued message still waits, and is sent before what is written next.
  await page.getByText('Queued messages · 1').waitFor()
  await page.getByRole('main').getByText('Then this').waitFor()
  // The unfinished text is back in the composer, and stored on disk again.
  await page.waitForTimeout(500)
  await page.reload()
  await expect.poll(() => composerOf(page).inputValue()).toBe('Then this\nand that')
})

test('the window asks before it is loaded again while an agent is at work', async () => {
  const { page, model, send } = work
  model.setScript([[{ text: 'Still writing' }, { wait: 'forever' }]])
  await composerOf(page).fill('')
  await send('Write on')
  const answer = page.getByRole('main').getByText('Still writing')
  await answer.waitFor()
  await page.evaluate((wish) => dispatchEvent(new Event(wish, { cancelable: true })), RELOAD_WISH)
  const question = page.getByRole('alertdialog', { name: 'Load the window again?' })
  await question.getByText('That would end: an agent at work.').waitFor()
  await question.getByRole('button', { name: 'Cancel' }).click()
  // In an ordinary tab the browser asks before it loads the page again.
  const asked = page.waitForEvent('dialog')
  const reloading = page.reload()
  expect((await asked).type()).toBe('beforeunload')
  await (await asked).accept()
  await reloading
  await page.getByText('The application was closed or reloaded').first().waitFor()
})

test('another window asks before it takes over from one in which an agent is at work', async () => {
  const { app, browser, page, model, send } = work
  const written = Promise.withResolvers<void>()
  model.setScript([
    [{ text: 'Writing again ' }, { until: written.promise }, { text: 'to the end.' }],
    [{ text: 'And more' }, { wait: 'forever' }],
  ])
  await send('Write again')
  await page.getByRole('main').getByText('Writing again').waitFor()
  // A fresh profile of the browser, which knows nothing of the user's language.
  const elsewhere = await browser.newContext()
  const other = await elsewhere.newPage()
  await other.goto(app.address)
  const question = other.getByRole('dialog', { name: 'Zenthari is open in another window' })
  await question.getByText('Continuing here would end: an agent at work.').waitFor()
  written.resolve()
  await page.getByRole('main').getByText('to the end.').waitFor()

  // No agent is at work any more, so the second window opens without a question.
  await other.reload()
  await other.getByRole('main').getByText('to the end.').waitFor()
  await page.getByRole('button', { name: 'Continue here' }).click()
  await page.getByRole('main').getByText('to the end.').waitFor()

  await send('And more')
  await page.getByRole('main').getByText('And more').nth(1).waitFor()
  await other.getByRole('button', { name: 'Continue here' }).click()
  await question.getByRole('button', { name: 'Continue here anyway' }).click()
  await other.getByText('The application was closed or reloaded').nth(1).waitFor()
  // The window that has lost the host has nothing left to end, so that its browser asks nothing either.
  const questions: string[] = []
  page.on('dialog', (question) => {
    questions.push(question.type())
    void question.accept()
  })
  await page.getByRole('button', { name: 'Continue here' }).click()
  await page.getByText('The application was closed or reloaded').nth(1).waitFor()
  expect(questions).toEqual([])
  await elsewhere.close()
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

test('a command that runs for a conversation is named before its messages are cleared, and its end told after Undo', async () => {
  const { page, model, send } = work
  const command = 'echo listening; cat'
  model.setScript([
    [{ tool: 'Bash', input: { command, run_in_background: true } }],
    [{ text: 'It runs.' }],
    [{ text: 'I see.' }],
  ])
  await send('Start the server')
  await page.getByRole('button', { name: 'Allow' }).click()
  await page.getByRole('main').getByText('It runs.').waitFor()
  const question = page.getByRole('alertdialog', { name: 'Clear Messages' })

  // In the terminal's own input the key clears the screen, as in every shell.
  await page.getByRole('main').getByRole('button', { name: 'Open terminal' }).click()
  await page.getByPlaceholder(/stdin/).press('Control+l')
  expect(await question.count()).toBe(0)

  await composerOf(page).press('Control+l')
  await question.getByText(`will be stopped: ${command}.`).waitFor()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: '1 in background' }).waitFor()

  await composerOf(page).press('Control+l')
  await question.getByRole('button', { name: 'Stop & Clear' }).click()
  await page.getByRole('button', { name: 'Undo' }).click()
  await page.getByRole('main').getByText('It runs.').waitFor()
  await send('Does it still run?')
  await page.getByRole('main').getByText('I see.').waitFor()
  expect(JSON.stringify(model.requests.at(-1)?.body)).toContain(
    String.raw`\"${command}\" was stopped by the user`,
  )
})
