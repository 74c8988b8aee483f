import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { PICTURE } from '../peers/mcp-server/offer.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { composerOf } from '../support/browser.ts'

const PROGRAM = fileURLToPath(new URL('../peers/mcp-server/stdio.ts', import.meta.url))

let work: AgentWindow
let list: string
beforeAll(async () => {
  work = await openAgentWindow()
  list = join(work.app.dataDir, 'mcp-servers.json')
  const desk = { id: 'desk', name: 'Desk', enabled: true, transport: 'stdio', command: 'none', createdAt: 1 }
  await writeFile(list, JSON.stringify([desk]))
})
afterAll(() => work.close())

const sent = () =>
  work.model.requests.at(-1)?.body as { messages: { role: string; content: unknown }[]; tools: object[] }
const offered = () =>
  sent()
    .tools.map((tool) => (tool as { function: { name: string } }).function.name)
    .filter((name) => name.startsWith('mcp__'))

test('a server is set up, connected with what was typed last, and used by the agent', async () => {
  const { page, model, send } = work
  await composerOf(page).waitFor()
  await page.keyboard.press('Control+,')
  await page.getByRole('button', { name: 'MCP Servers' }).click()
  const connect = page.getByRole('button', { name: 'Connect', exact: true })
  await connect.click()
  await page.getByText('none ended with exit code 127').first().waitFor()
  await page.getByText('The program was not found.').first().waitFor()

  await page.getByRole('textbox', { name: 'Command' }).fill(process.execPath)
  await page.getByRole('textbox', { name: 'Arguments' }).fill(`"${PROGRAM}" `)
  await connect.click()
  await page.getByText('Repeats a text').waitFor()
  expect(JSON.parse(await readFile(list, 'utf8'))).toMatchObject([
    { command: process.execPath, args: [PROGRAM] },
  ])
  await page.getByRole('tab', { name: 'prompts' }).click()
  await page.getByText('Args: who').waitFor()

  model.setScript([
    [
      { tool: 'mcp__desk__echo', input: { text: 'hello' } },
      { tool: 'mcp__desk__echo', input: {} },
      { tool: 'mcp__desk__picture', input: {} },
    ],
    [{ text: 'All done' }],
  ])
  await page.getByRole('button', { name: 'Conversations', exact: true }).click()
  await send('Go')
  const question = page.getByRole('alertdialog', { name: 'Permission Required' })
  for (const call of ['Desk · echo', 'Desk · picture']) {
    await question.getByText(call, { exact: true }).waitFor()
    await question.getByRole('button', { name: 'Allow' }).click()
  }
  await page.getByText('All done').waitFor()
  // The server's tool `odd.name` is offered without its dot, which no model takes.
  expect(offered()).toEqual(
    ['echo', 'environment', 'picture', 'odd_name', 'crash', 'hang'].map((name) => `mcp__desk__${name}`),
  )
  await page.getByRole('button', { name: 'failed Desk · echo × 2' }).waitFor()
  await page.getByRole('button', { name: 'Desk · picture' }).click()
  await page.getByText('One white dot', { exact: true }).waitFor()
  await page.getByRole('img', { name: 'Tool output' }).waitFor()
  const [system] = sent().messages
  expect(system?.content).toContain('- **Desk** (6 tools, transport: stdio)')
  const results = sent().messages.filter(({ role }) => role === 'tool')
  expect(results.map(({ content }) => content)).toEqual([
    '{"content":[{"type":"text","text":"hello"}]}',
    '{"error":"text is missing"}',
    [
      {
        type: 'text',
        text: '{"content":[{"type":"text","text":"One white dot"},{"type":"image","mimeType":"image/png"}]}',
      },
      { type: 'image_url', image_url: { url: `data:image/png;base64,${PICTURE}` } },
    ],
  ])
})

