import { expect, test } from 'vitest'
import type { APIProvider, ProviderConfig, StreamEvent } from './provider.ts'
import { separateThoughts } from './separate-thoughts.ts'

/** What arrives of an answer: thoughts in parentheses, and only what was not taken back. */
async function read(pieces: (string | StreamEvent)[], model = `model ${count++}`) {
  const events = pieces.map((piece) =>
    typeof piece === 'string' ? { type: 'text_delta' as const, text: piece } : piece,
  )
  const provider = {
    async *sendMessage() {
      yield* events
      yield { type: 'message_end', timing: { totalMs: 1 } }
    },
  } as unknown as APIProvider
  let shown = ''
  for await (const event of separateThoughts(provider).sendMessage([], [], { model } as ProviderConfig)) {
    if (event.type === 'begun_anew') shown = ''
    else if (event.type === 'text_delta') shown += event.text
    else if (event.type === 'thinking_delta') shown += `(${event.thinking})`
    else if (event.type === 'tool_call_start') shown += '[call]'
  }
  return shown.replaceAll(')(', '')
}
let count = 0

const call: StreamEvent = { type: 'tool_call_start', toolCallId: 'a', toolName: 'Read' }
const thought: StreamEvent = { type: 'thinking_delta', thinking: 'Hm' }

test.each<[(string | StreamEvent)[], string]>([
  [['Hello'], 'Hello'],
  [['<think>They greet.</think>Hello'], '(They greet.)Hello'],
  [['<think>a</think>\n\n<think>b</think>\nc'], '(ab)c'],
  [['<think>still'], '(still)'],
  [['<think>Is `</think>` meant?</think>Yes'], '(Is `</think>` meant?)Yes'],
  // A closing tag alone: the server had opened the thought itself.
  [['They greet. I should be short.\n</think>\n\nHello'], '(They greet. I should be short.\n)Hello'],
  [['So\n</think>\n\n', call], '(So\n)[call]'],
  // An answer that is about the tags loses nothing.
  [['Put <think> before it,\n</think>\nbehind it.'], 'Put <think> before it,\n</think>\nbehind it.'],
  [['It ends with </think>.\nSo be it.'], 'It ends with </think>.\nSo be it.'],
  [['Write:\n```\na\n</think>\n```\n'], 'Write:\n```\na\n</think>\n```\n'],
  [['1 < 2', ' <', 'b>'], '1 < 2 <b>'],
  // A server that sends thoughts in a field of their own may leave the closing tag in the answer.
  [[thought, '\n</think>\nHello'], '(Hm)Hello'],
  [['I look.', call, '<think>'], 'I look.[call]<think>'],
])('%j is read as %s', async (pieces, shown) => {
  expect(await read(pieces)).toBe(shown)
  const letters = pieces.flatMap<string | StreamEvent>((piece) =>
    typeof piece === 'string' ? [...piece] : [piece],
  )
  expect(await read(letters)).toBe(shown)
})

test('once a model is known to begin within its thought, nothing of that is said even for a moment', async () => {
  await read(['So\n</think>\nHello'], 'local')
  expect(await read(['Well', '\n</think>\n', 'Good day'], 'local')).toBe('(Well\n)Good day')
  expect(await read(['Without a thought'], 'local')).toBe('Without a thought')
})
