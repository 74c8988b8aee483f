import { once } from 'node:events'
import { chmod, copyFile, readdir, readFile, rm, stat, truncate, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, expect, test } from 'vitest'
import type { DamagedFile } from '#shared/services/damaged-files.ts'
import { type Application, startApplication } from '#tests/support/application.ts'

let app: Application
afterEach(() => app.close())

const SESSIONS = ['a', 'b', 'c']

/** Messages of every size, some of them deleted again. */
async function fill() {
  const messages = Array.from({ length: 240 }, (_, index) => ({
    id: `message-${index}`,
    sessionId: SESSIONS[index % 3] ?? '',
    role: 'user',
    content: JSON.stringify(`${index} 字`.repeat(index % 40 ? 20 + index : 5000)),
    createdAt: index,
    sortOrder: Math.floor(index / 3),
  }))
  for (const message of messages) await app.invoke('DbService.addMessage', message)
  for (const sessionId of SESSIONS) {
    await app.invoke('DbService.truncateMessagesFrom', { sessionId, fromSortOrder: 70 })
  }
  return new Map(messages.slice(0, 210).map(({ id, content }) => [id, content]))
}

async function kill() {
  app.process.kill('SIGKILL')
  await once(app.process, 'exit')
}

async function restart() {
  app = await startApplication({ home: app.home })
  const notices: DamagedFile[] = []
  app.on('DamagedFiles.setAside', (notice) => notices.push(notice))
  return notices
}

async function readAll() {
  const lists = await Promise.all(SESSIONS.map((id) => app.invoke('DbService.listMessages', id)))
  return new Map(lists.flat().map(({ id, content }) => [id, content]))
}

test.each([
  ['emptied', (file: string) => truncate(file)],
  ['lost', (file: string) => rm(file)],
])('when the database is %s, the log beside it still gives every message', async (_name, damage) => {
  app = await startApplication()
  const messages = await fill()
  await kill()
  const file = join(app.dataDir, 'data.db')
  const log = await readFile(`${file}-wal`)
  await damage(file)
  const notices = await restart()
  expect(await readAll()).toEqual(messages)
  expect(notices).toEqual([{ content: 'conversations', keptAs: expect.stringContaining('data.damaged-') }])
  expect((await readFile(`${notices[0]?.keptAs}-wal`)).equals(log)).toBe(true)
})

test('one damaged page, wherever it is, costs no message that can still be read', async () => {
  app = await startApplication()
  const messages = await fill()
  const file = join(app.dataDir, 'data.db')
  app = await app.restart()
  await kill()
  const whole = await readFile(file)
  const pages = whole.length / 4096
  for (let round = 0; round < 12; round++) {
    // The first one describes all the others.
    const page = Math.floor((round * pages) / 12)
    await writeFile(file, Buffer.from(whole).fill(round % 2 ? 0xa5 : 0, page * 4096, (page + 1) * 4096))
    await copyFile(file, `${file}.copy`)
    const readable = readSingly(`${file}.copy`, messages.keys())

    const notices = await restart()
    const rescued = await readAll()
    for (const [id, content] of readable) expect([page, id, rescued.get(id)]).toEqual([page, id, content])
    // A page holds a few dozen at most.
    expect(rescued.size).toBeGreaterThan(messages.size - 40)
    // With the first page the list of the free ones is lost, on which deleted messages still stand.
    if (page) expect([...rescued.keys()].filter((id) => !messages.has(id))).toEqual([])
    if (notices[0]) expect((await stat(notices[0].keptAs)).size).toBe(whole.length)
    await kill()
    for (const name of await readdir(app.dataDir)) {
      if (name.startsWith('data.')) await rm(join(app.dataDir, name))
    }
  }
})

function readSingly(file: string, ids: Iterable<string>): Map<string, string> {
  const found = new Map<string, string>()
  const db = new DatabaseSync(file)
  for (const id of ids) {
    try {
      const row = db.prepare('SELECT content FROM messages WHERE id = ?').get(id)
      if (row) found.set(id, String(row.content))
    } catch {
      // It is on the damaged page.
    }
  }
  db.close()
  return found
}

test.runIf(process.platform !== 'win32')(
  'a start makes the data private again, and outlives a damaged lock',
  async () => {
    app = await startApplication({ files: { 'settings.json': '{}' } })
    await kill()
    const names = ['data.db', 'settings.json', 'logs', '.']
    for (const name of names) await chmod(join(app.dataDir, name), 0o755)
    await writeFile(join(app.dataDir, 'instance.lock'), 'garbage '.repeat(300))
    await restart()
    const modes = await Promise.all(
      [...names, 'data.db-wal'].map(async (name) => (await stat(join(app.dataDir, name))).mode & 0o777),
    )
    expect(modes).toEqual([0o600, 0o600, 0o700, 0o700, 0o600])
  },
)
