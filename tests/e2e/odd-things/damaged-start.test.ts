/** Starts the application again after its stored files were edited, damaged or replaced. */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from '../../support/application.ts'
import { DAMAGES, damage, RECORDS, TEXTS } from './records.ts'

const ENTRY = fileURLToPath(new URL('../../../src/main/start.mjs', import.meta.url))

let app: Application
beforeAll(async () => {
  app = await startApplication({ entry: ENTRY })
  const session = { id: 'work', title: 'Work', mode: 'tavrin', createdAt: 1, updatedAt: 1 }
  await app.invoke('DbService.createSession', session)
  for (const file of ['SettingsFile', 'ConfigStore'] as const)
    await app.invoke(`${file}.set`, { key: 'a', value: 'b' })
})
afterAll(() => app.close())

test.each(Object.keys(DAMAGES))('with %s, no file takes another one along', async (kind) => {
  for (const name of [...RECORDS, ...TEXTS]) await damage(join(app.dataDir, name), kind)
  app = await app.restart()
  // Each service answers with what it has, or says that it cannot read its file.
  await Promise.allSettled([
    app.invoke('SettingsFile.get'),
    app.invoke('ConfigStore.get'),
    app.invoke('PluginHost.listPlugins'),
    app.invoke('McpService.listServers'),
    app.invoke('SshService.listConnections'),
    app.invoke('PromptLibrary.loadPrompt', { name: 'odd' }),
  ])
  expect(await app.invoke('DbService.listSessions')).toMatchObject([{ id: 'work' }])
  expect(await app.invoke('SkillsService.listSkills')).toContainEqual(
    expect.objectContaining({ name: 'code-review' }),
  )
  expect(await app.invoke('AgentCatalog.listAgents')).toContainEqual(
    expect.objectContaining({ name: 'CodeReview' }),
  )
})

test.each(['a pipe in its place', 'a folder in its place'])(
  '%s, the database is said to be none',
  async (kind) => {
    const database = join(app.dataDir, 'data.db')
    await damage(database, kind)
    await expect(app.restart()).rejects.toThrow(`could not open ${database}`)
    await rm(database, { recursive: true })
    app = await app.restart()
  },
)
