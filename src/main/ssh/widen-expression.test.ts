/*
 * Runs the real `grep` over sample lines with each widened expression and compares its hits with
 * those of `createLineMatcher`. A line that only the matcher finds fails the test, while extra
 * hits of `grep` are mostly let through.
 */
import { spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { createLineMatcher } from '../ipc/fs/match-lines.ts'
import { widenExpression } from './widen-expression.ts'

/**
 * `grep` reports hits by line number, so an entry with a line feed inside would shift all behind
 * it.
 */
const LINES = [
  ...[
    'foo',
    'Foo bar',
    ' foo(1) // "it\'s"',
    '}\r',
    '\ufefffoo',
    '',
    '-',
    'a-b',
    ']^',
    'x{2}',
    'a.b\\c',
    'aab',
    'abab',
  ],
  ...[
    'ÉTÉ',
    'été',
    'Привет',
    '用户登录',
    '😀',
    'tab\tend ',
    'const a = a',
    '$1',
    'K',
    'xxxxxx',
    'a|b',
    '\x01',
  ],
]
/**
 * `x{300}` is widened to `x+`, which also finds `xxxxxx`: too much, but allowed.
 */
const EXPRESSIONS = [
  ...[
    'foo',
    '^foo$',
    '\\bfoo\\b',
    'fo+?',
    '(?<name>f)oo|bar',
    '(?<!x)foo(?=\\()',
    '}$',
    '^$',
    '^.$',
    '.{2}$',
    '\\s$',
  ],
  ...[
    '[^a-z]',
    '[\\]^-]',
    '[-^]',
    '[\\w-]+',
    'x{',
    'x\\{\\d\\}',
    '(ab){2}',
    '(a|)b',
    'a||b',
    '(?:a|b)*\\.',
    '\\\\c',
  ],
  ...[
    'é',
    'É[^x]',
    '[а-я]+',
    '用.登',
    '\\u7528',
    '😀',
    '\\W{3}',
    '(\\w) = \\1',
    '\\$\\d',
    '\\p{L}',
    'x{300}',
    'x{2,300}',
  ],
  ...['\\x41', "it's", '\\|', '\\t', '(?i:FOO)', '\\cA', '[\\s\\S]'],
]

test('`grep` finds every line that the expression finds, and no others where letters are all it takes', () => {
  for (const expression of EXPRESSIONS) {
    const widened = widenExpression(expression)
    // `-a` keeps bytes such as `\x01` from turning the output into a mere note about a binary
    // file.
    const options = ['-naiE', '-e', widened]
    const { stdout, stderr } = spawnSync('grep', options, {
      input: `${LINES.join('\n')}\n`,
      env: { LC_ALL: 'C', PATH: process.env.PATH },
      encoding: 'utf8',
    })
    const found = new Set([...stdout.matchAll(/^(\d+):/gm)].map(([, line]) => Number(line) - 1))
    const findIn = createLineMatcher(expression)
    const matches = (line: string) => findIn(line) >= 0
    const missed = LINES.filter((line, index) => matches(line) && !found.has(index))
    // An expression that `grep` rejects shows in `stderr`, even where no line was to be found.
    expect({ expression, missed, stderr }).toEqual({ expression, missed: [], stderr: '' })
    if (/^[\w用户]+$/.test(expression)) expect(found.size).toBe(LINES.filter(matches).length)
  }
})
