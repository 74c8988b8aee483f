import { expect, test } from 'vitest'
import { joinFsPath, normalizeWatchPath } from './fs-path.ts'

test.each([
  ['C:\\Users\\ann\\', ['.Zenthari', 'MEMORY.md'], 'C:\\Users\\ann\\.Zenthari\\MEMORY.md'],
  ['/home/ann/', ['/.Zenthari/', 'MEMORY.md'], '/home/ann/.Zenthari/MEMORY.md'],
  ['', ['a', '', 'b'], 'a/b'],
  ['/srv/proj', [], '/srv/proj'],
  ['/', ['srv', 'proj'], '/srv/proj'],
  ['/', [], '/'],
])('%s joined with %j', (base, segments, path) => expect(joinFsPath(base, ...segments)).toBe(path))

test('only paths on a drive are compared without their case', () => {
  expect(normalizeWatchPath('C:\\Users\\Ann\\MEMORY.md')).toBe('c:/users/ann/memory.md')
  expect(normalizeWatchPath('/Home/Ann/MEMORY.md')).toBe('/Home/Ann/MEMORY.md')
})
