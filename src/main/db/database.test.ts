/*
 * Prepares database files, opens them through getDb or a whole application, and checks what is
 * left after an update, a kill, a full disk, a power cut or damage. homeWith puts a file where the
 * next use of the database finds it, and after closeDb the following call opens the file anew, as
 * a new start would. The cleanup closes the application and the connection before it removes the
 * homes they work in.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, expect, test, vi } from 'vitest'
import { type Application, startApplication } from '#tests/support/application.ts'
import { createChance } from '#tests/support/chance.ts'
import { closeDb, getDb, survivingDamage } from './database.ts'
import { listJobs } from './jobs.ts'
import { listMessages, truncateMessagesFrom, updateMessage } from './messages.ts'
import { updateSchema } from './schema.ts'
import { deleteSession, getSession } from './sessions.ts'

let app: Application | undefined
const homes: string[] = []
afterEach(async () => {
  await app?.close()
  app = undefined
  closeDb()
  vi.unstubAllEnvs()
  // splice(0) empties the list while handing it over, so the next test does not remove these homes
  // again.
  for (const home of homes.splice(0)) rmSync(home, { recursive: true, force: true })
})

/** Makes a temporary home directory whose database is made by this SQL. */
function homeWith(sql: string): { home: string; file: string } {
  const home = mkdtempSync(join(tmpdir(), 'zenthari-db-'))
  homes.push(home)
  mkdirSync(join(home, '.Zenthari'))
  const file = join(home, '.Zenthari/data.db')
  // A connection of its own, closed before the tested code opens the file, which so meets tables
  // it has not made itself.
  const db = new DatabaseSync(file)
  db.exec(sql)
  db.close()
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home)
  vi.stubEnv('USERPROFILE', home)
  return { home, file }
}

/**
 * Sorted by name and not by position, since ALTER TABLE puts a new column at the end: an updated
 * table may have the same columns as a new one in another order. Indexes without SQL are left out,
 * as SQLite makes those by itself for keys.
 */
function readSchema(db: DatabaseSync) {
  const columns = `
    SELECT tables.name AS "table", columns.name, columns.type, columns."notnull", columns.dflt_value, columns.pk
    FROM sqlite_schema tables, pragma_table_info(tables.name) columns
    WHERE tables.type = 'table' ORDER BY tables.name, columns.name`
  const indexes = "SELECT name, sql FROM sqlite_schema WHERE type = 'index' AND sql IS NOT NULL ORDER BY name"
  return { columns: db.prepare(columns).all(), indexes: db.prepare(indexes).all() }
}

/**
 * The rows name no columns, so a column added here needs a value in its INSERT too. Later tests
 * look for the conversation `s` and its message `m`, whose content has 7 characters with its
 * quotation marks.
 */
const FIRST_TABLES = `
  CREATE TABLE sessions (id TEXT PRIMARY KEY, title TEXT NOT NULL, mode TEXT NOT NULL DEFAULT 'chat',
    created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, working_folder TEXT, pinned INTEGER DEFAULT 0);
  CREATE TABLE messages (id TEXT PRIMARY KEY,
    session_id TEXT NOT NULL REFERENCES sessions(id) ON DELETE CASCADE, role TEXT NOT NULL,
    content TEXT NOT NULL, created_at INTEGER NOT NULL, usage TEXT, sort_order INTEGER NOT NULL);
  CREATE INDEX idx_messages_session ON messages(session_id, sort_order);
  INSERT INTO sessions VALUES ('s', 'Old', 'code', 1, 2, '/work', 1);
  INSERT INTO messages VALUES ('m', 's', 'user', '"hello"', 1, NULL, 0);`

/** The table of jobs in its first form, before jobs belonged to sessions and bots. */
const FIRST_JOBS = `
  CREATE TABLE cron_jobs (id TEXT PRIMARY KEY, name TEXT NOT NULL, schedule_kind TEXT NOT NULL,
    schedule_at INTEGER, schedule_every INTEGER, schedule_expr TEXT, schedule_tz TEXT DEFAULT 'UTC',
    prompt TEXT NOT NULL, agent_id TEXT, model TEXT, working_folder TEXT, delivery_mode TEXT DEFAULT 'desktop',
    delivery_target TEXT, enabled INTEGER DEFAULT 1, delete_after_run INTEGER DEFAULT 0,
    max_iterations INTEGER DEFAULT 15, last_fired_at INTEGER, fire_count INTEGER DEFAULT 0,
    created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
  INSERT INTO cron_jobs (id, name, schedule_kind, prompt, created_at, updated_at)
  VALUES ('j', 'Job', 'cron', 'Go', 1, 1);`

