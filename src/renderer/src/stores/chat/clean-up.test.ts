import { expect, test } from 'vitest'
import type { ContentBlock, UnifiedMessage } from '../../base/api/messages.ts'
import { sanitizeToolBlocksForResend, stripSystemReminders } from './clean-up.ts'

const text = (text: string): ContentBlock => ({ type: 'text', text })
const call = (id: string): ContentBlock => ({ type: 'tool_use', id, name: 'Read', input: {} })
const result = (toolUseId: string, content = 'fine', isError?: boolean): ContentBlock => ({
  type: 'tool_result',
  toolUseId,
  content,
  isError,
})
const message = (role: UnifiedMessage['role'], ...content: ContentBlock[]): UnifiedMessage => ({
  id: role,
  role,
  content,
  createdAt: 0,
})

const question = message('user', text('Look'))

test.each<[string, UnifiedMessage[], UnifiedMessage[]]>([
  [
    'a call and its result in a later message stay',
    [message('assistant', call('a')), question, message('user', result('a'))],
    [message('assistant', call('a')), question, message('user', result('a'))],
  ],
  [
    'a call that was cut off goes, and a message left empty with it',
    [question, message('assistant', call('a'))],
    [question],
  ],
  [
    'a failed call goes with its result, whichever way it tells of the failure',
    [
      message('assistant', text('I look'), call('a'), call('b'), call('c')),
      message('user', result('a', 'no', true), result('b', '{"error":"no such file"}'), result('c')),
    ],
    [message('assistant', text('I look'), call('c')), message('user', result('c'))],
  ],
  [
    'a failed call takes no other one of its number with it',
    [
      message('assistant', call('0'), call('0')),
      message('user', result('0', 'no', true)),
      message('user', result('0')),
      message('assistant', call('0')),
      message('user', result('0', 'good')),
    ],
    [
      message('assistant', call('0')),
      message('user', result('0')),
      message('assistant', call('0')),
      message('user', result('0', 'good')),
    ],
  ],
  [
    'other answers with an error in them stay',
    [
      message('assistant', call('a'), call('b'), call('c')),
      message('user', result('a', '{"error":"x","line":1}'), result('b', '{"error":1}'), result('c', 'null')),
    ],
    [
      message('assistant', call('a'), call('b'), call('c')),
      message('user', result('a', '{"error":"x","line":1}'), result('b', '{"error":1}'), result('c', 'null')),
    ],
  ],
])('%s', (_name, before, expected) => {
  const { messages, changed } = sanitizeToolBlocksForResend(before)
  expect(messages).toEqual(expected)
  expect(changed).toBe(
    before.length !== expected.length || JSON.stringify(before) !== JSON.stringify(expected),
  )
})

test('reminders leave the messages of the user and no other', () => {
  const reminder = text('\n<system-reminder>Today is Monday</system-reminder>')
  expect(stripSystemReminders(message('user', reminder, text('Hello')))).toEqual(
    message('user', text('Hello')),
  )
  const answer = message('assistant', reminder)
  expect(stripSystemReminders(answer)).toBe(answer)
})
