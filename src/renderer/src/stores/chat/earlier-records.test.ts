import { expect, test } from 'vitest'
import type { ToolUseBlock, UnifiedMessage } from '../../base/api/messages.ts'
import { readEarlierFailures } from './earlier-records.ts'

const toolUse: ToolUseBlock = { type: 'tool_use', id: 'a', name: 'Read', input: {} }
const failure = (text: string) => ({ type: 'failure' as const, text })
const said = (text: string) => ({ type: 'text' as const, text })

test.each<[string, UnifiedMessage['content'], UnifiedMessage['content']]>([
  ['alone', '\n\n> **Error:** No answer', [failure('No answer')]],
  ['behind steps', [toolUse, said('\n\n> **Error:** Busy')], [toolUse, failure('Busy')]],
  [
    'that it has not reached its chat, in the language of then',
    [failure('此回复未能发送到聊天。（timeout）'), failure('This answer has not reached the chat.')],
    [
      { ...failure('timeout'), reason: 'undelivered' },
      { ...failure(''), reason: 'undelivered' },
    ],
  ],
  ['not what the model quotes', 'It says:\n\n> **Error:** No file', 'It says:\n\n> **Error:** No file'],
])('a failure that stands in the text of an old answer is one: %s', (_name, stored, content) =>
  expect(readEarlierFailures(stored)).toEqual(content),
)
