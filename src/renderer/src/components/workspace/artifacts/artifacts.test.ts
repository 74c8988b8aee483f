/*
 * Checks how a path is read from a call, how calls are gathered into artifacts, and which file is
 * shown first.
 */
import { expect, test } from 'vitest'
import type { ToolCallView } from '../../chat/tool-call/call-view.ts'
import { extractArtifactPath, findArtifacts, findLatestPath } from './artifacts.ts'

// The last two inputs are JSON that breaks off. A path that is complete is still found and its
// backslashes are unescaped; one without its closing quote is dropped.
test.each([
  [{ file_path: ' /a.ts ', path: '/b.ts' }, '/a.ts'],
  [{ path: '/b.ts' }, '/b.ts'],
  // `file_path` is given, though empty, so `path` does not count.
  [{ file_path: '', path: '/b.ts' }, ''],
  [{ preview: '{"content":"…","file_path" : "C:\\\\work\\\\发票.md","x' }, 'C:\\work\\发票.md'],
  [{ preview: '{"path":"/b.ts' }, ''],
])('the path of %o is "%s"', (input, path) => expect(extractArtifactPath(input)).toBe(path))

test('calls for one file make one artifact, those without a path one each', () => {
  // The index becomes the `toolUseId`, so the ids expected below tell which call was the latest.
  const calls: ToolCallView[] = [
    ['Edit', '/a'],
    ['Write', '/b'],
    ['Write', '/a'],
    ['Edit', '/a'],
    ['Edit', ''],
    ['Write', ''],
    ['Read', '/c'],
    ['Delete', '/b'],
    ['OpenPreview', '/a'],
    ['OpenPreview', '/report.docx'],
  ].map(([name = '', path], index) => ({
    toolUseId: String(index),
    name,
    input: { path },
    status: 'completed',
  }))
  const refused: ToolCallView = { name: 'Write', input: { path: '/e' }, status: 'error' }
  const waiting: ToolCallView = { name: 'Write', input: { path: '/d' }, status: 'pending_approval' }
  const summary = findArtifacts([...calls, refused, waiting]).modified.map(
    ({ path, latest, count, isNew }) => [path, latest.toolUseId, count, isNew],
  )
  // "/a" counts calls 0, 2 and 3, and is new because of the `Write` in call 2; showing it in call
  // 8 changes nothing. "/b" stays here although call 7 deletes it, as deletions are listed apart.
  expect(summary).toEqual([
    ['/a', '3', 3, true],
    ['/b', '1', 1, true],
    ['', '4', 1, false],
    ['', '5', 1, true],
    ['/report.docx', '9', 1, false],
  ])
  const arriving: ToolCallView = {
    toolUseId: '9',
    name: 'Write',
    input: { path: '/half a na' },
    status: 'streaming',
  }
  const failed: ToolCallView = { ...arriving, input: { path: '/none' }, status: 'error' }
  // The streaming call has not ended, and the failed one gives way to the last success.
  expect(findLatestPath([...calls, failed, arriving])).toBe('/report.docx')
})
