/*
 * Checks which messages of a conversation get an item, which item is marked as editable and which
 * tool results it holds. Small builders make the messages, `show` turns the resulting items into
 * short strings, and the tests compare these with the expected ones. The numbers are places in the
 * input, so a message that is left out leaves a gap.
 */
import { expect, test } from 'vitest'
import type { ContentBlock, UnifiedMessage } from '../../../base/api/messages.ts'
import { buildRenderableMessageMeta } from './renderable-messages.ts'

const call = (id: string): ContentBlock => ({ type: 'tool_use', id, name: 'Read', input: {} })
/**
 * The content defaults to the id of the call, so the strings from `show` tell which calls have
 * their results.
 */
const result = (toolUseId: string, content = toolUseId): ContentBlock[] => [
  { type: 'tool_result', toolUseId, content },
]
const say = (text: string): ContentBlock[] => [{ type: 'text', text }]
const message = (
  role: UnifiedMessage['role'],
  content: UnifiedMessage['content'],
  source?: UnifiedMessage['source'],
): UnifiedMessage => ({ id: '', createdAt: 0, role, content, ...(source && { source }) })

const user = message('user', 'Go')
const answer = message('assistant', [call('a'), call('b')])

/** "1*: a b" is the second message, the one to edit, with the results a and b. */
const show = (messages: UnifiedMessage[], streaming: string | null = null) =>
  buildRenderableMessageMeta(messages, streaming).items.map(
    ({ messageIndex, isLastUserMessage, toolResults }) => {
      const results = [...(toolResults?.values() ?? [])].map(({ content }) => content)
      // Results are collected from the last message to the first, so the map may hold b before a.
      // Sorting gives "a b" either way.
      return `${messageIndex}${isLastUserMessage ? '*' : ''}${results.length ? `: ${results.sort().join(' ')}` : ''}`
    },
  )

// In the last row, "late" is stored first and then overwritten by "early" under the same id.
test.each([
  [
    'results join their answer',
    [user, answer, message('user', result('a')), message('user', result('b'))],
    ['0*', '1: a b'],
  ],
  [
    'what the system notes in between parts nothing',
    [user, answer, message('user', result('a')), message('system', 'note'), message('user', result('b'))],
    ['0*', '1: a b', '3'],
  ],
  ['results without an answer are not shown', [user, message('user', result('a'))], ['0*']],
  [
    'a text has no calls to answer',
    [user, message('assistant', 'Hi'), message('user', result('a'))],
    ['0*', '1'],
  ],
  ['an empty message is not shown', [message('user', []), user], ['1*']],
  [
    'what the user has typed can be edited, also from the queue',
    [
      user,
      message('user', say('Queued'), 'queued'),
      message('user', 'Report', 'team'),
      message('user', [{ type: 'image', source: { url: '' } }]),
    ],
    ['0', '1*', '2', '3'],
  ],
  [
    'the earlier of two results for one call holds',
    [user, answer, message('user', result('a', 'early')), message('user', result('a', 'late'))],
    ['0*', '1: early'],
  ],
])('%s', (_name, messages, shown) => expect(show(messages)).toEqual(shown))

test('nothing can be edited while an answer is written', () => {
  // Any id that is not empty will do: the editable index becomes -1, which matches no item.
  expect(show([user, answer], 'any')).toEqual(['0', '1'])
})
