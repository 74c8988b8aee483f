import { expect, test } from 'vitest'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { type FileTree, listRows, putFolder } from './file-tree.ts'

const folder = (name: string): DirEntry => ({ name: name.slice(-1), path: name, type: 'directory' })
const listing = (wish: number, ...names: string[]) => ({ entries: names.map(folder), isOpen: true, wish })

test('of answers that overlap, none undoes what was wished for later', () => {
  let tree: FileTree = new Map()
  const answers: [string, ReturnType<typeof listing>][] = [
    ['/', listing(1, '/a', '/b')],
    ['/a', listing(2, '/a/x')],
    ['/a/x', listing(3, '/a/x/y')],
    // Opened while the root was listed again, and answered before it.
    ['/b', listing(5, '/b/z')],
    ['/', listing(4, '/a', '/b', '/c')],
    ['/', listing(1, '/a')],
  ]
  for (const [path, answer] of answers) tree = putFolder(tree, path, answer)
  expect(listRows(tree, '/').map(({ path }) => path)).toEqual(['/a', '/b', '/b/z', '/c'])
})
