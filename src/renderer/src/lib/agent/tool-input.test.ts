import { expect, test } from 'vitest'
import { completeToolInput, parseToolInputSnapshot } from './tool-input.ts'

test.each<[string, string, string, object | undefined]>([
  [
    'a cut file',
    'Write',
    '{"file_path":"/a/b.txt","content":"hel',
    { file_path: '/a/b.txt', content: 'hel' },
  ],
  ['a key without its value', 'Edit', '{"file_path":"/a","old_str', { file_path: '/a' }],
  ['nothing to show yet', 'Bash', '{"comm', undefined],
  ['an input within "args"', 'LS', '{"args":{"path":"."}}', { path: '.' }],
  ['"args" as one field of two', 'LS', '{"args":{"a":1},"b":2}', { args: { a: 1 }, b: 2 }],
  ['a number called "args"', 'LS', '{"args":1}', { args: 1 }],
  [
    'wrongly escaped content',
    'Write',
    'x{"path" : "/a","content":"1\\n\\u0041\\/\\',
    { file_path: '/a', content: '1\nu0041/\\' },
  ],
  ['the same of another tool', 'Edit', 'x{"path":"/a"', undefined],
])('the card shows %s', (_name, tool, text, input) => {
  expect(parseToolInputSnapshot(text, tool)).toEqual(input)
})

test.each<[string, string, object | undefined, object | undefined]>([
  ['a file that ends too early', '{"file_path":"/a","content":"hel', {}, undefined],
  ['brackets without end', `{"a":${'['.repeat(5000)}${']'.repeat(5000)}}`, {}, undefined],
  ['no arguments at all', '', undefined, {}],
  ['what the adapter has read wins', '{"a":2,"b":3}', { a: 1 }, { a: 1, b: 3 }],
  ['an adapter that knows more than its stream', '{"a"', { a: 1 }, { a: 1 }],
  ['another name for the path', '{"path":"/a"}', {}, { path: '/a', file_path: '/a' }],
])('a call runs only with a whole input: %s', (_name, text, readByAdapter, input) => {
  expect(completeToolInput(text, 'Write', readByAdapter as Record<string, unknown>)).toEqual(input)
})
