/*
 * Checks followEdits for files with one kind of line end, which are written in pieces, and for
 * mixed ones, where each edit builds on the previous result.
 */
import { Text } from '@codemirror/state'
import { expect, test } from 'vitest'
import { followEdits } from './line-ends.ts'

test.each([
  ['line feeds stay', 'a\nb\n', 'a\nx\nb\n', 'a\nx\nb\n'],
  ['new lines end as the others do', 'a\r\nb\r\n', 'a\nx\ny\nb\n', 'a\r\nx\r\ny\r\nb\r\n'],
  ['each line keeps its own end', 'a\r\nb\nc\rd', 'a\nb2\nc\nd', 'a\r\nb2\nc\rd'],
  ['also when lines are gone', 'a\r\nb\nc\rd\n', 'a\nd\n', 'a\r\nd\n'],
  ['a line that is emptied stays one', 'a\rb\nc', 'a\n\nc', 'a\r\r\nc'],
  ['a byte-order mark stays', '\ufeffa\r\nb', 'a!\nb', '\ufeffa!\r\nb'],
  ['and the last line may go', 'a\r\nb', 'a', 'a'],
])('%s', (_name, before, edited, kept) => {
  // The second write adds a line feed at the end, which must leave everything before it as it was.
  const follow = followEdits(before)
  const write = (text: string) => String(follow(Text.of(text.split('\n'))))
  expect(write(edited)).toBe(kept)
  expect(write(`${edited}\n`).slice(0, kept.length)).toBe(kept)
})

// After the join no line end is left to copy, so the first one of the original text is used.
test('lines that were joined to one can be parted again', () => {
  const follow = followEdits('a\r\nb\nc')
  follow(Text.of(['abc']))
  expect(String(follow(Text.of(['ab', 'c'])))).toBe('ab\r\nc')
})
