/*
 * Checks that what earlier versions stored is read into today's form: failures quoted in the text
 * of an answer, failed calls known by their words alone, and reminders with a bare mark for other
 * calls. All cases go through `readEarlierRecords` as the content of a single message. Rows that
 * must stay as they are matter as much as the others, since a wrong match would turn a good result
 * or a model's own words into a failure.
 */
import { expect, test } from 'vitest'
import type { LeftBehind, ToolResultBlock, ToolUseBlock, UnifiedMessage } from '../../base/api/messages.ts'
import { readEarlierRecords } from './earlier-records.ts'

const toolUse: ToolUseBlock = { type: 'tool_use', id: 'a', name: 'Read', input: {} }
const failure = (text: string) => ({ type: 'failure' as const, text })
const said = (text: string) => ({ type: 'text' as const, text })

/**
 * The role has to be 'assistant', because failures are not looked for in the text of other
 * messages.
 */
const read = (content: UnifiedMessage['content']) =>
  readEarlierRecords([{ id: 'm', role: 'assistant', content, createdAt: 0 }])[0]?.content

// A quotation counts when it is the whole text. 'It says:' in front of it, as in the last row,
// keeps the text as it is. The reason in brackets becomes the text of the failure, and without
// brackets that text is empty.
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
  expect(read(stored)).toEqual(content),
)

// Without a `reason`, the result must stay untouched. For 'Write failed: EACCES: no', no known
// wording matches, so the code behind the tool's name becomes the reason. For Bash the exit code
// decides: 2 is a failure, 0 is none.
test.each<[string, name: string, content: string, isError: boolean | undefined, reason?: string]>([
  ['an error that the tool answered', 'Read', '{"error":"ENOENT: no such file"}', true, 'ENOENT'],
  ['behind the name of the tool', 'Write', '{"error":"Write failed: EACCES: no"}', true, 'EACCES'],
  ['one that nobody had marked', 'TaskGet', '{"error":"Task \\"9\\" not found"}', undefined, 'noTask'],
  ['a refused call', 'Bash', 'Permission denied by user', true, 'denied'],
  ['a refusal of early versions', 'Edit', '{"success":false}', undefined, 'other'],
  ['their plain sentence', 'Edit', 'old_string not found', undefined, 'noText'],
  [
    'a stopped one, with its output',
    'Bash',
    'Stopped by the user while it ran. What it had done by then stays done.\n\nIts output until then:\nup',
    true,
    'stopped',
  ],
  [
    'one that an earlier version had held back',
    'Write',
    'Not run: the user has written meanwhile. Read…',
    true,
    'notBegun',
  ],
  ['a command', 'Bash', '{"exitCode":2,"stdout":"","stderr":"no"}', true, 'exitCode'],
  ['a helper', 'Task', '<!--subagent-meta:{}-->\n{"error":"No key"}', true, 'subAgent'],
  ['a command that has done its work', 'Bash', '{"exitCode":0,"stdout":""}', undefined],
  ['a result without errors', 'mcp__a__b', '{"error":null,"rows":[]}', undefined],
  ['a success', 'Edit', '{"success":true}', undefined],
  ['a file that is marked as read', 'Read', '{"error":"Fehler"}', false],
])('why an old call has failed: %s', (_name, name, content, isError, reason) => {
  // `isError` has three cases: `false` ends the reading at once, even for content that looks like
  // an error, `true` makes any words a failure, and without the field the content has to show it.
  const result = {
    type: 'tool_result' as const,
    toolUseId: 'a',
    content,
    ...(isError !== undefined && { isError }),
  }
  // The call stands before its result, since names are collected on the way and a result finds the
  // tool's name by `toolUseId`.
  const [, found] = read([{ ...toolUse, name }, result]) as ToolResultBlock[]
  expect(found?.failure?.reason).toBe(reason)
  if (!reason) expect(found).toEqual(result)
})

test('what was done for a message in other words is known without the names of its calls', () => {
  // The old form has `hasDoneMore` and no `otherCalls`, hence the cast. A record that has
  // `otherCalls` is left alone.
  const leftBehind = { changedFiles: ['/a.txt'], hasDoneMore: true } as unknown as LeftBehind
  const [reminder] = read([{ type: 'reminder', text: '', leftBehind }]) ?? []
  // The list must have exactly one entry, but its wording is left open.
  expect(reminder).toMatchObject({
    leftBehind: { changedFiles: ['/a.txt'], otherCalls: [expect.any(String)] },
  })
})
