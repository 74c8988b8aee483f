/*
 * Checks how `viewToolCall` joins a call with its live state or its stored result: which status
 * and failure come out, and when the output is kept. The tests share one block and pass
 * `undefined` for the source they leave out.
 */
import { expect, test } from 'vitest'
import { ending, endingResult } from '../../../stores/chat/call-endings.ts'
import { viewToolCall } from './call-view.ts'

const block = { id: 'a', name: 'Bash', input: { command: 'rm -v *' } }

test('a call that has failed shows why, and only what is an output of its own', () => {
  // The output merely wraps this error in JSON, so it is dropped whether the failure comes from
  // the store or from the live state.
  const failure = { reason: 'noTask', error: 'Task "9" not found' }
  const stored = { content: JSON.stringify({ error: failure.error }), isError: true, failure }
  const shown = { status: 'error', failure, output: undefined }
  expect(viewToolCall(block, undefined, stored)).toMatchObject(shown)
  const live = { ...block, status: 'error' as const, output: stored.content, failure }
  expect(viewToolCall(block, live, undefined)).toMatchObject(shown)

  // An `exitCode` failure keeps its output, since that holds what the command printed.
  const command = { content: '{"exitCode":2,"stdout":"No such file"}', isError: true }
  const failed = { ...command, failure: { reason: 'exitCode', error: 'exit 2' } }
  expect(viewToolCall(block, undefined, failed)).toMatchObject({ status: 'error', output: command.content })
})

test('a call that was stopped shows as such, with what it had printed', () => {
  const view = viewToolCall(block, undefined, endingResult('a', 'stopped', 'removed one\n'))
  expect(view).toMatchObject({ status: 'error', failure: ending('stopped'), output: 'removed one\n' })
})

test('a file that begins like a failure is a file', () => {
  // Only a `failure` beside the content marks a failed call; the text itself is not searched for
  // an `error` field.
  const content = '{"error":"Fehler","save":"Speichern"}'
  const view = viewToolCall(block, undefined, { content, isError: false })
  expect(view).toMatchObject({ status: 'completed', output: content })
})

test("a helper's call that an earlier version has kept still says why it has failed", () => {
  const kept = { ...block, status: 'error' as const, error: 'User denied permission' }
  expect(viewToolCall(block, kept, undefined)).toMatchObject({ failure: { reason: 'denied' } })
})
