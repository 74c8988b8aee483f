/*
 * Checks the path functions with plain strings, for Unix paths, drives and network shares alike.
 * Most of them judge the system by the form of the path, so one run covers every form;
 * `proposeName` asks the browser's user agent instead, which is replaced for it.
 */
import { expect, test, vi } from 'vitest'
import { crumbsOf, joinPath, nameProblem, parentOf, proposeName, resolvePath } from './local-paths.ts'

// Each row holds the typed text, the folder it is typed in and the path expected. The last one
// shows that a backslash is part of a name in a Unix folder.
test.each([
  ['~', '/home/m', '/home/m'],
  ['~/a b/', '/srv', '/home/m/a b'],
  ['../x/./y', '/srv/data', '/srv/x/y'],
  ['../../../..', '/srv', '/'],
  [' /etc//ssl/ ', '/srv', '/etc/ssl'],
  ['docs', 'C:\\Users\\m', 'C:\\Users\\m\\docs'],
  ['..\\n/o', 'C:\\Users\\m', 'C:\\Users\\n\\o'],
  ['d:/x/../y', 'C:\\Users', 'd:\\y'],
  ['\\\\nas\\share\\a\\..', 'C:\\Users', '\\\\nas\\share\\'],
  ['a\\b', '/srv', '/srv/a\\b'],
])('%j typed in %j means %j', (typed, folder, path) => {
  expect(resolvePath(typed, folder, '/home/m')).toBe(path)
})

test('a path is shown as its folders, whatever system it belongs to', () => {
  const show = (path: string) => crumbsOf(path).map((crumb) => `${crumb.name} ${crumb.path}`)
  expect([show('/home/m'), show('C:\\Users\\m'), show('\\\\nas\\share\\a')]).toEqual([
    ['/ /', 'home /home', 'm /home/m'],
    ['C: C:\\', 'Users C:\\Users', 'm C:\\Users\\m'],
    ['\\\\nas\\share \\\\nas\\share\\', 'a \\\\nas\\share\\a'],
  ])
  expect([parentOf('/home'), parentOf('/'), joinPath('/', 'a'), joinPath('C:\\', 'a')]).toEqual([
    '/',
    undefined,
    '/a',
    'C:\\a',
  ])
})

test('a name is refused where its system would make something else of it', () => {
  const names = ['log 12:30?.txt', 'a\\b', 'a/b', 'nul.txt', 'end.', 'console.log', '.env', '报告 (1).txt']
  const refusedAt = (path: string) => names.filter((name) => nameProblem(path, name))
  expect(refusedAt('/srv')).toEqual(['a/b'])
  // The first five are refused: by a sign, a separator, a device name or a dot at the end.
  // "console.log" passes, as "con" counts only before a dot or alone.
  expect(refusedAt('C:\\Users')).toEqual(names.slice(0, 5))
  expect(proposeName('log 12:30?.txt')).toBe('log 12:30?.txt')
  // The user agent is read at each call, so the same name now has its `:` and `?` replaced.
  vi.stubGlobal('navigator', { userAgent: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64)' })
  expect(proposeName('log 12:30?.txt')).toBe('log 12_30_.txt')
})
