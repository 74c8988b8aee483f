/** Damages files in the host's data directory, which anybody may have edited, and has the host read them. */
import { execFileSync } from 'node:child_process'
import { mkdir, readFile, rm, symlink, truncate, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { unlessMissing } from '#main/unless-missing.ts'
import { createTurns } from '#shared/in-turn.ts'
import { type Acts, LIAR, type Means } from './site.ts'

const MB = 1024 * 1024
/** A list of entries that no file should have. */
const WRONG = JSON.stringify([
  null,
  7,
  [],
  { id: 'x' },
  { id: 'y', name: {}, type: [], config: 7, args: 7, env: [], url: 7 },
])

/** Ways to damage a file, by name. */
export const DAMAGES: Record<string, (path: string, before: Buffer) => unknown> = {
  'half of it': (path, before) => writeFile(path, before.subarray(0, before.length / 2)),
  'nothing in it': (path) => writeFile(path, ''),
  'null in it': (path) => writeFile(path, 'null'),
  'wrong records in it': (path) => writeFile(path, WRONG),
  'noise in it': (path) => writeFile(path, Buffer.alloc(MB, '\xff\0{"')),
  'zeros behind it': async (path, before) => {
    await writeFile(path, before)
    await truncate(path, before.length + MB)
  },
  'a pipe in its place': (path) => execFileSync('mkfifo', [path]),
  'a folder in its place': (path) => mkdir(path),
  'a device in its place': (path) => symlink('/dev/zero', path),
}

/** Texts that come from others may also have any length, so one of their damages is a vast size. */
const DAMAGES_OF_TEXTS: typeof DAMAGES = {
  ...DAMAGES,
  'no end in sight': async (path, before) => {
    await writeFile(path, before)
    await truncate(path, 150 * MB)
  },
}

export async function damage(path: string, kind: string, before: Buffer | null = null): Promise<void> {
  await rm(path, { recursive: true, force: true })
  await mkdir(dirname(path), { recursive: true })
  await DAMAGES_OF_TEXTS[kind]?.(path, before ?? Buffer.from('{"a":"b"}'))
}

/** Files that are read again whenever somebody asks for what they hold. */
const READ_AGAIN = ['plugins.json', 'mcp-servers.json', 'ssh.json', 'known_hosts']
export const RECORDS = [...READ_AGAIN, 'settings.json', 'config.json']
export const TEXTS = ['skills/odd/SKILL.md', 'agents/odd.md', 'prompts/odd.md']

/** Damages a file only once at a time: a second damage would take the damaged file for the sound one, and restore that. */
const inTurn = createTurns()

export const actsOnRecords = ({ app, ask, pick }: Means): Acts => {
  const damaging = (names: string[], kinds: typeof DAMAGES, read: () => Promise<unknown>[]) => {
    const path = join(app.dataDir, pick(names))
    const kind = pick(Object.keys(kinds))
    return inTurn(path, async () => {
      const before = await readFile(path).catch(unlessMissing)
      await damage(path, kind, before)
      try {
        await Promise.allSettled(read())
      } finally {
        await rm(path, { recursive: true, force: true })
        if (before) await writeFile(path, before)
      }
    })
  }
  const named = { name: 'odd' }
  return {
    // `settings.json` stays whole: without it, the host would ask the real markets.
    'read a damaged record': () =>
      damaging(READ_AGAIN, DAMAGES, () => [
        ask('PluginHost.readPlugins'),
        ask('PluginHost.listPlugins'),
        ask('McpService.listServers'),
        ask('SshService.listConnections'),
        ask('SshService.testConnection', { id: LIAR }),
      ]),
    'read a text that is none': () =>
      damaging(TEXTS, DAMAGES_OF_TEXTS, () => [
        ask('SkillsService.listSkills'),
        ask('SkillsService.loadSkill', named),
        ask('AgentCatalog.listAgents'),
        ask('AgentCatalog.loadAgent', named),
        ask('PromptLibrary.listPrompts'),
        ask('PromptLibrary.loadPrompt', named),
      ]),
  }
}
