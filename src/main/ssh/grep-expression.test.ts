/*
 * Runs both translations of an expression through the real `grep` and compares the lines it finds
 * with those of the JavaScript matcher. A second test checks that the finder stops at an
 * expression that backtracks without end.
 */
import { spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { createLineMatcher } from '../ipc/fs/match-lines.ts'
import { createFinder, toExtended, toPerl } from './grep-expression.ts'

/** Only Linux is sure to have a `grep` that knows `-P`. */
const testOnLinux = test.runIf(process.platform === 'linux')

const LINES = [
  ...['foo', 'Foo bar', ' foo(1) // "it\'s"', '}\r', '', '-', 'a-b', ']^', 'x{2}', 'a.b\\c', 'aab', 'abab'],
  ...['été', 'Привет', '用户登录', 'tab\tend ', 'const a = a', '$1', 'a|b', 'costs 5$'],
]

testOnLinux.each([
  ...[
    'foo',
    '^foo$',
    '\\bfoo\\b',
    'fo+?',
    '(?:foo|const) ',
    '(?<!x)foo(?=\\()',
    '}$',
    '^$',
    '\\s$',
    'd\\s*$',
  ],
  ...[
    '[^a-z]b',
    '[$]',
    'x{',
    '\\$\\d',
    '[\\w-]+-b',
    'x\\{\\d\\}',
    '(ab){2}',
    '\\\\c',
    '\\S \\S',
    '\\t',
    '(\\w) = \\1',
  ],
  ...['é', '[а-я]+', '用.登', '\\u7528', "it's", '\\|', '\\W1', '[^\\s]-'],
  ...['[\\-^]b', '[^\\]]\\^', '^[^\\]]*$', '[\\w\\-]+b', '[!-\\/]b', '[{\\]]$', '[a\\[:]b'],
])('every `grep` finds the lines of %s', (expression) => {
  const find = (option: string, translated: string) => {
    const { stdout, stderr } = spawnSync('grep', [option, '-niI', '-e', translated], {
      input: `${LINES.join('\n')}\n`,
      env: { LC_ALL: 'C.UTF-8', PATH: process.env.PATH },
      encoding: 'utf8',
    })
    // With `-n` each found line begins with its number, counted from 1, so "3:" stands for
    // LINES[2].
    return { stderr, lines: [...stdout.matchAll(/^(\d+):/gm)].map(([, line]) => LINES[Number(line) - 1]) }
  }
  const matches = (line = '') => createLineMatcher(expression)(line) >= 0
  const wanted = { stderr: '', lines: LINES.filter(matches) }
  expect(find('-P', toPerl(expression))).toEqual(wanted)
  // The extended form may find too much: `(?<!x)foo(?=\()` becomes an empty expression, which
  // finds every line. So its lines go through the matcher first, while those of `-P` must be right
  // as they are. In both cases `grep` must print no error.
  const found = find('-E', toExtended(expression))
  expect({ ...found, lines: found.lines.filter(matches) }).toEqual(wanted)
})

test('an expression that would run for years holds nobody up', () => {
  const findPlaces = createFinder('(a+)+$')
  expect(findPlaces(['ba', 'b'])).toEqual([1, -1])
  // The closing "b" rules out a match, but only after the engine has tried the countless ways to
  // split 50 letters, so the time limit strikes.
  expect(findPlaces([`${'a'.repeat(50)}b`])).toBeUndefined()
  // These lines were answered above, but after one timeout the finder refuses everything.
  expect(findPlaces(['ba'])).toBeUndefined()
})
