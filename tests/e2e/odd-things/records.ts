/** What lies in the data directory, which anybody may have edited or damaged. */
import { execFileSync } from 'node:child_process'
import { mkdir, readFile, rm, symlink, truncate, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { unlessMissing } from '#main/unless-missing.ts'
import { createTurns } from '#shared/in-turn.ts'
import { type Acts, LIAR, type Means } from './site.ts'

const MB = 1024 * 1024
/** Of every kind of record some that are none. */
const WRONG = JSON.stringify([
  null,
  7,
  [],
  { id: 'x' },
  { id: 'y', name: {}, type: [], config: 7, args: 7, env: [], url: 7 },
])

/** What may have become of a file. */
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

/** What comes from others may have any length. */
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

/** Each is read again whenever somebody asks for it. */
const READ_AGAIN = ['plugins.json', 'mcp-servers.json', 'ssh.json', 'known_hosts']
export const RECORDS = [...READ_AGAIN, 'settings.json', 'config.json']
export const TEXTS = ['skills/odd/SKILL.md', 'agents/odd.md', 'prompts/odd.md']

/** Two at the same time would damage what the other one has damaged, and keep it as sound. */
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
    // Without its settings, the host would ask the real markets.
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
