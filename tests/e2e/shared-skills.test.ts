import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startSkillsServer } from '../peers/skills/skills-server.ts'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { composerOf } from '../support/browser.ts'
import { listen, type OpenServer } from '../support/listen.ts'

let work: AgentWindow
let server: Awaited<ReturnType<typeof startSkillsServer>>
let accounts: OpenServer

beforeAll(async () => {
  const user = { id: 'kim', email: 'kim@example.com', nickname: 'Kim', avatar: '' }
  const answer = JSON.stringify({ success: true, token: 'account-token', user })
  ;[server, accounts] = await Promise.all([
    startSkillsServer(),
    listen(createServer((_request, response) => void response.end(answer))),
  ])
  const settings = { skillsServerUrl: server.address, accountServiceUrl: accounts.address }
  work = await openAgentWindow({}, undefined, { files: { 'settings.json': JSON.stringify(settings) } })
})
afterAll(() => Promise.all([work.close(), server.close(), accounts.close()]))

test('a folder becomes a skill, and is published once its owner has signed in and seen what goes out', async () => {
  const { page, model, folder, app } = work
  await composerOf(page).waitFor()
  await mkdir(join(folder, 'invoices'))
  await writeFile(join(folder, 'invoices', 'SKILL.md'), 'Lays out invoices')
  await writeFile(join(folder, 'invoices', '.env'), 'KEY=secret')

  await page.getByRole('button', { name: 'Skills', exact: true }).click()
  await page.getByText('Nothing has been shared yet').waitFor()
  await page.getByRole('radio', { name: 'My Skills' }).press('Space')
  await page.getByRole('button', { name: 'Add Skill' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Type a path' }).click()
  await dialog.getByRole('textbox', { name: 'Path' }).fill(join(folder, 'invoices'))
  await page.keyboard.press('Enter')
  model.setScript([{ text: '{"passed": true, "risks": []}' }])
  await dialog.getByRole('button', { name: 'Choose', exact: true }).click()
  await dialog.getByRole('button', { name: 'Install' }).click()
  await page.getByText('Skill "invoices" added').waitFor()

  const publish = page.getByRole('button', { name: 'Publish to shared' })
  await publish.click()
  await dialog.getByText('Publishing a skill needs an account').waitFor()
  await dialog.getByRole('textbox').first().fill('kim@example.com')
  await page.keyboard.press('Enter')
  await dialog.getByRole('textbox').last().fill('123456')
  await page.keyboard.press('Enter')
  await dialog.waitFor({ state: 'detached' })

  await publish.click()
  const question = page.getByRole('alertdialog')
  await question.getByText('This sends 1 file, 17 B: SKILL.md').waitFor()
  await question.getByText('.env').waitFor()
  await question.getByRole('button', { name: 'Publish' }).click()
  await page.getByText('Published to shared space').waitFor()
  expect(server.skills.get('invoices')).toMatchObject([
    { created_by: 'kim', files: [{ path: 'SKILL.md', content: 'Lays out invoices' }] },
  ])

  await page.getByRole('radio', { name: 'Shared Space' }).press('Space')
  await page.getByRole('listitem').filter({ hasText: 'invoices' }).getByText('Installed').waitFor()
  await page.getByRole('radio', { name: 'My Skills' }).press('Space')
  await page.getByRole('button', { name: /^invoices/ }).click()

  server.add(
    'invoices',
    [{ path: 'SKILL.md', content: 'By somebody else' }],
    'Li',
    new Date(Date.now() + 60_000),
  )
  await publish.click()
  await question.getByRole('button', { name: 'Publish' }).click()
  await page.getByText('Publish failed: Somebody has published a newer version').waitFor()
  await page.getByRole('button', { name: 'Sync first' }).click()
  await dialog.getByRole('button', { name: 'Replace' }).click()
  await page.locator('pre', { hasText: 'By somebody else' }).waitFor()
  expect(await readFile(join(app.dataDir, 'skills', 'invoices', '.env'), 'utf8')).toBe('KEY=secret')
})
