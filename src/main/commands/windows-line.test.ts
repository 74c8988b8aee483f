/*
 * Passes commands to toWindowsLine and compares the single line that comes back, or the error it
 * throws. The first table holds commands whose lines can be joined, the second those that would do
 * something else as one line and so have to be refused. Nothing is executed, so the tests need no
 * Windows.
 */
import { expect, test } from 'vitest'
import { toWindowsLine } from './windows-line.ts'

/**
 * Stands before each expected line with no blank after the `&`: joinLines adds that sign to the
 * first line as well, since the prefix does not end in one.
 */
const begin = '%SystemRoot%\\System32\\chcp.com 65001 >nul &'

test.each([
  ['one line as it was written', 'dir /b & exit 3', 'dir /b & exit 3'],
  ['several in their order', '\r\nnpm install\r\n\nnpm test\n', 'npm install&npm test'],
  ['what a condition holds for', 'if exist a del a\nnpm test', '(if exist a del a)&npm test'],
  [
    'what one holds for behind others',
    'cd a && if exist b del b\nnpm test',
    '(cd a && if exist b del b)&npm test',
  ],
  ['no remark', 'rem first\r\ncd src\n:: then\n# build & test\ndir', 'cd src&dir'],
  [
    'closed texts',
    `git commit -m "Don't"\necho (if any) don't\necho 'a'`,
    `git commit -m "Don't"&echo (if any) don't&echo 'a'`,
  ],
  ['a line that goes on', 'copy a ^\r\n  b\ndir &&\ncd', 'copy a   b&dir &&cd'],
  ['a batch file', 'echo set A=1> a.bat\necho dir %A%>> a.bat', 'echo set A=1> a.bat&echo dir %A%>> a.bat'],
  ['the value alone', 'set A=1\nnode a.js', 'set A=1&node a.js'],
])('a command for Windows holds %s', (_name, command, line) => {
  expect(toWindowsLine(command)).toBe(begin + line)
})

// The last column is a part of the message that tells which check refused the command. A variable
// is named as the later line spells it: `set Dir=old` and `%DIR%` are matched in lower case, yet
// the message says `%DIR%`.
test.each([
  ['a text of several lines', 'git commit -m "Tidy up\n\ndel /q *.log"', 'into a file'],
  ['one in single quotes', "git commit -m 'Tidy up\n\ndel /q *.log'", 'into a file'],
  ['a block', 'if exist a (\ndel a\n)', 'into a file'],
  ['a variable that was just set', 'set Dir=old\ndel /q %DIR%\\*', '%DIR% would not yet'],
  ['one that was set behind others', 'cd a && set /p V=<v.txt\ngit tag v%V:~0,3%', '%V% would not yet'],
  ['one that a loop sets', "for /f %i in ('cd') do set V=%i\ndel %V%", '%V% would not yet'],
  ['the result of an earlier line', 'npm test\necho %ErrorLevel%', '%ErrorLevel% would not yet'],
  ['a folder that was just left', 'cd a\ndel /q "%CD%\\*"', '%CD% would not yet'],
])('%s runs not even in part', (_name, command, reason) => {
  expect(() => toWindowsLine(command)).toThrow(reason)
})
