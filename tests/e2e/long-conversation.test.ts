import { afterAll, beforeAll, expect, test } from 'vitest'
import { readConversation } from '../peers/model-server/read-conversation.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { SOON } from '../support/soon.ts'

let window: AgentWindow
beforeAll(async () => {
  window = await openAgentWindow({ autoApprove: true })
})
afterAll(() => window.close())

test('work that grows too long is summed up in its place: nothing leaves the screen, moves what is read, or costs less', async () => {
  const { page, model } = window
  const messages = page.getByRole('region', { name: 'messages' })
  const turned = Promise.withResolvers<void>()
  let at = 0
  let isRefused = false
  model.setScript((request) => {
    if (!readConversation(request).tools.length)
      return [{ until: turned.promise }, { text: 'Twelve steps went well.' }]
    if (at === 12 && !isRefused) {
      isRefused = true
      return [{ status: 400, body: { error: { code: 'context_length_exceeded' } } }]
    }
    if (at === 14) return [{ text: 'All done.' }]
    at++
    return [
      { text: `Step ${at}. ${'It goes well. '.repeat(40)}` },
      { tool: 'Bash', input: { command: `echo ${at}` } },
    ]
  })
  await window.send('Work')
  await messages.getByText('Summing up what was said before…').waitFor()
  await messages.hover({ position: { x: 200, y: 20 } })
  await page.mouse.wheel(0, -300)
  await page.getByRole('button', { name: 'Scroll to bottom' }).waitFor()
  await page.waitForTimeout(700)
  const read = messages.getByText('Step 9.')
  const place = await read.boundingBox()
  turned.resolve()
  await messages.getByText('All done.').waitFor()
  await page.getByRole('button', { name: 'Retry' }).waitFor()
  expect(await read.boundingBox()).toEqual(place)
  for (const step of [1, 12, 14]) expect(await messages.getByText(`Step ${step}.`).count()).toBe(1)

  await page.getByRole('tab', { name: 'Context' }).click()
  const panel = page.getByRole('tabpanel')
  const countTokens = async () => Number(/([\d.]+)k tokens/.exec(await panel.innerText())?.[1])
  await panel.getByRole('button', { name: /Compress/ }).waitFor()
  const before = await countTokens()
  await panel.getByRole('button', { name: /Compress/ }).click()
  await panel.getByRole('textbox').press('Enter')
  const notes = messages.getByRole('button', { name: 'What stands above is summed up for the model' })
  await expect.poll(() => notes.count(), SOON).toBe(2)
  expect(await countTokens()).toBeGreaterThan(before)
  await notes.last().click()
  await messages.getByText('Twelve steps went well.').waitFor()
})
