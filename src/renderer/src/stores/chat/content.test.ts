/*
 * Checks how an answer grows while its text, thoughts, seals and tool calls stream in. Each helper
 * wraps one function of `content.ts` as a step from message to message, with its arguments already
 * filled in. A row names the content at the start, the steps and the content they must lead to;
 * the test runs the steps in order, each on the result of the one before.
 */
import { expect, test } from 'vitest'
import type { ThinkingBlock, UnifiedMessage } from '../../base/api/messages.ts'
import {
  appendText,
  appendThinking,
  appendToolUse,
  completeThinking,
  sealThinking,
  setToolUseInput,
} from './content.ts'

type Step = (message: UnifiedMessage) => UnifiedMessage

const text =
  (piece: string): Step =>
  (message) =>
    appendText(message, piece)
/**
 * Thoughts start at 1 and are completed or sealed at 9, so the expected blocks show which of the
 * two times was used.
 */
const think =
  (piece: string, now = 1): Step =>
  (message) =>
    appendThinking(message, piece, now)
const finishThinking: Step = (message) => completeThinking(message, 9)
const call =
  (id: string): Step =>
  (message) =>
    appendToolUse(message, { type: 'tool_use', id, name: 'Read', input: {} })
/**
 * A seal also completes the thought, so no `finishThinking` is needed after it.
 */
const seal =
  (encryptedContent: string, isHidden?: true): Step =>
  (message) =>
    sealThinking(message, { ...sealed(encryptedContent), ...(isHidden && { isHidden }) }, 9)
const sealed = (encryptedContent: string) => ({
  encryptedContent,
  encryptedContentProvider: 'anthropic' as const,
})

const toolUse = { type: 'tool_use', name: 'Read', input: {} } as const
/**
 * A thought that is still open: without `completedAt`, the next piece is added to it instead of
 * starting a block.
 */
const thinking = (thinking: string): ThinkingBlock => ({ type: 'thinking', thinking, startedAt: 1 })

// In the last row, 's1' closes 'one'. 's2' is hidden and gets an empty block of its own, which
// starts and ends at 9. 's3' closes 'two', so 's4' finds no open thought and gets an empty block
// as well. In the rows with calls, the empty text in front is the empty string content, which
// `appendToolUse` turns into a block.
test.each<[string, UnifiedMessage['content'], Step[], UnifiedMessage['content']]>([
  ['pieces of text join', '', [text('Good '), text('day')], 'Good day'],
  [
    'thinking comes where it came, with all that it says',
    'Hello',
    [think('<thi'), think('nk>Hm'), text('!')],
    [{ type: 'text', text: 'Hello' }, thinking('<think>Hm'), { type: 'text', text: '!' }],
  ],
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
    'a seal ends its thought, and the next one has its own',
    '',
    [think('one'), seal('s1'), seal('s2', true), think('two'), seal('s3'), seal('s4')],
    [
      { ...thinking('one'), ...sealed('s1'), completedAt: 9 },
      { ...thinking(''), startedAt: 9, ...sealed('s2'), isHidden: true, completedAt: 9 },
      { ...thinking('two'), ...sealed('s3'), completedAt: 9 },
      { ...thinking(''), startedAt: 9, ...sealed('s4'), completedAt: 9 },
    ],
  ],
])('%s', (_name, content, steps, expected) => {
  // The role and the other fields play no part in these steps; the content alone is compared.
  const message: UnifiedMessage = { id: 'a', role: 'assistant', content, createdAt: 0 }
  expect(steps.reduce((current, step) => step(current), message).content).toEqual(expected)
})
