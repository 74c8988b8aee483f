import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Feishu, startFeishu } from '../peers/bots/feishu.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { blackPicture } from '../support/black-picture.ts'

let window: AgentWindow
let feishu: Feishu
beforeAll(async () => {
  feishu = await startFeishu()
  const names = { provider: 'Scripted', model: 'scripted', seesPictures: true }
  window = await openAgentWindow({}, undefined, { env: feishu.env, names })
})
afterAll(async () => {
  await window.close()
  await feishu.close()
})

test('a person enters the keys of a bot, starts it, and it answers with the rights that it was given', async () => {
  const { page, model, app } = window
  await page.getByRole('main').first().waitFor()
  await page.keyboard.press('Control+,')
  await page.getByRole('navigation', { name: 'Settings' }).getByRole('button', { name: 'Plugins' }).click()
  const start = page.getByRole('button', { name: 'Start', exact: true })
  const state = page.getByRole('status').filter({ hasText: /Running|Stopped|Error/ })
  await page.getByRole('switch', { name: 'Feishu Bot: Enabled' }).click()
  await start.click()
  await state.getByText('Missing required config').waitFor()

  await page.getByLabel('Bot Name').fill('Order Desk')
  await page.getByLabel('App ID').fill(feishu.config.appId ?? '')
  await page.getByLabel('App Secret').fill(` ${feishu.config.appSecret} `)
  // The bot starts with what was typed a moment ago.
  await start.click()
  await state.getByText('Running', { exact: true }).waitFor()
  const readStored = () => readFile(join(app.dataDir, 'plugins.json'), 'utf8')
  const stored = await readStored()
  expect(stored).toContain('Order Desk')
  expect(stored).not.toContain(feishu.config.appSecret)

  const command = { tool: 'Bash', input: { command: 'echo late' } }
  model.setScript([[command], [{ text: 'I cannot look.' }]])
  feishu.say('What is late?', { chatId: 'oc_1', inGroup: true })
  await expect.poll(() => feishu.sent.map(({ text }) => text)).toEqual(['I cannot look.'])

  await page.getByRole('button', { name: 'Back' }).click()
  await page
    .getByRole('navigation', { name: 'Conversations' })
    .getByRole('button', { name: 'Orders' })
    .click()
  await page.getByRole('article', { name: 'Orders' }).getByText('Ada: What is late?').waitFor()
  await page.getByText('Order Desk may not run commands.').waitFor()
  await page.getByRole('button', { name: 'Model: scripted' }).click()
  await page.getByText('For all chats of Order Desk').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Permissions' }).click()
  const shell = page.getByRole('switch', { name: 'Shell Execution' })
  await shell.click()
  await expect.poll(readStored).toContain('"allowShell": true')
  model.setScript([[command], [{ text: 'Now I can.' }]])
  feishu.say('And now?', { chatId: 'oc_1', inGroup: true })
  await expect.poll(() => feishu.sent.at(-1)?.text).toBe('Now I can.')
  expect(JSON.stringify(model.requests.at(-1)?.body)).toContain('late\\\\n')

  // A photo as large as a phone takes it, which the model would refuse.
  const photo = Buffer.concat([blackPicture(3000, 30), Buffer.alloc(1_000_000)])
  model.setScript([{ text: 'It is black.' }])
  feishu.say('What is this?', { chatId: 'oc_1', inGroup: true, picture: photo })
  await expect.poll(() => feishu.sent.at(-1)?.text).toBe('It is black.')
  const [, shown = ''] = JSON.stringify(model.requests.at(-1)?.body).match(/base64,([^"]+)/) ?? []
  expect(Buffer.from(shown, 'base64').readUInt32BE(16)).toBe(2000)

  const chats = page.getByRole('region', { name: 'Conversations' })
  await chats.getByRole('button', { name: 'Refresh' }).click()
  await chats.getByRole('button', { name: 'Orders' }).click()
  await page.getByText('Now I can.').waitFor()
  await page.getByRole('button', { name: 'Permissions' }).first().click()
  await chats.getByText('Orders').hover()
  await chats.getByRole('button', { name: 'Delete conversation' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await chats.getByText('Plugin conversation history will appear here.').waitFor()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect.poll(() => page.getByRole('button', { name: 'Orders' }).count()).toBe(0)
})

test('what waits behind an answer when the window is reloaded gets its answer from the next one, once', async () => {
  const { page, model, app } = window
  const begun = feishu.sent.length
  const countRouted = () => app.log().match(/Routed message/g)?.length ?? 0
  const before = countRouted()
  model.setScript([
    [{ thinking: 'Hm' }, { text: 'Let me look.' }, { wait: 'forever' }],
    [{ text: 'On Friday.' }],
  ])
  feishu.say('What is late?')
  await expect.poll(() => feishu.sent.at(-1)?.text).toBe('Let me look.')
  feishu.say('And when does it come?')
  await expect.poll(countRouted).toBe(before + 2)
  for (let reloads = 0; reloads < 2; reloads++) {
    await page.reload()
    // The reply still has the words that only the window before the reload had shown.
    await expect.poll(() => feishu.sent.at(-1)?.text).toBe('Let me look.\n\nOn Friday.')
  }
  expect(feishu.sent).toHaveLength(begun + 2)
})

test('beside the files of a chat, its owner sees why an answer to him has failed, also behind what the bot has said', async () => {
  const { page, model, app, send } = window
  const note = { tool: 'Write', input: { file_path: 'order.md', content: 'Five pounds of Assam' } }
  model.setScript([[note], [{ text: 'Noted in [order.md](order.md).' }]])
  feishu.say('I order five pounds', { chatId: 'oc_order', inGroup: true })
  const chats = page.getByRole('navigation', { name: 'Conversations' })
  await expect.poll(() => feishu.sent.at(-1)?.text).toContain('Noted')
  await chats.getByRole('button', { name: 'Orders' }).first().click()
  await page.getByRole('tab', { name: 'Files' }).click()
  const made = page.getByRole('tree', { name: 'oc_order', exact: true }).getByRole('treeitem')
  await made.hover()
  // The owner's agent works in another folder, so the file's whole path goes into the message.
  await made.getByRole('button').click()
  const field = page.getByRole('textbox').last()
  await expect.poll(() => field.inputValue()).toMatch(/^\S+oc_order.order\.md$/)
  await field.fill('')
  await page.getByRole('tab', { name: 'Tasks' }).click()
  await page.getByRole('button', { name: 'order.md', exact: true }).last().click()
  await page.getByRole('complementary', { name: 'order.md' }).getByText('Five pounds of Assam').waitFor()

  const bots: { id: string; type: string }[] = JSON.parse(
    await readFile(join(app.dataDir, 'plugins.json'), 'utf8'),
  )
  const plugin_id = bots.find(({ type }) => type === feishu.type)?.id
  const message = { plugin_id, chat_id: 'oc_order', content: 'It comes on Friday.' }
  model.setScript([[{ tool: 'PluginSendMessage', input: message }], [{ status: 402 }]])
  await send('Tell her that it comes on Friday')
  // On another page the question names the bot and not the chat, whose name anybody there may have chosen.
  await page.getByRole('button', { name: 'Allow' }).waitFor()
  await page.keyboard.press('Control+n')
  await page
    .getByRole('alertdialog')
    .getByText(/In the conversation “(Order Desk|Feishu Bot)”/)
    .waitFor()
  await page.getByRole('button', { name: 'Allow' }).click()
  await chats.getByRole('button', { name: 'Orders' }).first().click()
  await expect.poll(() => feishu.sent.at(-1)?.text).toBe('It comes on Friday.')
  await page.locator('[data-transcript]').getByText('Your balance at Scripted is used up').waitFor()
})
