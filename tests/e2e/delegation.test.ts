import { afterAll, beforeAll, expect, test } from 'vitest'
import { readConversation } from '../peers/model-server/read-conversation.ts'
import type { ReceivedRequest, Step } from '../peers/model-server/script.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'

let work: AgentWindow
beforeAll(async () => {
  work = await openAgentWindow({ teamToolsEnabled: true }, () => [
    { id: 'beside', title: 'Beside', mode: 'chat' },
  ])
  await work.page.getByRole('button', { name: 'Work', exact: true }).click()
})
afterAll(() => work.close())

const search = {
  tool: 'Task',
  input: { subagent_type: 'CodeSearch', description: 'Find the reminders', prompt: 'Where are they?' },
}
const spawn = (name: string) => ({
  tool: 'Task',
  input: { run_in_background: true, name, description: 'helps', prompt: `Help as ${name}` },
})

test('a conversation whose answer has failed behind another one says so until it is looked at', async () => {
  const { page, model, send } = work
  const looksAway = Promise.withResolvers<void>()
  model.setScript([{ until: looksAway.promise }, { status: 401 }])
  await send('Go')
  await page.getByRole('button', { name: 'Beside', exact: true }).click()
  looksAway.resolve()
  const mark = page.getByRole('navigation').getByText('The answer failed')
  await mark.waitFor()
  // The mark of a successful answer would have disappeared by now.
  await page.waitForTimeout(3500)
  expect(await mark.count()).toBe(1)
  await page.getByRole('button', { name: 'Work', exact: true }).click()
  await mark.waitFor({ state: 'detached' })
})

test('a team and its sub-agents work beside another conversation, until a click stops them all', async () => {
  const { page, model, send } = work
  let isAway = false
  const forever: Promise<void>[] = []
  const stay = (text: string, { hungUp }: ReceivedRequest): Step[] => {
    forever.push(hungUp)
    return [{ text }, { wait: 'forever' }]
  }
  model.setScript((request) => {
    const { system, asked, result } = readConversation(request)
    if (asked === 'Are you there?') return [{ text: 'Here I am.' }]
    if (system.includes('one question about a codebase')) return stay('I look around.', request)
    if (system.includes('You are "ann"')) return [search]
    if (system.includes('You are "bob"')) {
      if (result?.startsWith('Permission denied by user')) return stay('I wait.', request)
      return isAway ? [{ tool: 'Bash', input: { command: 'ls' } }] : [{ delay: 300 }, { tool: 'LS' }]
    }
    const team = { tool: 'TeamCreate', input: { team_name: 'helpers', description: 'All' } }
    return [team, spawn('ann'), spawn('bob'), search]
  })
  await send('Go')
  const question = page.getByRole('alertdialog')
  await question.getByText('Help as ann').waitFor()
  await question.getByRole('button', { name: 'Allow' }).click()
  await page.getByRole('button', { name: 'Beside', exact: true }).click()
  await page.getByText('Start a conversation').waitFor()
  await send('Are you there?')
  await page.getByText('Here I am.').waitFor()

  // A teammate who needs the user must not wait unseen.
  isAway = true
  await question.getByText('Asked by bob').waitFor()
  await question.getByText('In the conversation “Work”').waitFor()
  await question.getByRole('button', { name: 'Deny' }).click()
  await question.waitFor({ state: 'detached' })

  await page.getByRole('button', { name: 'Work', exact: true }).click()
  await page.getByText('I look around.').waitFor()
  // Three agents are at work: a sub-agent of the lead, a sub-agent of one teammate, and the other teammate.
  await expect.poll(() => page.getByText('CodeSearch, CodeSearch').count()).toBe(1)
  await expect.poll(() => forever.length).toBe(3)
  const conversation = page.getByRole('main')
  await conversation.getByRole('button', { name: 'Stop' }).click()
  await Promise.all(forever)
  await conversation.getByText('stopped', { exact: true }).waitFor()
  const count = model.requests.length
  await page.waitForTimeout(1500)
  expect(model.requests.length).toBe(count)
  expect(await page.getByText('CodeSearch, CodeSearch').count()).toBe(0)
})

test('while only its team works, a conversation is stopped in the same way', async () => {
  const { page, model, send } = work
  const forever: Promise<void>[] = []
  model.setScript((request) => {
    const { system, result } = readConversation(request)
    if (system.includes('You are "cy"')) {
      forever.push(request.hungUp)
      return [{ wait: 'forever' }]
    }
    if (result) return [{ text: 'Others work for me.' }]
    return [{ tool: 'TeamCreate', input: { team_name: 'second', description: 'One' } }, spawn('cy')]
  })
  await send('Let others work')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Allow' }).click()
  await page.getByText('Others work for me.').waitFor()
  await expect.poll(() => forever.length).toBe(1)
  // Looks only in the conversation, since the panel beside it has a Stop button for the team alone.
  const stop = page.getByRole('main').getByRole('button', { name: 'Stop' })
  await stop.click()
  await forever[0]
  await stop.waitFor({ state: 'detached' })
})