test.each([
  ['the first version', FIRST_TABLES],
  ['the version that brought icons', `${FIRST_TABLES} ALTER TABLE sessions ADD COLUMN icon TEXT;`],
  [
    'the version that brought jobs',
    `${FIRST_TABLES} ${FIRST_JOBS} ALTER TABLE sessions ADD COLUMN icon TEXT;
     ALTER TABLE sessions ADD COLUMN plugin_id TEXT; ALTER TABLE sessions ADD COLUMN plan_id TEXT;`,
  ],
])('a file of %s gains what it lacks and keeps its rows', async (_name, sql) => {
  // The tables of an empty database are the measure, so the test keeps up with a schema that
  // grows.
  const fresh = new DatabaseSync(':memory:')
  updateSchema(fresh)

  homeWith(sql)
  // The second round opens a file that is up to date already: updating it again may neither fail
  // nor change a row.
  for (const _start of ['first', 'second']) {
    expect(getSession('s')).toMatchObject({
      session: { title: 'Old', mode: 'code', working_folder: '/work', pinned: 1, ssh_connection_id: null },
      messages: [{ id: 'm', content: '"hello"' }],
    })
    expect(readSchema(getDb())).toEqual(readSchema(fresh))
    expect(getDb().prepare('SELECT id, name, session_id FROM cron_jobs').all()).toEqual(
      sql.includes('cron_jobs') ? [{ id: 'j', name: 'Job', session_id: null }] : [],
    )
    closeDb()
  }
})

test('jobs of earlier versions learn who made them, and keep it when that conversation is deleted', () => {
  // Both ids are inserted as SQL, so a text brings its own quotation marks and NULL stands without
  // them.
  const job = (id: string, botId: string, sessionId: string) =>
    `INSERT INTO cron_jobs (id, name, schedule_kind, prompt, created_at, updated_at, plugin_id, session_id)
     VALUES ('${id}', 'Job', 'cron', 'Go', 1, 1, ${botId}, ${sessionId});`
  homeWith(`${FIRST_TABLES} ${FIRST_JOBS}
    ALTER TABLE sessions ADD COLUMN plugin_id TEXT;
    ALTER TABLE cron_jobs ADD COLUMN plugin_id TEXT; ALTER TABLE cron_jobs ADD COLUMN session_id TEXT;
    INSERT INTO sessions (id, title, mode, created_at, updated_at, plugin_id)
    VALUES ('chat', 'Petra', 'tavrin', 1, 1, 'bot');
    ${job('own', 'NULL', "'chat'")} ${job('report', "'bot'", "'s'")}
    ${job('reminder', "'bot'", "'chat'")} ${job('left', "'bot'", 'NULL')}`)
  for (const _start of ['first', 'second']) {
    const makers = Object.fromEntries(listJobs().map(({ id, madeBy }) => [id, madeBy]))
    // A job without a bot is the owner's, as `j` and `own`. With a bot it counts as made in a
    // chat, unless its conversation belongs to no bot: `report` comes from `s`, which has none.
    // `left` has a bot and no conversation, and goes to the chat.
    expect(makers).toEqual({ j: 'owner', own: 'owner', report: 'owner', reminder: 'chat', left: 'chat' })
    // Takes away what told `report` apart from a job made in a chat. The second round gives the
    // same answer only if the maker was stored in the first.
    getDb().exec("DELETE FROM sessions WHERE id = 's'")
    closeDb()
  }
})

