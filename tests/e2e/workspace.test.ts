import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readConversation } from '../peers/model-server/read-conversation.ts'
import type { ReceivedRequest } from '../peers/model-server/script.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'

let window: AgentWindow
beforeAll(async () => {
  window = await openAgentWindow({ autoApprove: true, teamToolsEnabled: true })
})
afterAll(() => window.close())

const panelNamed = (name: string) => window.page.getByRole('complementary', { name })

test('the summing up of a long conversation can be stopped', async () => {
  const { page, model, send } = window
  for (const answer of ['One', 'Two', 'Three', 'Four']) {
    model.setScript([{ text: answer }])
    await send('Go on')
    await page.getByText(answer, { exact: true }).waitFor()
  }
  model.setScript([{ wait: 'forever' }])
  const before = model.requests.length
  const panel = panelNamed('Work of the agent')
  await page.getByRole('tab', { name: 'Context' }).click()
  await panel.getByRole('button', { name: 'Compress' }).click()
  await panel.getByRole('button', { name: 'Compress', exact: true }).click()
  const request = (await model.received(before + 1)).at(-1)
  await page.getByRole('button', { name: 'Stop (Esc)' }).click()
  await request?.hungUp
})

test('a task is in progress only for as long as somebody works', async () => {
  const { page, model, send } = window
  model.setScript((request) => {
    const answer = readConversation(request).result
    if (answer === undefined) {
      const task = { subject: 'Look', description: 'Around', activeForm: 'Looking' }
      return [{ tool: 'TaskCreate', input: task }]
    }
    const taskId = JSON.parse(answer).task_id
    if (answer.includes('updated')) return [{ text: 'I look.' }, { wait: 'forever' }]
    return [{ tool: 'TaskUpdate', input: { taskId, status: 'in_progress' } }]
  })
  await send('Look around')
  await page.getByText('I look.').waitFor()
  await page.getByRole('tab', { name: 'Tasks' }).click()
  const panel = panelNamed('Work of the agent')
  await panel.getByText('Looking').waitFor()
  await page.getByRole('button', { name: 'Stop (Esc)' }).click()
  await panel.getByText('interrupted').waitFor()
  expect(await panel.getByText('Looking').count()).toBe(0)
})

test('a command in the background is watched, answered and stopped beside the conversation', async () => {
  const { page, model, send } = window
  const command = 'while read line; do echo "heard [$line]"; done'
  model.setScript([
    [{ tool: 'Bash', input: { command, run_in_background: true } }],
    [{ text: 'It listens.' }],
  ])
  await send('Listen')
  await page.getByText('It listens.').waitFor()
  await page.getByRole('tab', { name: 'Context' }).click()
  await panelNamed('Work of the agent').getByRole('button', { name: 'Open Terminal' }).click()

  const panel = panelNamed('Terminal')
  const input = panel.getByRole('textbox')
  await input.fill('  ')
  await input.press('Enter')
  await input.fill('two words')
  await input.press('Enter')
  await panel.getByText('heard [two words]').waitFor()
  await panel.getByRole('button', { name: 'Stop Process' }).click()
  await panel.getByText('stopped', { exact: true }).waitFor()
  expect(await input.isDisabled()).toBe(true)
  await page.getByRole('button', { name: '1 in background' }).waitFor({ state: 'detached' })
})

test('a team hears its user, and ends as a whole', async () => {
  const { page, model, send } = window
  const said = ({ body }: ReceivedRequest) => JSON.stringify(body)
  const isLead = (request: ReceivedRequest) => said(request).includes('Gather a team')
  const steps = [
    [{ tool: 'TeamCreate', input: { team_name: 'pair', description: 'Two at work' } }],
    ['one', 'two'].map((name) => ({
      tool: 'Task',
      input: { run_in_background: true, name, prompt: `You are ${name}`, description: name },
    })),
    [{ text: 'They work.' }],
  ]
  model.setScript((request) => {
    if (isLead(request)) return steps.shift() ?? [{ text: 'Nothing more.' }]
    if (said(request).includes('from user')) return [{ text: 'I hear you' }, { wait: 'forever' }]
    return [{ delay: 300 }, { tool: 'LS', input: { path: '.' } }]
  })
  await send('Gather a team')
  const panel = panelNamed('Work of the agent')
  await panel.getByText('2 working').waitFor()
  // The team's sign in the title bar leads back to its conversation.
  await page.keyboard.press('Control+n')
  await panel.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: /^pair/ }).click()
  await page.getByRole('main').getByText('They work.').waitFor()
  await panel.getByText('2 working').waitFor()
  await panel.getByPlaceholder('Broadcast').fill('Look at the tests')
  await panel.getByPlaceholder('Broadcast').press('Enter')
  await panel.getByText('Look at the tests').waitFor()
  const heard = () => model.requests.filter((request) => !isLead(request) && /from user/.test(said(request)))
  await expect.poll(() => heard().length).toBe(2)

  await panel.getByRole('button', { name: 'Stop all teammates' }).click()
  await panel.getByText('No active team').waitFor()
  await Promise.all(heard().map(({ hungUp }) => hungUp))
  const asked = model.requests.length
  await page.waitForTimeout(1500)
  expect(model.requests.length).toBe(asked)
})

test('a key leads through the tabs that are there, beside a file too', async () => {
  const { page, folder } = window
  await writeFile(join(folder, 'notes.md'), 'Notes')
  await page.getByRole('button', { name: 'Close panel' }).click()
  await page.getByRole('tab', { name: 'Files' }).click()
  await page.getByRole('treeitem', { name: 'notes.md' }).click()
  await page.getByRole('heading', { name: 'notes.md' }).waitFor()
  for (const name of ['Artifacts', 'Context', 'Cron', 'Tasks', 'Team', 'Files']) {
    await page.keyboard.press('Control+Shift+t')
    const tab = page.getByRole('tab', { name, selected: true })
    await tab.waitFor()
    // The whole tab lies within the panel, where it can be clicked.
    const [panel, button] = [await panelNamed('Work of the agent').boundingBox(), await tab.boundingBox()]
    const right = (box: typeof panel) => (box ? box.x + box.width : 0)
    expect(right(button)).toBeLessThanOrEqual(right(panel))
  }
  // The panel with the file may still be opening.
  const width = async () => (await page.getByRole('main').boundingBox())?.width
  await expect.poll(width).toBeGreaterThanOrEqual(500)
  await page.getByRole('button', { name: 'Close', exact: true }).click()
})

test('a folder that has gone cannot be opened, and the button says so', async () => {
  const { page, folder } = window
  await rm(folder, { recursive: true })
  await page.getByRole('tab', { name: 'Context' }).click()
  await panelNamed('Work of the agent').getByRole('button', { name: 'Open', exact: true }).click()
  await page.getByText('The folder could not be opened').waitFor()
})