test.each<[string, Step[]]>([
  ['rests', []],
  ['still writes', [{ wait: 'forever' }]],
])('a conversation whose team has ended with the window says so, once: its lead %s', async (_state, more) => {
  const { page, model, send } = work
  const begun = Promise.withResolvers<void>()
  model.setScript((request) => {
    const { system, result } = readConversation(request)
    if (system.includes('You are "ida"')) {
      begun.resolve()
      return [{ wait: 'forever' }]
    }
    if (result) return [{ text: 'I report when she is done.' }, ...more]
    return [{ tool: 'TeamCreate', input: { team_name: 'cut', description: 'One' } }, spawn('ida')]
  })
  await send('Let her work')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Allow' }).click()
  await page.getByText('I report when she is done.').last().waitFor()
  await begun.promise
  const ends = page.getByText(/The team was interrupted before|The application was closed or reloaded before/)
  const before = await ends.count()
  for (let times = 0; times < 2; times++) {
    await page.reload()
    await expect.poll(() => ends.count()).toBe(before + 1)
  }
})

test('of a team of which one has failed, the window says who works, for whom, and what nobody goes on with', async () => {
  const { page, model, send } = work
  model.setScript((request) => {
    const { system, asked, result } = readConversation(request)
    if (system.includes('You are "dan"')) return [{ status: 402 }]
    if (system.includes('You are "eli"')) return [{ text: 'I count.' }, { wait: 'forever' }]
    if (asked.includes('**dan** finished')) return [{ text: 'A pity.' }]
    if (result) return [{ text: 'Two work for me.' }]
    const tasks = ['North', 'South'].map((subject) => ({ tool: 'TaskCreate', input: { subject } }))
    const team = { tool: 'TeamCreate', input: { team_name: 'third', description: 'Two' } }
    return [team, ...tasks, spawn('dan'), spawn('eli')]
  })
  await send('Share the work')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Allow' }).click()
  await page.getByText('A pity.').waitFor()
  // For the model alone, an answered report begins with how things stand. The window shows the report itself.
  await page.getByRole('main').getByRole('button', { name: 'dan', exact: true }).click()
  await page.getByText('dan finished (error). Iterations').waitFor()

  const panel = page.getByRole('complementary')
  await panel.getByRole('tab', { name: 'Tasks' }).click()
  await panel.getByText('North').waitFor()
  const rows = await panel.locator('.task-row').allInnerTexts()
  expect(rows.map((row) => row.replace(/\s+/g, ' ').trim())).toEqual([
    'North interrupted dan',
    'running South eli',
  ])

  await page.getByRole('button', { name: 'Beside', exact: true }).click()
  const sign = page.getByRole('navigation').locator('.ui-spinner')
  await sign.waitFor()
  await page.getByRole('button', { name: 'Work', exact: true }).click()
  await page.getByRole('main').getByRole('button', { name: 'Stop' }).click()
  await sign.waitFor({ state: 'detached' })
})

test('the tasks of a team stay in sight while a change of one is on its way', async () => {
  const { page, model, send } = work
  const finish = Promise.withResolvers<void>()
  const tasks = ['East', 'West'].map((subject) => ({ tool: 'TaskCreate', input: { subject } }))
  const update = { tool: 'TaskUpdate', input: { task_id: 'none', status: 'completed' } }
  model.setScript([
    [{ tool: 'TeamCreate', input: { team_name: 'tasked', description: 'None' } }, ...tasks],
    [update, { until: finish.promise }],
    [{ text: 'There was no such task.' }],
  ])
  await send('Plan the work')
  const answer = page.getByRole('article', { name: 'scripted' }).last()
  await answer.getByText('0 / 2 tasks done').waitFor()
  await page.waitForTimeout(500)
  expect(await answer.getByText('0 / 2 tasks done').count()).toBe(1)
  finish.resolve()
  await page.getByText('There was no such task.').waitFor()
})

test('what the user is writing to a teammate who finishes meanwhile stays, and reaches the lead', async () => {
  const { page, model, send } = work
  const finish = Promise.withResolvers<void>()
  model.setScript((request) => {
    const { system, asked, result } = readConversation(request)
    if (system.includes('You are "flo"')) return [{ text: 'I paint.' }, { until: finish.promise }]
    if (asked.includes('[Team message from user]:\n@flo: In blue')) return [{ text: 'Blue it is.' }]
    if (result) return [{ text: 'One works for me.' }]
    return [{ tool: 'TeamCreate', input: { team_name: 'fourth', description: 'One' } }, spawn('flo')]
  })
  // The user has gone on to another program, so that the end of the work is told by a notice of the system.
  const told = await page.evaluateHandle(() => {
    const bodies: (string | undefined)[] = []
    const record = class {
      static permission = 'granted'
      constructor(_title: string, options?: NotificationOptions) {
        bodies.push(options?.body)
      }
    }
    Object.assign(globalThis, { Notification: record })
    document.hasFocus = () => false
    return bodies
  })
  await send('Let it be painted')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Allow' }).click()
  await page.getByText('One works for me.').waitFor()
  const panel = page.getByRole('complementary')
  await panel.getByRole('button', { name: /^flo/ }).click()
  await panel.getByRole('textbox', { name: 'Message flo' }).click()
  await page.keyboard.type('In ')
  finish.resolve()
  await panel.getByText('stopped').first().waitFor()
  await page.keyboard.type('blue')
  await page.keyboard.press('Enter')
  expect(await told.jsonValue()).not.toContain('The agent has finished its work')
  await page.getByText('Blue it is.').waitFor()
  await expect.poll(() => told.jsonValue()).toContain('The agent has finished its work')
})
