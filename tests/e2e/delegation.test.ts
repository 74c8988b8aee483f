import { afterAll, beforeAll, expect, test } from 'vitest'
import { readConversation } from '../peers/model-server/read-conversation.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'

let work: AgentWindow
beforeAll(async () => {
  work = await openAgentWindow({ teamToolsEnabled: true })
  const session = { id: 'beside', title: 'Beside', mode: 'chat', createdAt: 0, updatedAt: 0 }
  await work.app.invoke('DbService.createSession', session)
  await work.page.reload()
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

test('a team and its sub-agents work beside another conversation, until a click stops them all', async () => {
  const { page, model, send } = work
  model.setScript((request) => {
    const { system, asked, result } = readConversation(request)
    if (asked === 'Are you there?') return [{ text: 'Here I am.' }]
    if (system.includes('one question about a codebase'))
      return [{ text: 'I look around.' }, { wait: 'forever' }]
    if (system.includes('You are "ann"')) return [search]
    if (system.includes('You are "bob"'))
      return result
        ? [{ text: 'I wait.' }, { wait: 'forever' }]
        : [{ tool: 'Bash', input: { command: 'ls' } }]
    const team = { tool: 'TeamCreate', input: { team_name: 'helpers', description: 'All' } }
    return [team, spawn('ann'), spawn('bob'), search]
  })
  await send('Go')
  const question = page.getByRole('alertdialog')
  await question.getByText('Help as ann').waitFor()
  await question.getByRole('button', { name: 'Allow' }).click()
  await question.getByText('Asked by bob').waitFor()
  await question.getByRole('button', { name: 'Deny' }).click()
  await question.waitFor({ state: 'detached' })
  await page.getByText('I look around.').waitFor()
  // The lead's own sub-agent, that of a teammate, and the other teammate.
  await expect.poll(() => page.getByText('CodeSearch, CodeSearch').count()).toBe(1)

  await page.getByRole('button', { name: 'Beside', exact: true }).click()
  await page.getByText('Start a conversation').waitFor()
  await send('Are you there?')
  await page.getByText('Here I am.').waitFor()

  await page.getByRole('button', { name: 'Work', exact: true }).click()
  const open = model.requests.filter(({ body }) => /codebase|"bob"/.test(JSON.stringify(body))).slice(-3)
  await page.getByRole('button', { name: 'Stop' }).click()
  await Promise.all(open.map(({ hungUp }) => hungUp))
  await page.getByText('stopped', { exact: true }).waitFor()
  const count = model.requests.length
  await page.waitForTimeout(1500)
  expect(model.requests.length).toBe(count)
  expect(await page.getByText('CodeSearch, CodeSearch').count()).toBe(0)
})
