/*
 * Checks which matches `readMatches` gets out of whole, cut and unsuitable outputs.
 */
import { expect, test } from 'vitest'
import { readMatches } from './parse-output.ts'

/**
 * Has to fit `CUT_NOTE`: only with that note does `parseJson` try to read broken JSON. A match
 * that has no text yet is then dropped.
 */
const CUT = '\n... [truncated, 20000 chars total]'
const match = { file: 'a.ts', line: 1, text: 'x' }
const first = JSON.stringify(match)

test.each([
  ['a list', `[${first}]`, [match]],
  ['a record with the list', `{"results":[${first}],"truncated":false}`, [match]],
  ['cut within a match', `{"results":[${first},{"file":"b.ts","line":2,"te${CUT}`, [match]],
  ['cut before a match', `[${first},{${CUT}`, [match]],
  ['a match that is none', `[null,{"text":"x"},${first}]`, [match]],
  ['a failure', '{"error":"No such folder"}', undefined],
  ['a text', 'nothing', undefined],
])('the matches of a search: %s', (_name, output, matches) => expect(readMatches(output)).toEqual(matches))
