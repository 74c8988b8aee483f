/*
 * Runs joinFsPath over Windows, POSIX, empty and root bases; an empty base gives a relative path,
 * while "/" keeps its leading slash.
 */
import { expect, test } from 'vitest'
import { joinFsPath } from './fs-path.ts'

test.each([
  ['C:\\Users\\ann\\', ['.Zenthari', 'MEMORY.md'], 'C:\\Users\\ann\\.Zenthari\\MEMORY.md'],
  ['/home/ann/', ['/.Zenthari/', 'MEMORY.md'], '/home/ann/.Zenthari/MEMORY.md'],
  ['', ['a', '', 'b'], 'a/b'],
  ['/srv/proj', [], '/srv/proj'],
  ['/', ['srv', 'proj'], '/srv/proj'],
  ['/', [], '/'],
])('%s joined with %j', (base, segments, path) => expect(joinFsPath(base, ...segments)).toBe(path))