test('a host that is killed loses no message that it has answered', async () => {
  const running = await startApplication()
  const answered: string[] = []
  const write = async (writer: number) => {
    // Has no end of its own: the loop is left when a request fails because the host is gone, which
    // allSettled below accepts.
    for (let count = 0; ; count++) {
      const id = `${writer}-${count}`
      const content = JSON.stringify('x'.repeat(count * 50))
      await running.invoke('DbService.addMessage', {
        id,
        sessionId: 's',
        role: 'user',
        content,
        createdAt: 1,
        sortOrder: count,
      })
      // Reached only after the host has answered. A message whose answer was cut off is not
      // listed, and may be stored or not.
      answered.push(id)
      // The list grows by one at a time, so the four writers together meet 200 once. Answers
      // already on their way may still make it longer.
      if (answered.length === 200) running.process.kill('SIGKILL')
    }
  }
  await Promise.allSettled([1, 2, 3, 4].map(write))
  app = await running.restart()
  const stored = new Set((await app.invoke('DbService.listMessages', 's')).map(({ id }) => id))
  expect(answered.filter((id) => !stored.has(id))).toEqual([])
  // Without this, a host that failed at once would pass, having answered nothing that it could
  // lose.
  expect(answered.length).toBeGreaterThanOrEqual(200)
})

test.runIf(process.platform === 'linux')(
  'a full disk fails the request and spoils nothing else',
  async () => {
    const running = await startApplication()
    app = running
    const add = (id: string, length: number) =>
      running.invoke('DbService.addMessage', {
        id,
        sessionId: 's',
        role: 'user',
        content: JSON.stringify('x'.repeat(length)),
        createdAt: 1,
        sortOrder: 0,
      })
    // Changes the soft limit for the size of a file and leaves the hard one unlimited, so that it
    // can be raised again. A message of two million characters then fails at a limit of one
    // million bytes, much as on a full disk. The command `prlimit` is why the test runs on Linux
    // only.
    const limitFiles = (bytes: string) =>
      spawnSync('prlimit', ['--pid', `${running.process.pid}`, `--fsize=${bytes}:unlimited`])

    await add('before', 10)
    limitFiles('1000000')
    await expect(add('too much', 2_000_000)).rejects.toThrow()
    limitFiles('unlimited')
    // As long as the message that failed, so it shows that nothing but the limit stood in its way
    // and that the same process can still write.
    await add('after', 2_000_000)
    app = await running.restart()
    const stored = await app.invoke('DbService.listMessages', 's')
    expect(stored.map(({ id }) => id).toSorted()).toEqual(['after', 'before'])
  },
)

/**
 * Adds 2000 messages with sort orders 1 to 2000 behind `m`, which has 0. Each content is a JSON
 * text of 500 letters and two quotation marks, 502 characters in all.
 */
const MANY_MESSAGES = `${FIRST_TABLES}
  WITH RECURSIVE numbers(n) AS (VALUES (1) UNION ALL SELECT n + 1 FROM numbers WHERE n < 2000)
  INSERT INTO messages SELECT 'many ' || n, 's', 'user', printf('"%.500c"', 'x'), n, NULL, n FROM numbers;`

test('a power cut costs nothing that was finished, whatever of the last change has reached the disk', () => {
  const { home, file } = homeWith(MANY_MESSAGES)
  const paths = [file, `${file}-wal`]
  const chance = createChance(1)
  // Each change touches more than one piece of 4 KB, so that a cut can fall within it: the new
  // content of `many 1000` alone has 21,000 letters and blanks. That message has to outlast the
  // first deletion, which starts at 1900.
  const changes = [
    () => truncateMessagesFrom({ sessionId: 's', fromSortOrder: 1900 }),
    () => updateMessage({ id: 'many 1000', patch: { content: JSON.stringify('longer '.repeat(3000)) } }),
    () => truncateMessagesFrom({ sessionId: 's', fromSortOrder: 1700 }),
    // Writes what the log holds into the file.
    () => getDb().exec('PRAGMA wal_checkpoint'),
  ]
  // The log exists only after a first change.
  updateMessage({ id: 'm', patch: { content: '"hello again"' } })
  for (const change of changes) {
    const before = paths.map((path) => readFileSync(path))
    change()
    const after = paths.map((path) => readFileSync(path))
    // What has to be there after each cut. The test looks in this direction only: a change that
    // was cut may be undone, so deleted messages may be back, but one that it left alone may not
    // be missing.
    const finished = listMessages('s').map(({ id }) => id)
    for (let cut = 0; cut < 10; cut++) {
      // Comes before the files are replaced, since the connection of the round before still has
      // them open and could write into the new ones as it closes.
      closeDb()
      for (const [index, path] of paths.entries())
        writeFileSync(path, cutPower(before[index] as Buffer, after[index] as Buffer, chance.pick))
      const kept = new Set(listMessages('s').map(({ id }) => id))
      expect(finished.filter((id) => !kept.has(id))).toEqual([])
    }
    closeDb()
    // Puts the finished state back, so that the next change does not build on the result of a cut.
    for (const [index, path] of paths.entries()) writeFileSync(path, after[index] as Buffer)
  }
  // A rescue would have kept a file with this word in its name. So each mixture was opened as a
  // sound database.
  expect(readdirSync(join(home, '.Zenthari')).filter((name) => name.includes('damaged'))).toEqual([])
})

