import { expect, test } from 'vitest'
import { callEndings, endingResult } from '../../../stores/chat/call-endings.ts'
import { type ToolCallView, viewToolCall, withFailure } from './call-view.ts'

const call = (name: string, output: string, status: ToolCallView['status'] = 'completed'): ToolCallView => ({
  name,
  input: {},
  output,
  status,
})

test.each([
  ['an error that the tool answered', call('Read', '{"error":"ENOENT"}'), 'ENOENT'],
  ['"success" in the path of an error', call('Write', '{"error":"EACCES: /success"}'), 'EACCES: /success'],
  ['a refusal', call('Edit', '{"success":false}'), '{"success":false}'],
  ['a refused call', call('Bash', 'Permission denied by user', 'error'), 'Permission denied by user'],
  [
    'a call refused in this run',
    { ...call('Bash', 'Permission denied by user', 'error'), error: 'User denied permission' },
    'User denied permission',
  ],
  ['an older result', call('Edit', 'old_string not found'), 'old_string not found'],
  ['a success', call('Edit', '{"success":true}'), undefined],
  ['a result without errors', call('mcp__a__b', '{"error":null,"rows":[]}'), undefined],
  ['a file that holds such a text', call('Read', 'x {"error":"y"}'), undefined],
  ['a command that has done its work', call('Bash', '{"exitCode":0,"stdout":""}'), undefined],
])('%s', (_name, view, error) => {
  expect(withFailure(view)).toMatchObject(
    error === undefined ? view : { status: 'error', error, output: undefined },
  )
})

test('a command that has failed keeps its output, which tells why', () => {
  const failed = call('Bash', '{"exitCode":2,"stdout":"No such file"}')
  expect(withFailure(failed)).toEqual({ ...failed, status: 'error' })
  const server = call('Bash', '{"processId":"proc-1","stdout":"up","note":"It goes on"}', 'error')
  expect(withFailure(server)).toEqual(server)
})

test('a call that was stopped shows as such, with what it had printed', () => {
  const block = { id: 'a', name: 'Bash', input: { command: 'rm -v *' } }
  const view = viewToolCall(block, undefined, endingResult('a', 'stopped', 'removed one\n'))
  const shown = { status: 'error', error: callEndings.stopped, output: 'removed one\n' }
  expect(withFailure(view)).toMatchObject(shown)
})
