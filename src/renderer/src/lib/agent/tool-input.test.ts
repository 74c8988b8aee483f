/*
 * Pins down how the raw text of a tool call becomes its input: what a card may show while the text
 * is still growing, what a call may run with, and what is reported as the fault of a text that
 * cannot be parsed. The first tables pass tools by name alone, so no schema plays a part there,
 * and 'Write' brings in the loose reading by patterns. The last table turns an object into valid
 * JSON and adds a schema, to test the fitting by itself.
 */
import { expect, test } from 'vitest'
import type { JsonSchema } from '../../base/api/provider.ts'
import { completeToolInput, findFault, parseToolInputSnapshot } from './tool-input.ts'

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
  expect(parseToolInputSnapshot(text, { name: tool })).toEqual(input)
})

test('a long file without an end, or bracket after bracket, does not hold up the window', () => {
  const started = performance.now()
  // About a million characters full of escaped quotes. The string is never closed, so the pattern
  // that mends JSON has to run through to the end of the text.
  const page = '<a href=\\"#\\">x</a>\\n'.repeat(50_000)
  expect(completeToolInput(`{"content":"${page}}`, { name: 'Write' })).toBeUndefined()
  // Twenty texts of up to 190,000 brackets. The first has none and is undefined for want of a
  // value; in the others the scan gives up once it is deeper than `DEEPEST`.
  for (let length = 0; length < 200_000; length += 10_000)
    expect(parseToolInputSnapshot(`{"path":${'['.repeat(length)}`, { name: 'LS' })).toBeUndefined()
  // One limit for all the calls above together, measured in real time.
  expect(performance.now() - started).toBeLessThan(1000)
})

// Mending must not guess. In `C:\Users\new` the `\U` is invalid, but `\n` would pass as a line
// break, so the call is refused. For the doubled input, 31 characters split into 15 and 15 around
// the line break, and equal halves count once. `path` stays beside the `file_path` that the loose
// reading adds.
test.each<[string, string, object | undefined]>([
  ['a file that ends too early', '{"file_path":"/a","content":"hel', undefined],
  ['brackets without end', `{"a":${'['.repeat(5000)}${']'.repeat(5000)}}`, undefined],
  ['no arguments at all', '', {}],
  ['null for none', ' null ', {}],
  ['another name for the path', '{"path":"/a"}', { path: '/a', file_path: '/a' }],
  ['line breaks and tabs as they are', '{"content":"a\n\tb, }\\n"}', { content: 'a\n\tb, }\n' }],
  ['a backslash before "\'"', `{"content":"it\\'s, \\\\'"}`, { content: "it's, \\'" }],
  ['a comma too many', '{"content":"a,}", "edits": [1, ], }', { content: 'a,}', edits: [1] }],
  ['twice the same', '{"content":"a"}\n{"content":"a"}', { content: 'a' }],
  ['two objects', '{"content":"a"}{"content":"b"}', undefined],
  ['a path whose backslashes say something else', '{"content":"C:\\Users\\new"}', undefined],
  ['a file that ends early, behind a brace', '{"content":"if (a) {\n}', undefined],
])('a call runs only with a whole input: %s', (_name, text, input) => {
  expect(completeToolInput(text, { name: 'Write' })).toEqual(input)
})

// The wording is that of the engine's own `JSON.parse`, so only a part of it is compared. A text
// that does not end with a brace counts as cut off and has no fault.
test.each([
  ['{"content":"C:\\Users"}', 'Bad escaped character'],
  ['{"content":"say "hi" now"}', "Expected ','"],
  ['{"content":"hel', undefined],
])('what is wrong with %s', (text, fault) => {
  expect(findFault(text)).toEqual(fault && expect.stringContaining(fault))
})

/**
 * One boolean and one string field, so that the same word 'false' is converted in one and left
 * alone in the other.
 */
const flag = { type: 'boolean' }
const edit = { type: 'object', properties: { all: flag, text: { type: 'string' } } }

// A value is converted only if the result has the wanted type: '30m' is no number and an object is
// no list, so both stay as text. `oldString` keeps its name because `old_string` is there already
// and would be overwritten.
test.each<[string, JsonSchema, object, object]>([
  ['yes and no in quotes', edit, { all: 'false', text: 'false' }, { all: false, text: 'false' }],
  [
    'lists, objects and numbers in quotes',
    {
      type: 'object',
      properties: { edits: { type: 'array', items: edit }, one: edit, count: { type: 'number' } },
    },
    { edits: '[{"all":"false"}]', one: '{"text":"1"}', count: '1800000' },
    { edits: [{ all: false }], one: { text: '1' }, count: 1_800_000 },
  ],
  [
    'what only looks like them',
    { type: 'object', properties: { edits: { type: 'array' }, count: { type: 'number' } } },
    { edits: '{"all":1}', count: '30m' },
    { edits: '{"all":1}', count: '30m' },
  ],
  [
    'the same in a list',
    { type: 'object', properties: { edits: { type: 'array', items: edit } } },
    { edits: [{ all: 'true' }, { all: true }] },
    { edits: [{ all: true }, { all: true }] },
  ],
  [
    'the same in one of several forms',
    { type: 'object', oneOf: [{ properties: { wait: flag } }] },
    { wait: 'False' },
    { wait: false },
  ],
  [
    'fields that are written otherwise',
    { type: 'object', properties: { taskId: {}, file_path: {}, SkillName: {}, old_string: {} } },
    { task_id: 'a', path: 'b', skill_name: 'c', oldString: 'd', old_string: 'e' },
    { taskId: 'a', file_path: 'b', SkillName: 'c', oldString: 'd', old_string: 'e' },
  ],
  ['an input in a field of its own', edit, { args: { text: 'a' } }, { text: 'a' }],
  [
    'a field that is called so',
    { type: 'object', properties: { args: { type: 'object' } } },
    { args: { text: 'a' } },
    { args: { text: 'a' } },
  ],
])('a tool gets what the model meant: %s', (_name, inputSchema, written, input) => {
  // Any name but 'Write' will do: the loose reading would add fields of its own to the result.
  const tool = { name: 'tool', description: '', inputSchema }
  expect(completeToolInput(JSON.stringify(written), tool)).toEqual(input)
})
