/*
 * Checks that the readers of three answer formats cope with a stream that breaks off at an
 * arbitrary byte. One local model server, shared by the cases, gives a prepared answer with a
 * thought, a text and a tool call. Each case fetches it once, then replays ever longer beginnings
 * of its bytes through the event reader and the format's own reader. What comes out is joined by
 * kind and compared with the result of the uncut answer.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '#tests/peers/model-server/model-server.ts'
import { readAnswer as readAnthropic } from './anthropic-answer.ts'
import { readAnswer as readOpenAIChat } from './openai-chat-answer.ts'
import { readAnswer as readOpenAIResponses } from './openai-responses-answer.ts'
import type { StreamEvent } from './provider.ts'
import { createEventReader, type ServerSentEvent } from './server-sent-events.ts'
import { type RequestClock, startClock } from './timing.ts'

let model: ModelServer
beforeAll(async () => {
  // Characters of several bytes are here on purpose: "é" takes two in UTF-8 and "文" three, so some
  // cuts fall inside a character.
  const input = { file_path: '/tmp/文件.md', content: 'é' }
  model = await startModelServer([
    { thinking: '想一想', signature: 'sealed' },
    { text: 'Sí, 你好' },
    { tool: 'Write', id: 'call-1', input },
  ])
})
afterAll(() => model.close())

type Read = (events: AsyncIterable<ServerSentEvent>, clock: RequestClock) => AsyncIterable<StreamEvent>

test.each<[string, Read]>([
  ['messages', readAnthropic],
  ['chat/completions', readOpenAIChat],
  ['responses', readOpenAIResponses],
])('an answer in the format of /%s may end at any byte', async (path, read) => {
  const conversation = [{ role: 'user', content: 'Hello' }]
  const field = path === 'responses' ? 'input' : 'messages'
  const body = JSON.stringify({ model: 'test', stream: true, [field]: conversation })
  const answer = await fetch(`${model.address}/v1/${path}`, { method: 'POST', body })
  const bytes = new Uint8Array(await answer.arrayBuffer())

  // The whole answer is pinned first, since the loop measures each part against it.
  const whole = summarize(await readBytes(bytes, read))
  expect(whole).toEqual({
    thinking: '想一想',
    text: 'Sí, 你好',
    args: '{"file_path":"/tmp/文件.md","content":"é"}',
  })

  // Collects the failing lengths instead of stopping at the first, so a failure shows where the
  // cuts go wrong. Length 0 is an empty answer; the full length was checked above.
  const wrongAt: number[] = []
  for (let end = 0; end < bytes.length; end++) {
    const events = await readBytes(bytes.subarray(0, end), read)
    const part = summarize(events)
    const input = events.find((event) => event.type === 'tool_call_end')?.toolCallInput
    const isBeginning = (['thinking', 'text', 'args'] as const).every((key) =>
      whole[key].startsWith(part[key]),
    )
    // A call that was cut off may end without input. If it reports one, it must match the pieces
    // passed on so far, character for character.
    const isSound = input === undefined || input === part.args
    if (!isBeginning || !isSound) wrongAt.push(end)
  }
  expect(wrongAt).toEqual([])
})

async function readBytes(bytes: Uint8Array, read: Read): Promise<StreamEvent[]> {
  async function* cut() {
    const reader = createEventReader()
    // A character cut in half decodes to a replacement character at the end. Passed on in a delta,
    // it would fail the `startsWith` check.
    yield* reader.read(new TextDecoder().decode(bytes))
    yield* reader.end()
  }
  const events: StreamEvent[] = []
  for await (const event of read(cut(), startClock())) events.push(event)
  return events
}

/**
 * Joins the deltas of each kind in order of arrival; other events add nothing.
 */
function summarize(events: StreamEvent[]) {
  const join = (read: (event: StreamEvent) => string | undefined) =>
    events.map((event) => read(event) ?? '').join('')
  return {
    thinking: join((event) => (event.type === 'thinking_delta' ? event.thinking : '')),
    text: join((event) => (event.type === 'text_delta' ? event.text : '')),
    args: join((event) => (event.type === 'tool_call_delta' ? event.argumentsDelta : '')),
  }
}
