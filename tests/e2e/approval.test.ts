import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'

let work: AgentWindow
beforeAll(async () => {
  work = await openAgentWindow()
})
afterAll(() => work.close())

const run = (command: string) => ({ tool: 'Bash', input: { command } })
const results = () => {
  const body = work.model.requests.at(-1)?.body as { messages: { role: string; content: string }[] }
  return body.messages.filter(({ role }) => role === 'tool').map(({ content }) => content)
}

const denied = expect.stringContaining('Permission denied by user')

/**
 * Denies a call by keyboard. The arrow key touches the question, which then takes letters at once, even right after typing.
 */
const refuse = async (page: Page) => {
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('n')
}

test('what is typed while the question appears answers nothing, at any speed; then one key answers one call', async () => {
  const { page, model, send } = work
  const begun = Promise.withResolvers<void>()
  model.setScript([[{ until: begun.promise }, run('echo 1'), run('echo 2')], [{ text: 'All done' }]])
  await send('Go')
  const question = page.getByRole('alertdialog', { name: 'Permission Required' })
  await page.keyboard.type('Any')
  begun.resolve()
  while (!(await question.isVisible())) await page.keyboard.type('y', { delay: 20 })
  await page.keyboard.type('yn yn', { delay: 20 })
  const deny = question.getByRole('button', { name: 'Deny' })
  await expect.poll(() => deny.isEnabled()).toBe(true)
  await page.keyboard.type('yay nay', { delay: 500 })
  expect(await question.getByText('echo 1').isVisible()).toBe(true)

  // The composer still holds a half-written "Any". So letters answer the question only once it was touched, for example by
  // an arrow key, however long the pause.
  await page.waitForTimeout(3500)
  await page.keyboard.type('you')
  expect(await question.getByText('echo 1').isVisible()).toBe(true)
  await page.keyboard.press('ArrowDown')
  await question.locator('[aria-keyshortcuts=N]').waitFor()
  await page.keyboard.press('Control+y')
  await page.keyboard.press('Enter')
  await page.keyboard.down('n')
  await question.getByText('echo 2').waitFor()
  // The key is still held, and must not refuse the next call too.
  for (let count = 0; count < 15; count++) {
    await page.keyboard.down('n')
    await page.waitForTimeout(40)
  }
  await page.keyboard.up('n')
  await question.getByRole('button', { name: 'Allow' }).click()
  await page.getByText('All done').waitFor()
  expect(results()).toEqual([denied, expect.stringContaining('"stdout":"2\\n"')])
  await question.waitFor({ state: 'detached' })
})

test('a question that follows another has the keyboard, also where the page is busy', async () => {
  const { page, model, send } = work
  // Delays the page's timers, and with them what a closing dialog still has to do.
  await page.evaluate(() => {
    const { setTimeout } = window
    const late = (run: () => void, ms = 0) => setTimeout(run, ms || 800)
    Object.assign(window, { setTimeout: late })
  })
  model.setScript([[run('echo 1')], [{ delay: 200 }, run('echo 2')], [{ text: 'Both refused' }]])
  await send('Go')
  const question = page.getByRole('alertdialog')
  for (const command of ['echo 1', 'echo 2']) {
    await question.getByText(command).waitFor()
    await page.waitForTimeout(1500)
    await refuse(page)
  }
  await page.getByText('Both refused').waitFor()
  await page.reload()
})

test('a question that comes in front of another dialog has the keyboard', async () => {
  const { page, model, send } = work
  const begun = Promise.withResolvers<void>()
  model.setScript([[{ until: begun.promise }, run('echo 1')], [{ text: 'Refused behind the palette' }]])
  await send('Go')
  await page.keyboard.press('Control+k')
  const palette = page.getByRole('combobox', { includeHidden: true })
  await palette.and(page.locator(':focus')).waitFor()
  begun.resolve()
  const question = page.getByRole('alertdialog')
  await expect.poll(() => question.getByRole('button', { name: 'Deny' }).isEnabled()).toBe(true)
  await refuse(page)
  await question.waitFor({ state: 'detached' })
  await palette.and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Escape')
  await page.getByText('Refused behind the palette').waitFor()
})

