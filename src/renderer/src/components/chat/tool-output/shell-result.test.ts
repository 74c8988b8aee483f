/*
 * Checks the path of a shell output to the screen in three steps: reading text and exit code from
 * the record, turning terminal output into plain text, and translating the note about a command's
 * end.
 */
import { expect, test } from 'vitest'
import { readShellResult, toPlainText, translateStop } from './shell-result.ts'

// An empty `stdout` wins over `output`, which is used only when `stdout` is missing. In "both
// outputs", each part loses its last line break before the join, so "out" and "err" end up one
// break apart.
test.each([
  ['what a running command has printed', 'one\ntwo', { text: 'one\ntwo' }],
  ['both outputs', { exitCode: 2, stdout: 'out\n', stderr: 'err\n' }, { text: 'out\nerr', exitCode: 2 }],
  ['an empty output that is there', { exitCode: 0, stdout: '', output: 'x' }, { text: '', exitCode: 0 }],
  [
    'a command that never started',
    { exitCode: 1, stdout: '', stderr: '', error: 'ENOENT' },
    { text: 'ENOENT' },
  ],
  [
    'a process',
    { exitCode: 0, processId: 'k3f9', stdout: 'started' },
    { text: 'started', processId: 'k3f9' },
  ],
  [
    'a long output of which the store kept the beginning',
    '{"exitCode":0,"stdout":"one\\ntwo\n... [truncated, 50000 chars total]',
    { text: 'one\ntwo', exitCode: 0 },
  ],
  ['JSON that a command prints', { name: 'x' }, { text: '{"name":"x"}' }],
  ['JSON that only looks like a record', { output: ['x'] }, { text: '{"output":["x"]}' }],
])('%s', (_name, output, result) => {
  const text = typeof output === 'string' ? output : JSON.stringify(output)
  // Compares only the fields that a row names, so the row with "ENOENT" says nothing about its
  // exit code.
  expect(readShellResult(text)).toMatchObject(result)
})

// Backspaces with text after them overwrite what stood before: "10%" becomes "20%". Those at the
// very end stay.
test.each([
  ['colours', '\u001B[32m✓\u001B[0m done', '✓ done'],
  ['a link', '\u001B]8;;http://a\u0007a\u001B]8;;\u0007', 'a'],
  ['a manual page of macOS', 'N\bNA\bAM\bME\bE\n  _\bf_\bi', 'NAME\n  fi'],
  ['a number that grows', 'at 10%\b\b\b20%\b\b\b', 'at 20%\b\b\b'],
  ['a progress bar', ' 10%\r 50%\r100%\nnext', '100%\nnext'],
  ['the end of a colour, as `tput` writes it', '\u001B[31mred\u001B(B\u001B[m', 'red'],
  ['line ends of Windows', 'a\r\nb', 'a\r\nb'],
  ['columns of a table with line ends of Windows', '12\r Ann\n7\r Bob', '12\r Ann\n7\r Bob'],
  ['line ends of `wmic`', 'a\r\r\nb', 'a\r\r\nb'],
])('%s', (_name, printed, shown) => expect(toPlainText(printed)).toBe(shown))

// The note counts only at the end of the text, so the last row stays as it is.
test.each([
  ['up\n[Stopped: it ran longer than 600000 ms]', 'up\n[toolCall.ranTooLong 10m0s]'],
  ['up\n[Stopped by the user]', 'up\n[toolCall.failure.stopped ]'],
  ['[Stopped by the user] was printed', '[Stopped by the user] was printed'],
])('who has ended a command is said in the language of the window: %s', (printed, shown) => {
  // Stands in for `t` and returns key and time. Without a time the blank remains, hence "stopped
  // ]" above.
  const name = (key: string, { time = '' } = {}) => `${key} ${time}`
  expect(translateStop(printed, name as never)).toBe(shown)
})
