/** What servers really offer and answer, in the form in which a model's service takes it. */
import { expect, test } from 'vitest'
import { findToolFault } from '#tests/peers/model-server/find-tool-fault.ts'
import { toToolResult } from './mcp-result.ts'
import { toSendableSchema } from './mcp-schema.ts'

test('names that services refuse change on the way to the model, and back on the way to the server', () => {
  // Cleaning 'a b' gives a_b, a name the same item already has, so the new name has to count on to
  // a_b_2. The definition lies under $defs, which shows that names are gathered from the whole
  // schema and not only from its root.
  const item = { type: 'object', properties: { 'a b': {}, a_b: {} }, required: ['a b'] }
  const { schema, restore } = toSendableSchema({
    type: 'object',
    properties: {
      $filter: { type: 'string' },
      'projects.any[]': { $ref: '#/$defs/item' },
      ids: { type: 'array' },
    },
    required: ['$filter'],
    $defs: { item },
    title: 'Query',
  })
  // Besides the names, `ids` is an array that does not say what it holds, so the adapted schema
  // gives it an empty `items`.
  expect(findToolFault([{ name: 'query', input_schema: schema }])).toBeUndefined()
  // Entries of `required` are renamed along with the properties, in the definition too; otherwise
  // they would ask for names that no longer exist.
  expect(schema).toMatchObject({ required: ['_filter'], $defs: { item: { required: ['a_b_2'] } } })
  // Restoring goes down through arrays and nested objects. a_b never needed a new name, so it
  // comes back as it is, beside the a_b_2 that turns into 'a b'.
  expect(restore({ _filter: 'x', 'projects.any__': [{ a_b_2: 1, a_b: 2 }] })).toEqual({
    $filter: 'x',
    'projects.any[]': [{ 'a b': 1, a_b: 2 }],
  })
})

test('a choice at the root of a schema offers what any of its variants has', () => {
  const variant = (name: string) => ({
    type: 'object',
    properties: { id: {}, [name]: {} },
    required: ['id', name],
  })
  // There is no `properties` beside `anyOf`, which is what sends this schema through
  // normalizeToolSchema. Only `id` stays required, since each variant demands a second name that
  // the other lacks.
  const { schema } = toSendableSchema({ anyOf: [variant('page'), variant('block')] })
  expect(schema).toMatchObject({
    type: 'object',
    properties: { id: {}, page: {}, block: {} },
    required: ['id'],
  })
})

/**
 * Four base64 letters hold three bytes, hence the "bytes":3 in the expected texts.
 */
const blob = 'AAAA'
const picture = { type: 'image', source: { type: 'base64', mediaType: 'image/png', data: blob } }
// Each row holds a name, the server's result and what the model gets: a plain string without
// pictures, or a list with the text first and the pictures after it. Bytes repeated in
// structuredContent are found by their value, so `shot.data` and `sound` vanish whatever their
// keys are. Structured content is dropped when a text equals its JSON apart from spacing, or
// equals its only value; 'ok' beside an id is neither, so there both stay.
test.each<[string, object, unknown]>([
  [
    'a picture that comes as a resource',
    { content: [{ type: 'resource', resource: { uri: 'a:b', mimeType: 'image/png', blob } }] },
    [
      {
        type: 'text',
        text: '{"content":[{"type":"resource","resource":{"uri":"a:b","mimeType":"image/png"}}]}',
      },
      picture,
    ],
  ],
  [
    'any other file',
    {
      content: [
        { type: 'resource', resource: { uri: 'a:b', mimeType: 'application/gzip', blob } },
        { type: 'audio', mimeType: 'audio/wav', data: blob },
      ],
    },
    '{"content":[{"type":"resource","resource":{"uri":"a:b","mimeType":"application/gzip","bytes":3}},{"type":"audio","mimeType":"audio/wav","bytes":3}]}',
  ],
  [
    'data that is no file',
    { content: [{ type: 'json', data: { a: 1 } }] },
    '{"content":[{"type":"json","data":{"a":1}}]}',
  ],
  [
    'files that come once more for programs',
    {
      content: [
        { type: 'image', mimeType: 'image/png', data: blob },
        { type: 'audio', mimeType: 'audio/wav', data: 'BBBB' },
      ],
      structuredContent: { shot: { width: 2, data: blob }, sound: 'BBBB' },
    },
    [
      {
        type: 'text',
        text: '{"content":[{"type":"image","mimeType":"image/png"},{"type":"audio","mimeType":"audio/wav","bytes":3}],"structuredContent":{"shot":{"width":2}}}',
      },
      picture,
    ],
  ],
  [
    'what is said twice',
    { content: [{ type: 'text', text: '{ "n": 1 }' }], structuredContent: { n: 1 } },
    '{"content":[{"type":"text","text":"{ \\"n\\": 1 }"}]}',
  ],
  [
    'a text that is said twice',
    { content: [{ type: 'text', text: 'all of it' }], structuredContent: { content: 'all of it' } },
    '{"content":[{"type":"text","text":"all of it"}]}',
  ],
  [
    'a text that is a part of what is said for programs',
    { content: [{ type: 'text', text: 'ok' }], structuredContent: { status: 'ok', id: 42 } },
    '{"content":[{"type":"text","text":"ok"}],"structuredContent":{"status":"ok","id":42}}',
  ],
  [
    'what is only said for programs',
    { content: [{ type: 'text', text: 'Found 1' }], structuredContent: { n: 1 } },
    '{"content":[{"type":"text","text":"Found 1"}],"structuredContent":{"n":1}}',
  ],
])('%s', (_name, result, expected) => expect(toToolResult(result)).toEqual(expected))
