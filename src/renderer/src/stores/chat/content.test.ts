import { expect, test } from 'vitest'
import type { ThinkingBlock, UnifiedMessage } from '../../base/api/messages.ts'
import {
  appendText,
  appendThinking,
  appendToolUse,
  completeThinking,
  separateFailure,
  setEncryptedThinking,
  setToolUseInput,
} from './content.ts'

type Step = (message: UnifiedMessage) => UnifiedMessage

const text =
  (piece: string): Step =>
  (message) =>
    appendText(message, piece)
const think =
  (piece: string, now = 1): Step =>
  (message) =>
    appendThinking(message, piece, now)
const finishThinking: Step = (message) => completeThinking(message, 9)
const call =
  (id: string): Step =>
  (message) =>
    appendToolUse(message, { type: 'tool_use', id, name: 'Read', input: {} })
const encrypt =
  (encryptedContent: string, encryptedContentProvider: 'anthropic' | 'openai-responses'): Step =>
  (message) =>
    setEncryptedThinking(message, { encryptedContent, encryptedContentProvider }, 1)

const toolUse = { type: 'tool_use', name: 'Read', input: {} } as const
const thinking = (thinking: string): ThinkingBlock => ({ type: 'thinking', thinking, startedAt: 1 })

test.each<[string, UnifiedMessage['content'], Step[], UnifiedMessage['content']]>([
  ['pieces of text join', '', [text('Good '), text('day')], 'Good day'],
  [
    'thinking comes before the text that was there first',
    'Hello',
    [think('Hm'), text('!')],
    [thinking('Hm'), { type: 'text', text: 'Hello!' }],
  ],
  ['a lone think tag changes nothing', '', [think('< Think >'), think('</think>')], ''],
  ['a think tag in two pieces disappears', '', [think('a < 1 <thi'), think('nk>b')], [thinking('a < 1 b')]],
  [
    'finished thinking stays, and new thinking starts a block of its own',
    '',
    [think('one'), finishThinking, text('So'), think('two')],
    [{ ...thinking('one'), completedAt: 9 }, { type: 'text', text: 'So' }, thinking('two')],
  ],
  [
    'a tool call follows the text, even an empty one, and text after it starts a new block',
    '',
    [call('a'), text('Done')],
    [
      { type: 'text', text: '' },
      { ...toolUse, id: 'a' },
      { type: 'text', text: 'Done' },
    ],
  ],
  [
    'a tool call gets its input as it streams',
    '',
    [call('a'), call('b'), (message) => setToolUseInput(message, 'a', { path: 'x' })],
    [
      { type: 'text', text: '' },
      { ...toolUse, id: 'a', input: { path: 'x' } },
      { ...toolUse, id: 'b' },
    ],
  ],
  [
    'a signature goes to the latest thinking without one, then replaces its provider’s own',
    '',
    [
      think('one'),
      finishThinking,
      think('two'),
      encrypt('s2', 'anthropic'),
      encrypt('s1', 'anthropic'),
      encrypt('s3', 'anthropic'),
    ],
    [
      { ...thinking('one'), completedAt: 9, encryptedContent: 's1', encryptedContentProvider: 'anthropic' },
      { ...thinking('two'), encryptedContent: 's3', encryptedContentProvider: 'anthropic' },
    ],
  ],
  [
    'a signature of another provider gets a block of its own',
    'Hello',
    [encrypt('s1', 'anthropic'), encrypt('s2', 'openai-responses')],
    [
      { ...thinking(''), encryptedContent: 's1', encryptedContentProvider: 'anthropic' },
      { type: 'text', text: 'Hello' },
      { ...thinking(''), encryptedContent: 's2', encryptedContentProvider: 'openai-responses' },
    ],
  ],
])('%s', (_name, content, steps, expected) => {
  const message: UnifiedMessage = { id: 'a', role: 'assistant', content, createdAt: 0 }
  expect(steps.reduce((current, step) => step(current), message).content).toEqual(expected)
})

const failure = (text: string) => ({ type: 'failure' as const, text })
const said = (text: string) => ({ type: 'text' as const, text })

test.each<[string, UnifiedMessage['content'], UnifiedMessage['content']]>([
  ['alone', '\n\n> **Error:** No answer', [failure('No answer')]],
  [
    'behind steps',
    [{ ...toolUse, id: 'a' }, said('\n\n> **Error:** Busy')],
    [{ ...toolUse, id: 'a' }, failure('Busy')],
  ],
  ['not what the model quotes', 'It says:\n\n> **Error:** No file', 'It says:\n\n> **Error:** No file'],
])('a failure that stands in the text of an old answer is one: %s', (_name, stored, content) =>
  expect(separateFailure(stored)).toEqual(content),
)
