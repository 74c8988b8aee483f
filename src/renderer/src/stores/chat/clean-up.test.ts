/*
 * Checks how a conversation is made ready to be sent again: open calls get results, and reminders
 * are taken out of the user's messages. Small builders make blocks and messages, and each row of
 * the table gives a conversation before and after `answerOpenCalls`. The expected results come
 * from `endingResult`, so the rows test where a result lands and which reason it has, not its
 * wording.
 */
import { expect, test } from 'vitest'
import type { ContentBlock, ToolUseBlock, UnifiedMessage } from '../../base/api/messages.ts'
import { endingResult } from './call-endings.ts'
import { answerOpenCalls, stripSystemReminders } from './clean-up.ts'

const text = (text: string): ContentBlock => ({ type: 'text', text })
const call = (id: string): ToolUseBlock => ({ type: 'tool_use', id, name: 'Read', input: {} })
/**
 * `notBegun` makes the difference between the two reasons: this call ends as 'notBegun', those
 * without the mark as 'interrupted'.
 */
const waiting: ToolUseBlock = { ...call('d'), notBegun: true }
const result = (toolUseId: string): ContentBlock => ({ type: 'tool_result', toolUseId, content: 'fine' })
const message = (role: UnifiedMessage['role'], ...content: ContentBlock[]): UnifiedMessage => ({
  id: role,
  role,
  content,
  createdAt: 0,
})

const question = message('user', text('Look'))

// What stands before the first open call decides the place. In the first row `b` follows the call
// `a`, so its result joins the message that holds the result of `a`. In the second, the text 'So'
// parts `b` from `a`, so a new message is added.
test.each<[string, UnifiedMessage[], UnifiedMessage[]]>([
  [
    'behind the results of its round',
    [message('assistant', call('a'), call('b'), call('c'), waiting), message('user', result('a')), question],
    [
      message('assistant', call('a'), call('b'), call('c'), waiting),
      message(
        'user',
        result('a'),
        endingResult('b', 'interrupted'),
        endingResult('c', 'interrupted'),
        endingResult('d', 'notBegun'),
      ),
      question,
    ],
  ],
  [
    'in a round of its own',
    [question, message('assistant', call('a'), text('So'), call('b')), message('user', result('a'))],
    [
      question,
      message('assistant', call('a'), text('So'), call('b')),
      message('user', result('a')),
      message('user', endingResult('b', 'interrupted')),
    ],
  ],
  [
    'which was to be asked for',
    [message('assistant', waiting)],
    [message('assistant', waiting), message('user', endingResult('d', 'notBegun'))],
  ],
])('a call without a result gets one: %s', (_name, before, expected) => {
  // Added messages get a random id and the current time, so role and content alone are compared.
  const anew = (messages: UnifiedMessage[]) => messages.map(({ role, content }) => ({ role, content }))
  expect(anew(answerOpenCalls(before))).toEqual(anew(expected))
  // A conversation without open calls must come back as the same list, not as an equal copy.
  expect(answerOpenCalls(expected)).toBe(expected)
})

test('reminders leave the messages of the user and no other', () => {
  // The line break in front checks that leading white space does not hide a reminder.
  const reminder = text('\n<system-reminder>Today is Monday</system-reminder>')
  expect(stripSystemReminders(message('user', reminder, text('Hello')))).toEqual(
    message('user', text('Hello')),
  )
  const answer = message('assistant', reminder)
  expect(stripSystemReminders(answer)).toBe(answer)
})
