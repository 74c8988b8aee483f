/*
 * Checks that readRecords gives the same records as JSON.parse at 150 piece sizes, whether or not
 * the text has a backup's form, and that a truncated backup is rejected.
 */
import { expect, test } from 'vitest'
import { readRecords } from './read-records.ts'

/**
 * Characters of three and four bytes, nested braces and an escaped line break test where pieces
 * are cut.
 */
const sessions = [
  { id: '船', messages: [{ content: 'a\n  }' }, {}], place: { of: [] } },
  { id: '🙂', messages: [] },
]
const backup = JSON.stringify(sessions, null, 2)

async function read(text: string, pieceBytes: number): Promise<unknown[]> {
  const records: unknown[] = []
  for await (const some of readRecords(new Blob([text]), pieceBytes)) records.push(...some)
  return records
}

test.each([
  ['a backup', backup],
  ['one without conversations', '[]'],
  ['a list by somebody else', JSON.stringify(sessions)],
  ['one with something else behind it', JSON.stringify([...sessions, null, 7], null, 2)],
  ['a single conversation', JSON.stringify(sessions[0], null, 2)],
])('%s is read whole, wherever its pieces end', async (_name, text) => {
  for (let bytes = 1; bytes <= 150; bytes++)
    expect(await read(text, bytes)).toEqual([JSON.parse(text)].flat())
})

test('half a backup is none', async () => {
  // -1 drops just the closing bracket; -30 cuts into the last record.
  for (const end of [-1, -2, -5, -30])
    await expect(read(backup.slice(0, end), 50)).rejects.toThrow(SyntaxError)
})
