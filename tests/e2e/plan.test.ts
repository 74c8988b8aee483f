import { readdir, readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readConversation } from '../peers/model-server/read-conversation.ts'
import type { ReceivedRequest } from '../peers/model-server/script.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'

let window: AgentWindow
beforeAll(async () => {
  window = await openAgentWindow()
})
afterAll(() => window.close())

const write = { tool: 'Write', input: { file_path: 'planned.txt', content: 'Written' } }
const plan = (title: string) => ({
  tool: 'SavePlan',
  input: { content: `# Plan: ${title}\n\n1. Write the file`, summary: `- ${title}` },
})

const offered = ({ body }: ReceivedRequest) =>
  (body as { tools: { function: { name: string } }[] }).tools.map((tool) => tool.function.name)

test('a plan is drafted, revised, approved and carried out, and until then nothing is written', async () => {
  const { page, model, folder, send } = window
  const panel = page.getByRole('complementary')
  // The button for plans is there before anything else happens in the window.
  await page.getByRole('button', { name: 'Plan', exact: true }).waitFor()
  model.setScript([
    [{ tool: 'EnterPlanMode', input: { reason: 'one-file' } }, write],
    // The sub-agent may write by its own definition, but not while a plan is drafted.
    [
      {
        tool: 'Task',
        input: { subagent_type: 'TestWriter', prompt: 'Write it for me', description: 'Help' },
      },
    ],
    [write],
    [{ text: 'I could not write.' }],
    [plan('One file'), { tool: 'ExitPlanMode' }],
    [{ text: 'Please look at the plan.' }],
  ])
  await send('Plan one file')
  await page.getByText('Please look at the plan.').waitFor()
  expect(await readdir(folder)).toEqual([])
  const [, , helper] = model.requests
  expect(helper && offered(helper)).not.toContain('Write')
  await panel.getByText('Drafting', { exact: true }).waitFor()
  await panel.getByRole('listitem').getByText('One file').waitFor()
  // The panel shows the whole plan, not only its summary.
  await panel.getByRole('listitem').getByText('Write the file').waitFor()

  // What the user says about a finished plan does not approve it, also after a reload.
  await page.reload()
  model.setScript([[write], [{ text: 'Only once you approve it.' }]])
  await send('Rethink the first step')
  await page.getByText('Only once you approve it.').waitFor()
  expect(await readdir(folder)).toEqual([])
  await panel.getByRole('tab', { name: 'Plan' }).click()

  model.setScript([[write], [plan('One better file')], [{ text: 'Here it is again.' }]])
  await panel.getByRole('button', { name: 'Reject' }).click()
  await page.getByRole('textbox', { name: 'Explain why' }).fill('Name it better')
  await page.getByRole('button', { name: 'Reject Plan' }).click()
  await page.getByText('Here it is again.').waitFor()
  expect(await readdir(folder)).toEqual([])
  const revision = model.requests[8] as ReceivedRequest
  expect(JSON.stringify(revision.body)).toContain('Mode: Plan (ACTIVE)')
  expect(offered(revision)).toEqual([
    ...['TaskCreate', 'TaskGet', 'TaskUpdate', 'TaskList', 'Read', 'LS', 'Glob', 'Grep', 'Skill'],
    ...['OpenPreview', 'AskUserQuestion', 'EnterPlanMode', 'SavePlan', 'ExitPlanMode', 'Task'],
  ])
  const message = 'The plan **One file** was rejected.\nFeedback:\nName it better\nPlease revise'
  expect(JSON.stringify(revision.body)).toContain(JSON.stringify(message).slice(1, -1))

  model.setScript((request) => {
    const answer = readConversation(request).result ?? ''
    const id = /"task_id":"([^"]+)"/.exec(answer)?.[1]
    if (answer.includes('updated')) return [{ text: 'All done.' }]
    if (id) return [write, { tool: 'TaskUpdate', input: { taskId: id, status: 'completed' } }]
    return [{ tool: 'TaskCreate', input: { subject: 'Write it', description: 'The file' } }]
  })
  await panel.getByRole('button', { name: 'Approve' }).click()
  await panel.getByRole('button', { name: 'Implement' }).click()
  await page.getByText('All done.').waitFor()
  expect(await readFile(join(folder, 'planned.txt'), 'utf8')).toBe('Written')
  await panel.getByRole('tab', { name: 'Plan' }).click()
  await panel.getByText('Completed', { exact: true }).waitFor()
})

test('a plan that is asked for on the home page changes nothing either', async () => {
  const { page, model, folder, send } = window
  const before = model.requests.length
  model.setScript([
    [{ tool: 'Write', input: { file_path: 'early.txt', content: '' } }],
    [{ text: 'Too early.' }],
  ])
  await page.getByRole('button', { name: 'Work', exact: true }).waitFor()
  await page.keyboard.press('Control+n')
  await page.getByRole('button', { name: 'Please select a working folder' }).click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: basename(folder) })
    .click()
  await page.getByRole('button', { name: 'Plan', exact: true }).click()
  await send('Plan another file')
  await page.getByText('Too early.').waitFor()
  expect(offered(model.requests[before] as ReceivedRequest)).not.toContain('Write')
  expect(await readdir(folder)).not.toContain('early.txt')
})