/** The file as a power cut may leave it: the disk writes pieces of 4 KB, in any order. */
function cutPower(before: Buffer, after: Buffer, pick: (choices: boolean[]) => boolean): Buffer {
  // Has the length of the later file and starts as zeros, which remain where the file has grown
  // and the new piece did not arrive.
  const left = Buffer.alloc(after.length)
  before.copy(left)
  for (let start = 0; start < after.length; start += 4096) {
    // Two of the three choices let the piece arrive. The last one may be shorter than 4096 bytes,
    // as `copy` stops at the end of the buffer.
    if (pick([true, true, false])) after.copy(left, start, start, start + 4096)
  }
  return left
}

test('to delete a large conversation takes next to no room, as on a disk that is full of it', () => {
  const { file } = homeWith(FIRST_TABLES)
  updateMessage({ id: 'm', patch: { content: JSON.stringify('a picture '.repeat(500_000)) } })
  // Moves the message of five million characters into the file and empties the log, so that the
  // size measured below comes from the deletion alone.
  getDb().exec('PRAGMA wal_checkpoint(TRUNCATE)')
  deleteSession('s')
  // Measured while the connection is open, as closing it may remove the log. The limit is a small
  // part of the five million characters, so it would be passed if the deletion wrote their pages
  // into the log.
  expect(statSync(`${file}-wal`).size).toBeLessThan(200_000)
})

test('a database that is none is refused with advice and stays as it is', () => {
  const { file } = homeWith('')
  const damaged = Buffer.from('these were conversations '.repeat(400))
  writeFileSync(file, damaged)
  expect(getDb).toThrow(`${file} cannot be read because the file is damaged: put a backup copy in its place`)
  // Compares each byte: an attempt that had begun to write before it refused the file would show
  // here.
  expect(readFileSync(file).equals(damaged)).toBe(true)
})

// Both kinds of damage leave the first 8192 bytes, and with them the header by which SQLite knows
// its files. That sets them apart from the test above, where there is nothing to read.
test.each([
  ['lost its end', (whole: Buffer) => whole.subarray(0, whole.length / 2)],
  ['has a hole', (whole: Buffer) => Buffer.from(whole).fill(0, 8192, whole.length / 2)],
])('a database that %s opens with the rest, and is kept', (_name, damage) => {
  const { home, file } = homeWith(MANY_MESSAGES)
  const damaged = damage(readFileSync(file))
  writeFileSync(file, damaged)
  const messages = survivingDamage(() => getSession('s'))?.messages ?? []
  // About half of the 2001 messages lie in the damaged part, so more than 900 is close to what can
  // be had.
  expect(messages.length).toBeGreaterThan(900)
  // What is rescued has to be whole: `"hello"` has 7 characters and each of the other contents
  // 502, so any other length would be a torn text.
  expect(messages.filter(({ content }) => ![7, 502].includes(content.length))).toEqual([])
  const kept = readdirSync(join(home, '.Zenthari')).filter((name) => name.startsWith('data.damaged-'))
  // Expecting a list with one `true` checks two things: just one file was set aside, and it equals
  // the damaged one byte for byte.
  expect(kept.map((name) => readFileSync(join(home, '.Zenthari', name)).equals(damaged))).toEqual([true])
})

test('a database that cannot be opened ends the start, and the user is told why', async () => {
  const { home, file } = homeWith('')
  writeFileSync(file, 'these were conversations')
  // The flag `s` lets the dot match line breaks too, as the reason may stand some lines behind the
  // exit code 1.
  await expect(startApplication({ home })).rejects.toThrow(/ended with 1:.*the file is damaged/s)
})
