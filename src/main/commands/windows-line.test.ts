import { expect, test } from 'vitest'
import { toWindowsLine } from './windows-line.ts'

const begin = '%SystemRoot%\\System32\\chcp.com 65001 >nul &'

test.each([
  ['one line as it was written', 'dir /b & exit 3', 'dir /b & exit 3'],
  ['several in their order', '\r\nnpm install\r\n\nnpm test\n', 'npm install&npm test'],
  ['what a condition holds for', 'if exist a del a\nnpm test', '(if exist a del a)&npm test'],
  ['no remark', 'rem first\r\ncd src\n:: then\ndir', 'cd src&dir'],
  ['a line that goes on', 'copy a ^\r\n  b\ndir &&\ncd', 'copy a   b&dir &&cd'],
  ['the value alone', 'set A=1\nnode a.js', 'set A=1&node a.js'],
])('a command for Windows holds %s', (_name, command, line) => {
  expect(toWindowsLine(command)).toBe(begin + line)
})

test.each([
  ['a text of several lines', 'git commit -m "Tidy up\n\ndel /q *.log"', 'into a file'],
  ['a block', 'if exist a (\ndel a\n)', 'into a file'],
  ['a variable that was just set', 'set Dir=old\ndel /q %DIR%\\*', '%Dir% has no value yet'],
])('%s runs not even in part', (_name, command, reason) => {
  expect(() => toWindowsLine(command)).toThrow(reason)
})
