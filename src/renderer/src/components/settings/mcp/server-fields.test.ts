import { expect, test } from 'vitest'
import { type FieldName, toPatch, toText } from './server-fields.ts'

const server = { id: 'a', name: 'A', enabled: true, transport: 'stdio', createdAt: 1 } as const

test.each<[FieldName, string, unknown, string]>([
  ['args', '  -y  pkg ', ['-y', 'pkg'], '-y pkg'],
  ['args', '  ', [], ''],
  [
    'args',
    `"/my files" '{"a": 1}' {"a":1} ""`,
    ['/my files', '{"a": 1}', '{"a":1}', ''],
    `"/my files" '{"a": 1}' {"a":1} ""`,
  ],
  ['env', 'A=1\n=x\nno\n\n B = x=y \nA=2', { A: '2', B: 'x=y' }, 'A=2\nB=x=y'],
  ['env', 'none\n=x', null, ''],
  ['headers', 'Authorization: Bearer a:b', { Authorization: 'Bearer a:b' }, 'Authorization: Bearer a:b'],
  ['cwd', '', null, ''],
  ['url', '', '', ''],
])('%s "%s"', (field, text, stored, shown) => {
  const patch = toPatch(field, text)
  expect(patch).toEqual({ [field]: stored })
  expect(toText({ ...server, ...patch }, field)).toBe(shown)
})
