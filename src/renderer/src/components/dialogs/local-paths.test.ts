import { expect, test } from 'vitest'
import { crumbsOf, joinPath, parentOf, resolvePath } from './local-paths.ts'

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
