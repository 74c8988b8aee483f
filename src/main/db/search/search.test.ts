/*
 * Runs searches against a whole application, started before each test, so that the words pass
 * through the service, the worker and the database file. `write` stores messages and `search`
 * answers the snippets by session. A search also stores the texts it gathers, so later steps of a
 * test build on earlier searches. Two tests open the file themselves, to read the stored texts or
 * to damage them.
 */
import { once } from 'node:events'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type Application, startApplication } from '#tests/support/application.ts'

let app: Application
beforeEach(async () => {
  app = await startApplication()
})
afterEach(() => app.close())

/**
 * Goes on counting through all tests, which keeps the ids apart. `write` reads and raises it
 * before its first `await`, so writes that overlap never share a number.
 */
let count = 0
async function write(sessionId: string, role: string, content: unknown): Promise<string> {
  const id = `message-${count++}`
  const text = JSON.stringify(content)
  await app.invoke('DbService.addMessage', {
    id,
    sessionId,
    role,
    content: text,
    createdAt: 1,
    sortOrder: count,
  })
  return id
}

async function search(words: string): Promise<Record<string, string>> {
  const found = await app.invoke('DbService.searchMessages', words)
  return Object.fromEntries(found.map(({ sessionId, snippet }) => [sessionId, snippet]))
}

/**
 * Both hold "hidden" only in a tool's input or result, which a search must not find.
 */
const CALL = { type: 'tool_use', id: 'c', name: 'Write', input: { text: 'a hidden harbour' } }
const RESULT = { type: 'tool_result', toolUseId: 'c', content: 'another hidden harbour' }

test('what was said is found in every conversation, and nothing else', async () => {
  await write('ship', 'system', 'hidden')
  await write('ship', 'user', '<system-reminder>hidden</system-reminder>\n\nWhere is my Boathouse?')
  const thinking = { type: 'thinking', thinking: 'hidden' }
  await write('ship', 'assistant', [thinking, { type: 'text', text: 'At the “100 %\npier”.' }, CALL])
  await write('ship', 'user', [RESULT])
  await write('ship', 'assistant', [{ type: 'failure', text: 'The key was refused.' }])
  await write('invoice', 'user', '请把发票放进文件夹')
  await write('sky', 'user', '天空是蓝色的，因为空气分子对蓝光的散射更强（瑞利散射）。')
  const text = 'Die Übergabe der Boote findet am Freitag um neun Uhr statt, und zwar an der Brücke.'
  await write('long', 'user', text)

  // The accent is a sign of its own, as in names of files that a Mac has written.
  await write('mac', 'user', 'U\u0308bersicht.pdf')

  // At most 20 characters stand before the match and 30 behind: "FREITAG" gets "der Boote findet
  // am " and " um neun Uhr statt, und zwar a". Before "瑞利" there are 10, since wide letters halve
  // the number. Dots appear only where the same message goes on, so "BOAT" has none although more
  // messages follow.
  const answers: [words: string, found: Record<string, string>][] = [
    ['BOAT', { ship: 'Where is my Boathouse?' }],
    ['100 %', { ship: 'At the “100 % pier”.' }],
    ['1% p', {}],
    ['refused', { ship: 'The key was refused.' }],
    ['发票', { invoice: '请把发票放进文件夹' }],
    ['瑞利', { sky: '...子对蓝光的散射更强（瑞利散射）。' }],
    ['übergabe', { long: 'Die Übergabe der Boote findet am Freitag u...' }],
    ['FREITAG', { long: '...der Boote findet am Freitag um neun Uhr statt, und zwar a...' }],
    ['übersicht', { mac: 'Übersicht.pdf' }],
    ['hidden', {}],
    ['text', {}],
  ]
  for (const [words, found] of answers) expect([words, await search(words)]).toEqual([words, found])
})

test('a search knows every change, and deleted is gone from the file', async () => {
  await write('stays', 'user', 'The first anchor')
  const id = await write('goes', 'user', 'The second anchor')
  expect(await search('anchor')).toEqual({ stays: 'The first anchor', goes: 'The second anchor' })
  await app.invoke('DbService.updateMessage', { id, patch: { content: '"A compass"' } })
  // With its quotes, "A compass" has 11 characters, and position 10 is the closing quote. The new
  // end replaces that quote and brings its own, so the content stays JSON.
  const end = { id, length: 11, start: 10, text: ' and a sail"' }
  await app.invoke('DbService.updateMessageEnd', end)
  expect(await search('anchor')).toEqual({ stays: 'The first anchor' })
  expect(await search('sail')).toEqual({ goes: 'A compass and a sail' })
  await app.invoke('DbService.deleteSession', 'goes')
  const db = new DatabaseSync(join(app.dataDir, 'data.db'), { readOnly: true })
  // Read before the next search, so it is the deletion itself that has removed the row.
  expect(db.prepare('SELECT * FROM session_texts').all()).toEqual([
    { session_id: 'stays', text: 'The first anchor' },
  ])
  db.close()
  expect(await search('sail')).toEqual({})
})

test('while an agent writes, what it has written is found', async () => {
  let isWriting = true
  const writing = (async () => {
    while (isWriting) await write('busy', 'assistant', `word ${count}.`)
  })()
  const missed: string[] = []
  for (let round = 0; round < 10; round++) {
    // `count` is read before `write` raises it, so `message-7` says "word 7.". The full stop keeps
    // "word 1." from matching "word 12.".
    const words = `word ${await write('busy', 'user', `word ${count}.`)}.`.replace('message-', '')
    if (!('busy' in (await search(words)))) missed.push(words)
  }
  isWriting = false
  await writing
  expect(missed).toEqual([])
})

test('texts that are damaged are gathered again', async () => {
  await write('s', 'user', `An anchor. ${'The sea. '.repeat(5000)}`)
  expect(await search('anchor')).toHaveProperty('s')
  app.process.kill('SIGKILL')
  await once(app.process, 'exit')
  const path = join(app.dataDir, 'data.db')
  const db = new DatabaseSync(path)
  // Moves what the killed process left in the write-ahead log into the file: a copy of the page in
  // the log would hide the damage.
  db.exec('PRAGMA wal_checkpoint(TRUNCATE)')
  const root = db.prepare("SELECT rootpage FROM sqlite_schema WHERE name = 'session_texts'").get()
  db.close()
  const file = await open(path, 'r+')
  // Pages are counted from 1, so page 3 begins at byte 8192.
  await file.write(Buffer.alloc(4096, 0xa5), 0, 4096, (Number(root?.rootpage) - 1) * 4096)
  await file.close()
  // The same home leads to the damaged file, and `afterEach` then closes this application.
  app = await startApplication({ home: app.home })
  expect(await search('anchor')).toHaveProperty('s')
})
