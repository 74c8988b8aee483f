/*
 * Damages real database files and checks which rows come back. Some tests start the whole
 * application, kill it and start it again on the same home; the others call the database modules
 * in this process, with the home folder set through the environment. In these, closeDb must come
 * before a file is read, overwritten or removed, so that no open connection or log gets in the
 * way. What a test leaves in app and home is cleared after it.
 */
import { once } from 'node:events'
import { chmod, mkdtemp, readdir, readFile, rm, stat, truncate, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, expect, test, vi } from 'vitest'
import type { PluginSessionTask } from '#shared/services/bots.ts'
import type { DamagedFile } from '#shared/services/damaged-files.ts'
import { type Application, startApplication } from '#tests/support/application.ts'
import { listQuestions, putQuestion } from '../bot-mail.ts'
import { closeDb, getDb, survivingDamage } from '../database.ts'
import { listMessages, replaceMessages, truncateMessagesFrom } from '../messages.ts'
import { findAll } from '../query.ts'
import { createSession } from '../sessions.ts'

/**
 * Kept outside the tests so that afterEach can clean up even when a test fails halfway.
 */
let app: Application | undefined
let home: string | undefined
// The application is closed before the folder goes, since Windows does not delete files that are
// open. The retries help where one is released a little late.
afterEach(async () => {
  await app?.close()
  app = undefined
  vi.unstubAllEnvs()
  if (home) await rm(home, { recursive: true, maxRetries: 5 })
  home = undefined
})

/** Messages of every size; long ones go on on further pages of the file. */
const MESSAGES = Array.from({ length: 240 }, (_, index) => ({
  id: `message-${index}`,
  sessionId: index % 2 ? 'odd' : 'even',
  role: 'user',
  content: JSON.stringify(`${index} 字`.repeat(index % 40 ? 20 + index : 5000)),
  createdAt: index,
  sortOrder: index >> 1,
}))

/**
 * With index >> 1 as the order, each conversation counts from 0 to 119: messages 180 and 181 both
 * get 90, one in each.
 */
const TRANSCRIPTS = ['even', 'odd'].map((sessionId) => ({
  sessionId,
  messages: MESSAGES.filter((message) => message.sessionId === sessionId),
}))

/** Each round damages another part of the file. */
const ROUNDS = 14

/**
 * A killed process can't close its database, so the log stays beside the file with what was not
 * yet copied over. The damage waits for the exit, as the process could still write until then.
 */
async function killAndDamage(running: Application, damage: () => Promise<unknown>): Promise<Application> {
  running.process.kill('SIGKILL')
  await once(running.process, 'exit')
  await damage()
  return startApplication({ home: running.home })
}

test.each([
  ['emptied', (file: string) => truncate(file)],
  ['lost', (file: string) => rm(file)],
])('when the database is %s, the log beside it still gives every message', async (_name, damage) => {
  const running = await startApplication()
  app = running
  for (const transcript of TRANSCRIPTS) await running.invoke('DbService.replaceMessages', transcript)
  const file = join(running.dataDir, 'data.db')
  let log: Buffer | undefined
  const restarted = await killAndDamage(running, async () => {
    // Read before the restart, because a rescue deletes the old log once it has been copied.
    log = await readFile(`${file}-wal`)
    await damage(file)
  })
  app = restarted
  // Listens before the first query, so that a notice sent during the queries is not missed.
  const notice = new Promise<DamagedFile>((resolve) => restarted.on('DamagedFiles.setAside', resolve))
  const stored = await Promise.all(
    ['even', 'odd'].map((id) => restarted.invoke('DbService.listMessages', id)),
  )
  const contents = new Map(stored.flat().map(({ id, content }) => [id, content]))
  expect(contents).toEqual(new Map(MESSAGES.map(({ id, content }) => [id, content])))
  expect(await readFile(`${(await notice).keptAs}-wal`)).toEqual(log)
})