test('what its README says is pasted, and a line that nobody understands stays and is told', async () => {
  const { page } = work
  await page.keyboard.press('Control+,')
  await page.getByRole('button', { name: 'MCP Servers' }).click()
  await page.getByRole('button', { name: 'Add MCP Server' }).click()
  await page.getByRole('textbox', { name: 'Name' }).fill('Pasted')
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  const field = (name: string) => page.getByRole('textbox', { name })
  const connect = page.getByRole('button', { name: 'Connect', exact: true })
  await field('Command').fill(`"${process.execPath}" --no-warnings ${PROGRAM}`)
  await field('Environment Variables').fill('"TOKEN": "a",\nKEY b')
  await connect.click()
  await page.getByText('This is not understood: KEY b').waitFor()
  await page.getByText('Repeats a text').waitFor()
  expect(JSON.parse(await readFile(list, 'utf8')).at(-1)).toMatchObject({
    command: process.execPath,
    args: ['--no-warnings', PROGRAM],
    env: { TOKEN: '', '': '' },
  })
  await page.getByRole('button', { name: 'Desk' }).click()
  await page.getByRole('button', { name: 'Pasted' }).click()
  expect(await field('Environment Variables').inputValue()).toBe('TOKEN=a\nKEY b')

  await field('Command').fill(
    '{"mcpServers": {"x": {"url": "http://localhost:1/mcp", "headers": {"A": "b"}}}}',
  )
  await field('Headers').waitFor()
  expect(await field('Address').inputValue()).toBe('http://localhost:1/mcp')
  expect(await field('Headers').inputValue()).toBe('A: b')
  await page.getByRole('button', { name: 'Delete Server' }).click()
  await page.getByRole('alertdialog').getByRole('button').last().click()
  await field('Command').waitFor()
  await page.getByRole('button', { name: 'Back', exact: true }).click()
})

test('a server is taken from the agent in the composer, also for the next window, and in the settings', async () => {
  const { page, model, send } = work
  const ask = async (text: string) => {
    model.setScript([{ text: `Answer to ${text}` }])
    await send(text)
    await page.getByText(`Answer to ${text}`).waitFor()
    return offered().length
  }
  const toggle = async () => {
    await page.getByRole('button', { name: 'Add actions' }).click()
    await page.getByRole('menuitem', { name: 'MCP Servers' }).press('ArrowRight')
    await page.getByRole('menuitemcheckbox', { name: 'Desk' }).click()
    await page.keyboard.press('Escape')
    await page.getByRole('menu').first().waitFor({ state: 'detached' })
  }
  await page.getByRole('img', { name: 'Active MCP servers: Desk' }).waitFor()
  await toggle()
  expect(await ask('one')).toBe(0)
  await page.reload()
  await page.getByRole('button', { name: 'Add actions' }).waitFor()
  expect(await ask('two')).toBe(0)
  await toggle()
  expect(await ask('three')).toBe(6)

  await page.keyboard.press('Control+,')
  await page.getByRole('button', { name: 'MCP Servers' }).click()
  await page.getByRole('switch', { name: 'Enabled' }).click()
  // A server that is off can be connected all the same, to see what it has.
  await page.getByRole('button', { name: 'Connect', exact: true }).click()
  await page.getByText('Repeats a text').waitFor()
  await page.getByRole('textbox', { name: 'Search servers' }).fill('none')
  await page.getByText('No matching results').waitFor()
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  expect(await ask('four')).toBe(0)

  await page.keyboard.press('Control+,')
  await page.getByRole('button', { name: 'MCP Servers' }).click()
  await page.getByRole('button', { name: 'Delete Server' }).click()
  await page.getByRole('alertdialog').getByRole('button').last().click()
  await page.getByText('No MCP servers configured').waitFor()
  await page.getByRole('button', { name: 'Add MCP Server' }).and(page.locator(':focus')).waitFor()
})

test('whoever presses Enter again while the dialog closes has added one server', async () => {
  const { page } = work
  await page.keyboard.press('Control+,')
  await page.getByRole('button', { name: 'MCP Servers' }).click()
  await page.getByRole('button', { name: 'Add MCP Server' }).click()
  await page.getByRole('textbox', { name: 'Name' }).fill('Once')
  for (let times = 0; times < 3; times++) await page.keyboard.press('Enter')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  const names = JSON.parse(await readFile(list, 'utf8')).map(({ name }: { name: string }) => name)
  expect(names.filter((name: string) => name === 'Once')).toHaveLength(1)
})
