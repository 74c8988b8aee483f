import { expect, test } from 'vitest'
import { parseForeignJson } from './foreign-json.ts'

test.each([
  ['a list within a list, without an end', '['.repeat(2_000_000)],
  ['millions of empty records', `[${'{},'.repeat(1_000_000)}{}]`],
])('%s is refused before it takes the memory', (_name, text) => {
  expect(() => parseForeignJson(text)).toThrow('too many values')
})

test('a long text is one value', () => {
  const text = '图x'.repeat(10_000_000)
  // With a byte order mark, which some editors and systems put in front.
  expect(parseForeignJson(`\uFEFF${JSON.stringify({ text })}`)).toEqual({ text })
})
