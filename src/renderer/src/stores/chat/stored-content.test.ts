/*
 * Replays the versions of a message through `growContent`: a buffer is cut at `start`, takes
 * `text`, and must parse to the whole content after each version. `nextToStore` is tried
 * separately, each result being what the next call takes as stored.
 */
import { expect, test } from 'vitest'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { growContent, nextToStore, type StoredContent } from './stored-content.ts'

const text = (value: string) => ({ type: 'text' as const, text: value })
const call = { type: 'tool_use' as const, id: 'a', name: 'Read', input: {} }

test.each<[string, UnifiedMessage['content'][], string]>([
  ['a text', ['Grüße "', 'Grüße "an"\n', 'Grüße "an"\nalle 世界'], 'alle 世界"'],
  ['half a character', ['x\ud83d', 'x\ud83d\ude00'], '"x😀"'],
  ['another text', ['Hello', 'Help'], '"Help"'],
  [
    'the last block',
    [
      [call, text('é')],
      [call, text('é and')],
    ],
    ' and"}]',
  ],
  ['a block that is followed by another', [[text('a')], [text('ab'), call]], `b"},${JSON.stringify(call)}]`],
  ['a text that becomes a list', ['a', [text('a'), call]], JSON.stringify([text('a'), call])],
  ['fewer blocks', [[call, text('a')], [call]], ']'],
])('of %s only the end is written anew', (_name, versions, lastText) => {
  let stored: StoredContent | undefined
  let file = Buffer.alloc(0)
  let written = ''
  for (const content of versions) {
    const growth = growContent(stored, content)
    // With nothing stored, `length` is 1 or 2 although the file is empty, so it is compared only
    // where earlier bytes stay.
    if (growth.start) expect(growth.length).toBe(file.length)
    file = Buffer.concat([file.subarray(0, growth.start), Buffer.from(growth.text)])
    expect(JSON.parse(file.toString())).toEqual(content)
    stored = growth.stored
    written = growth.text
  }
  expect(written).toBe(lastText)
})

test('a flood is stored piece by piece, and never half a character', () => {
  const flood = `x${'😀'.repeat(600_000)}`
  const first = nextToStore('x', flood)
  const second = nextToStore(first, flood)
  // Each limit is the stored length plus 500,000: 1 + 500,000 ends behind 250,000 whole pairs. The
  // third, 1,500,001, exceeds the flood's 1,200,001.
  expect([first.length, second.length]).toEqual([500_001, 1_000_001])
  expect(nextToStore(second, flood)).toBe(flood)
})
