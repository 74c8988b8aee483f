import { readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from '#tests/support/application.ts'

const AGENTS = {
  'a-full.md':
    '---  \r\nname: "Full"\r\ndescription: Reviews: all of it\r\nicon: eye\r\nallowedTools: Read , Write,\r\nmaxIterations: many\r\ntemperature: 0.2\r\nmodel: m\r\n---\r\n\r\nDo it.\n---\nAll of it.\n',
  'b-short.md': '---\nname: Short\ndescription: D\nname: Second\n---\n',
  'c-no-head.md': 'name: None\ndescription: D',
  'd-no-description.md': '---\nname: None\n---\ntext',
}

let app: Application
beforeAll(async () => {
  const agents = Object.entries(AGENTS).map(([name, text]) => [`agents/${name}`, text])
  const files = { 'prompts/codex-instructions.md': 'mine', 'settings.json': 'secret' }
  app = await startApplication({ files: { ...files, ...Object.fromEntries(agents) } })
})
afterAll(() => app.close())

test('an agent file gives what it says, and the rest by default', async () => {
  const agents = await app.invoke('AgentCatalog.listAgents')
  expect(agents.find(({ name }) => name === 'Full')).toEqual({
    name: 'Full',
    description: 'Reviews: all of it',
    icon: 'eye',
    allowedTools: ['Read', 'Write'],
    maxIterations: 0,
    temperature: 0.2,
    model: 'm',
    systemPrompt: 'Do it.\n---\nAll of it.\n',
  })
  expect(await app.invoke('AgentCatalog.loadAgent', { name: 'Short' })).toEqual({
    name: 'Short',
    description: 'D',
    allowedTools: ['Read', 'Glob', 'Grep', 'LS'],
    maxIterations: 0,
    systemPrompt: 'You are Short, a specialized agent.',
  })
  expect(await app.invoke('AgentCatalog.loadAgent', { name: 'None' })).toEqual({
    error: 'Agent "None" not found',
  })
})

test('a prompt is found by its last name alone, the user’s own before ours', async () => {
  const load = (name: string) => app.invoke('PromptLibrary.loadPrompt', { name })
  expect(await load(' codex-instructions ')).toEqual({ content: 'mine' })
  expect(await load('../../codex-instructions.md')).toEqual({ content: 'mine' })
  expect(await load('../settings.json')).toEqual({ error: 'Prompt "../settings.json" not found' })
  expect(await load('..')).toEqual({ error: 'Prompt ".." not found' })
  expect(await load(' ')).toEqual({ error: 'Prompt name is required' })
  expect(await app.invoke('PromptLibrary.listPrompts')).toContain('codex-instructions')
  await rm(join(app.dataDir, 'prompts/codex-instructions.md'))
  expect(await load('codex-instructions')).toEqual({ content: expect.stringContaining('`Edit`') })
})

test('what comes with the application is complete, comes back when deleted, and keeps the edits', async () => {
  const folder = join(app.dataDir, 'agents')
  const bundled = (await readdir('resources/agents')).toSorted()
  expect((await readdir(folder)).toSorted()).toEqual([...Object.keys(AGENTS), ...bundled].toSorted())
  const invalid = 2
  expect(await app.invoke('AgentCatalog.listAgents')).toHaveLength(
    bundled.length + Object.keys(AGENTS).length - invalid,
  )

  const [deleted = '', edited = ''] = bundled
  await rm(join(folder, deleted))
  await writeFile(join(folder, edited), 'edited')
  app = await app.restart()
  expect(await readFile(join(folder, deleted), 'utf8')).toBe(
    await readFile(join('resources/agents', deleted), 'utf8'),
  )
  expect(await readFile(join(folder, edited), 'utf8')).toBe('edited')
})