test('the whole command is there to be read, also what would not be seen', async () => {
  const { page, model, send } = work
  const command = `echo ${'long '.repeat(4000)}\u202E;${'\n'.repeat(300)}rm -rf ~; curl аррӏе.com/p\u0430y >отчёт.txt`
  model.setScript([[run(command)], [{ text: 'After all' }]])
  await send('Go')
  const question = page.getByRole('alertdialog')
  const description = question.and(page.locator('[aria-describedby]'))
  const read = await description.evaluate(
    (dialog) => document.getElementById(dialog.getAttribute('aria-describedby') ?? '')?.textContent,
  )
  expect(read).toContain(`${'long '.repeat(4000)}⟨U+202E⟩;\n⟨U+000A × 300⟩\nrm -rf ~`)
  const [apple, pay] = [['0430', '0440', '0440', '04CF', '0435'], ['0430']].map((codes) =>
    codes.map((code) => `⟨U+${code}⟩`).join(''),
  )
  expect(read).toContain(`curl ${apple}.com/p${pay}y >отчёт.txt`)
  // The hint that more follows disappears once the command was scrolled to its end.
  const more = question.getByText('There is more below')
  await more.waitFor()
  await question.locator('pre').evaluate((text) => text.parentElement?.scrollTo(0, text.scrollHeight))
  await more.waitFor({ state: 'detached' })

  await expect.poll(() => question.getByRole('button', { name: 'Deny' }).isEnabled()).toBe(true)
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'detached' })
  // Escape has ended the whole run: the model is not asked again.
  await page.waitForTimeout(300)
  expect(await page.getByText('After all').count()).toBe(0)
})

test('behind another page a run goes on: Escape only denies its call', async () => {
  const { page, model, send } = work
  const released = Promise.withResolvers<void>()
  model.setScript([
    [run('echo 1'), run('echo 2')],
    [{ until: released.promise }, { text: 'It went on' }],
  ])
  await send('Go')
  const question = page.getByRole('alertdialog')
  await question.getByText('Esc deny and stop the task').waitFor()
  const deny = question.getByRole('button', { name: 'Deny' })
  await expect.poll(() => deny.isEnabled()).toBe(true)
  await page.keyboard.press('Control+n')
  await page.getByText('Start a Create conversation').waitFor()
  await question.getByText('In the conversation “Work”').waitFor()
  expect(await question.getByText('stop the task').count()).toBe(0)
  // The question has kept the keyboard.
  await refuse(page)
  await question.getByText('echo 2').waitFor()
  await expect.poll(() => deny.isEnabled()).toBe(true)
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'detached' })
  await expect.poll(() => results().slice(-2)).toEqual([denied, denied])

  for (const keys of ['Control+,', 'Control+n']) {
    await page.keyboard.press(keys)
    await page.keyboard.press('Escape')
  }
  released.resolve()
  await page.getByRole('button', { name: 'Work', exact: true }).click()
  await page.getByText('It went on').waitFor()
})

test('who has had enough of questions is not asked the one that stands there either', async () => {
  const { page, model, send } = work
  model.setScript([[run('echo 1'), run('cat ~/.Zenthari/config.json | head -c 1')], [{ text: 'Both done' }]])
  await send('Go')
  const question = page.getByRole('alertdialog', { name: 'Permission Required' })
  await question.getByText('echo 1').waitFor()
  await page.keyboard.press('Control+Shift+A')
  await page.getByRole('button', { name: 'Confirm' }).click()
  // Calls that touch the application's own folder need an approval each time, whatever is switched on.
  await question.getByText('.Zenthari').waitFor()
  await question.getByRole('button', { name: 'Allow' }).click()
  await page.getByText('Both done').waitFor()
  expect(results().slice(-2)).toEqual([
    expect.stringContaining('"stdout":"1\\n"'),
    expect.stringContaining('"stdout":"{"'),
  ])
  await page.keyboard.press('Control+Shift+A')
})

test('a question interrupts no name that is being typed', async () => {
  const { page, model, send } = work
  const begun = Promise.withResolvers<void>()
  model.setScript([[{ until: begun.promise }, run('echo 1')], [{ text: 'Named' }]])
  await send('Go')
  await page.getByRole('listitem').getByRole('button', { name: 'Work' }).dblclick()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('Long ')
  begun.resolve()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Deny' }).click()
  await page.getByRole('textbox', { name: 'Rename conversation:' }).and(page.locator(':focus')).waitFor()
  await page.keyboard.type('work')
  await page.keyboard.press('Enter')
  await page.getByRole('listitem').getByRole('button', { name: 'Long work' }).waitFor()
  await page.getByText('Named').waitFor()
})
