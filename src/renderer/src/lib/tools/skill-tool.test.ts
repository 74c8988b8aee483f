/*
 * Loads a skill through a registry of its own, and checks the list of skills, the quoted script
 * path and the answers to bad names.
 */
import { expect, test } from 'vitest'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

test('a skill tells where its scripts lie, unless the agent works where they cannot be reached', async () => {
  const app = await startApplicationForPage({
    files: { "skills/it's/SKILL.md": '---\ndescription: Helps\n---\n\n\nDo it.' },
  })
  const { ipcClient } = await import('../../base/ipc/ipc-client.ts')
  const { createToolRegistry } = await import('../agent/tool-registry.ts')
  const { nameSkills, registerSkillTools } = await import('./skill-tool.ts')
  const registry = createToolRegistry()
  registerSkillTools(registry)
  // Replaces the handler registered above by one whose description lists the skills.
  await nameSkills(registry)
  expect(registry.get('Skill')?.definition.description).toContain("- **it's**: Helps")

  const load = async (SkillName: string, sshConnectionId?: string) => {
    const context = { ipc: ipcClient, signal: new AbortController().signal, sshConnectionId }
    return String((await registry.execute('Skill', { SkillName }, context)).content)
  }
  const text = await load("it's")
  // The quote in the folder's name is the hard case: a POSIX shell needs it closed, escaped and
  // reopened, so it's becomes 'it'\''s'.
  const script =
    process.platform === 'win32'
      ? `"${app.dataDir}\\skills\\it's/scripts/foo.py"`
      : `'${app.dataDir}/skills/it'\\''s/scripts/foo.py'`
  expect(text).toContain(`python ${script}`)
  // The blank lines after the front matter are gone; the one left comes from the handler.
  expect(text).toMatch(/<\/skill_context>\n\nDo it\.$/)
  expect(await load("it's", 'server')).toContain('cannot reach it')
  expect(await load('')).toBe('{"error":"SkillName is required"}')
  expect(await load('../secrets')).toContain('not found')
  ipcClient.close()
  await app.close()
})
