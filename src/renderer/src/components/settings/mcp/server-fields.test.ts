/*
 * Checks that the text of a field is read into the expected stored value, that this value is shown
 * as the expected text, and that reading the shown text gives the same value again. The last step
 * matters most, since otherwise a setting could change just by being shown and stored.
 */
import { expect, test } from 'vitest'
import { type FieldName, toPatch, toText } from './server-fields.ts'

const server = { id: 'a', name: 'A', enabled: true, transport: 'stdio', createdAt: 1 } as const

// Each row holds the field, the typed text, the stored value and the text shown for it. In the
// first row for `env`, the second `A` replaces the first but keeps its place, and the lines `=x`
// and `no` are collected under the empty name.
test.each<[FieldName, string, unknown, string]>([
  ['args', '  -y  pkg ', ['-y', 'pkg'], '-y pkg'],
  ['args', '  ', [], ''],
  [
    'args',
    `"/my files" '{"a": 1}' {"a":1} ""`,
    ['/my files', '{"a": 1}', '{"a":1}', ''],
    `"/my files" '{"a": 1}' {"a":1} ""`,
  ],
  ['args', '"-y", "@a/b",', ['-y', '@a/b'], '-y @a/b'],
  [
    'args',
    '["-y", "@a/b", "C:\\temp\\my files"]',
    ['-y', '@a/b', 'C:\\temp\\my files'],
    '-y @a/b "C:\\temp\\my files"',
  ],
  ['args', '"args": ["C:\\\\temp", 1,],', ['C:\\temp', '1'], 'C:\\temp 1'],
  ['args', `'-y', '@a/b'`, ['-y', '@a/b'], '-y @a/b'],
  ['args', '[1,2]', ['[1,2]'], '[1,2]'],
  ['args', `'["a"]'`, ['["a"]'], `'["a"]'`],
  ['env', 'A=1\n=x\nno\n\n B = x=y \nA=2', { A: '2', '': '=x\nno', B: 'x=y' }, 'A=2\n=x\nno\nB=x=y'],
  ['env', '\n', null, ''],
  ['env', 'A: b=c\nKEY a==', { A: 'b=c', '': 'KEY a==' }, 'A=b=c\nKEY a=='],
  ['env', '"A": "x=y",\nexport B="b"\n"C": c', { A: 'x=y', B: 'b', '': '"C": c' }, 'A=x=y\nB=b\n"C": c'],
  ['env', '"env": {\n  "A": "1",\n  "B": 2\n},', { A: '1', B: '2' }, 'A=1\nB=2'],
  [
    'env',
    `A='"q"'\n//a.test/:_token=k`,
    { A: '"q"', '//a.test/:_token': 'k' },
    '{"A":"\\"q\\""}\n//a.test/:_token=k',
  ],
  [
    'env',
    '"A": "BEGIN\\nMII==",\n"B": "b,}",',
    { A: 'BEGIN\nMII==', B: 'b,}' },
    '{"A":"BEGIN\\nMII=="}\nB=b,}',
  ],
  ['headers', 'Key: Basic\nYWJj==', { Key: 'Basic', '': 'YWJj==' }, 'Key: Basic\nYWJj=='],
  ['headers', '"Authorization": "Bearer a:b"', { Authorization: 'Bearer a:b' }, 'Authorization: Bearer a:b'],
  ['headers', 'Authorization: Bearer a:b', { Authorization: 'Bearer a:b' }, 'Authorization: Bearer a:b'],
  ['cwd', '', null, ''],
  ['url', '', '', ''],
])('%s "%s"', (field, text, stored, shown) => {
  const patch = toPatch(field, text)
  expect(patch).toEqual({ [field]: stored })
  // The patch goes over a whole server, as stored settings would, so null values are shown too.
  expect(toText({ ...server, ...patch }, field)).toBe(shown)
  expect(toPatch(field, shown)).toEqual(patch)
})