test('one damaged page, wherever it is, costs no message that can still be read', async () => {
  home = await mkdtemp(join(tmpdir(), 'zenthari-rescue-'))
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home)
  vi.stubEnv('USERPROFILE', home)
  TRANSCRIPTS.forEach(replaceMessages)
  // Cuts off the end of one conversation, up to 30 long messages. Their pages become free but
  // still hold the old rows, which a rescue must not bring back.
  truncateMessagesFrom({ sessionId: 'odd', fromSortOrder: 90 })
  // Closing the last connection moves the log into the file, so the copy taken below is complete.
  closeDb()
  const folder = join(home, '.Zenthari')
  const file = join(folder, 'data.db')
  const whole = await readFile(file)
  const before = readSingly(file)

  for (let round = 0; round < ROUNDS; round++) {
    // Spreads the rounds evenly over the file. With 100 pages, round 0 hits page 0, round 1 page 7
    // and round 13 page 92. Counted from 0, page 0 is the one with the file's header.
    const page = Math.floor((round * whole.length) / 4096 / ROUNDS)
    // Each round starts from a fresh copy of the whole file, so damage never adds up. Zeros and
    // 0xa5 take turns.
    await writeFile(file, Buffer.from(whole).fill(round % 2 ? 0xa5 : 0, page * 4096, (page + 1) * 4096))
    // Must run before the rescue, which puts another file in this place.
    const readable = readSingly(file)
    const lists = ['even', 'odd'].map((id) => survivingDamage(() => listMessages(id)))
    closeDb()
    const rescued = new Map(lists.flat().map(({ id, content }) => [id, content]))
    // Whatever SQLite itself can still read by its id must be in the rescued lists, with the same
    // content.
    expect([...readable].filter(([id, content]) => rescued.get(id) !== content)).toEqual([])
    // Only the messages of the damaged page may be lost, a few dozen at most.
    expect(rescued.size).toBeGreaterThan(before.size - 40)
    // Without the first page, nothing tells which pages are free, and deleted messages still stand on those.
    if (page) expect([...rescued.keys()].filter((id) => !before.has(id))).toEqual([])
    // Removes the rescued file and the one set aside, so the next round meets nothing but its own
    // damage.
    for (const name of await readdir(folder)) await rm(join(folder, name))
  }
})

test('an empty file is rescued as well, and what waits for a bot is not taken for a table', async () => {
  home = await mkdtemp(join(tmpdir(), 'zenthari-rescue-'))
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home)
  vi.stubEnv('USERPROFILE', home)
  const file = join(home, '.Zenthari', 'data.db')
  const rescueTasks = async () => {
    const root = getDb().prepare("SELECT rootpage FROM sqlite_schema WHERE name = 'tasks'").get()
    closeDb()
    const whole = await readFile(file)
    // SQLite counts pages from 1, so root page 7 begins at byte 6 * 4096 = 24,576.
    const place = (Number(root?.rootpage) - 1) * 4096
    await writeFile(file, whole.fill(0xa5, place, place + 4096))
    expect(survivingDamage(() => findAll('SELECT * FROM tasks'))).toEqual([])
  }
  // No table has a row yet. The rows that describe the tables are enough for a rescue to go ahead.
  await rescueTasks()
  closeDb()
  await rm(file)
  createSession({ id: 's', title: 's', mode: 'chat', createdAt: 1, updatedAt: 1 })
  // A question is stored as three texts, a number and a text, just like the description of a
  // table. Were the two confused, questions would be missing or extra ones would show up in the
  // list.
  const ids = Array.from({ length: 80 }, (_, index) => `question ${index}`)
  for (const taskId of ids)
    putQuestion({
      task: { taskId, sessionId: 's', pluginId: 'bot', receivedAt: 1 } as PluginSessionTask,
      attempts: 0,
    })
  await rescueTasks()
  expect(listQuestions('bot').map(({ task }) => task.taskId)).toEqual(ids)
  closeDb()
})

/**
 * Asks for one message at a time, so that an error costs that message alone. The statement is
 * prepared inside the try as well, since with a damaged first page even that fails.
 */
function readSingly(file: string): Map<string, string> {
  const found = new Map<string, string>()
  const db = new DatabaseSync(file, { readOnly: true })
  for (const { id } of MESSAGES) {
    try {
      const row = db.prepare('SELECT content FROM messages WHERE id = ?').get(id)
      if (row) found.set(id, String(row.content))
    } catch {
      // The message is on the damaged page.
    }
  }
  db.close()
  return found
}

// Windows has no such permission bits to compare.
test.runIf(process.platform !== 'win32')(
  'a start makes the data private again, and outlives a damaged lock',
  async () => {
    const running = await startApplication({ files: { 'settings.json': '{}' } })
    app = running
    // The first message makes the log.
    await running.invoke('DbService.addMessage', MESSAGES[0] as (typeof MESSAGES)[number])
    // The mode also holds the kind of file; the mask leaves the permissions, so 0o100600 becomes
    // 0o600.
    const modesOf = (names: string[]) =>
      Promise.all(names.map(async (name) => (await stat(join(running.dataDir, name))).mode & 0o777))
    const [folders, files] = [
      ['.', 'logs'],
      ['settings.json', 'data.db', 'data.db-wal'],
    ]
    // The rights are loosened while no process runs, so only the new start can have tightened them
    // again.
    app = await killAndDamage(running, async () => {
      for (const name of [...folders, ...files]) await chmod(join(running.dataDir, name), 0o755)
      await writeFile(join(running.dataDir, 'instance.lock'), 'garbage '.repeat(300))
    })
    expect(await modesOf(folders)).toEqual([0o700, 0o700])
    expect(await modesOf(files)).toEqual([0o600, 0o600, 0o600])
  },
)
