/*
 * Checks how the tree's listings are merged and turned into rows, without a disk or a component.
 * Folders are put into a Map by path, changed through updateFolder or putFolder, and read back
 * with listRows. Both return the tree to go on with, so the tests assign the result.
 */
import { expect, test } from 'vitest'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { type FileTree, listRows, putFolder, updateFolder } from './file-tree.ts'

const folder = (name: string): DirEntry => ({ name: name.slice(-1), path: name, type: 'directory' })
/**
 * `wish` orders the requests: a higher number was asked for later, whatever the order of the
 * answers.
 */
const listing = (wish: number, ...names: string[]) => ({ entries: names.map(folder), isOpen: true, wish })

test('what changes on the disk opens and closes nothing but what is gone', () => {
  let tree: FileTree = new Map([
    ['/', listing(1, '/a', '/b')],
    ['/a', listing(2, '/a/x')],
    ['/b', { ...listing(3, '/b/y'), isOpen: false }],
    ['/a/x', listing(4, '/a/x/z')],
  ])
  // Reads `tree` at each call, so it sees the later assignments.
  const shown = () => listRows({ tree, root: '/' }).map(({ path }) => path)
  tree = updateFolder(tree, '/', { entries: ['/a', '/b', '/c'].map(folder) })
  expect(shown()).toEqual(['/a', '/a/x', '/a/x/z', '/b', '/c'])
  // An unchanged listing must give back the very same Map, hence toBe and not toEqual.
  expect(updateFolder(tree, '/', { entries: ['/a', '/b', '/c'].map(folder) })).toBe(tree)
  // Losing /a also drops the listing of /a/x below it, while /b stays known and closed.
  tree = updateFolder(tree, '/', { entries: ['/b', '/c'].map(folder) })
  expect([shown(), [...tree.keys()]]).toEqual([
    ['/b', '/c'],
    ['/', '/b'],
  ])
})

test('of answers that overlap, none undoes what was wished for later', () => {
  let tree: FileTree = new Map()
  const answers: [string, ReturnType<typeof listing>][] = [
    ['/', listing(1, '/a', '/b')],
    ['/a', listing(2, '/a/x')],
    ['/a/x', listing(3, '/a/x/y')],
    // `/b` was opened while the root was being listed again, and its answer came first.
    ['/b', listing(5, '/b/z')],
    ['/', listing(4, '/a', '/b', '/c')],
    ['/', listing(1, '/a')],
  ]
  // The root's answer 4 drops the older listings 2 and 3 but keeps 5, so /b stays open. The last
  // answer, 1, is older than 4 and changes nothing.
  for (const [path, answer] of answers) tree = putFolder(tree, path, answer)
  expect(listRows({ tree, root: '/' }).map(({ path }) => path)).toEqual(['/a', '/b', '/b/z', '/c'])
})

test('a folder of a server that is not listed to its end says so where one begins to look', () => {
  const notes = (more: object) => {
    const tree: FileTree = new Map([['/', { ...listing(1, '/a'), ...more }]])
    return listRows({ tree, root: '/', isRemote: true }).map(({ note, path }) => note ?? path)
  }
  // While more is loading, one note takes the place of both "partial" and "more".
  expect(notes({ hasMore: true, isLoading: true })).toEqual(['/a', 'loading'])
  expect(notes({ hasMore: true })).toEqual(['partial', '/a', 'more'])
  expect(notes({})).toEqual(['/a'])
})
