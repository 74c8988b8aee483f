/** Answers of servers that depart from their format, sent just as those servers send them. */
import { createServer } from 'node:http'
import { gzipSync } from 'node:zlib'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { listen } from '#tests/support/listen.ts'
import { type ModelPage, openModelPage, withoutTimes } from '#tests/support/model-page.ts'
import type { ProviderConfig } from './provider.ts'

let page: ModelPage
beforeAll(async () => {
  page = await openModelPage()
})
afterAll(() => page.close())

const send = (...chunks: unknown[]) =>
  chunks.map((chunk) => `data: ${typeof chunk === 'string' ? chunk : JSON.stringify(chunk)}\n\n`).join('')
const named = (type: string, fields: object) =>
  `event: ${type}\ndata: ${JSON.stringify({ type, ...fields })}\n\n`

const delta = (fields: object, finish_reason: string | null = null, usage?: object) => ({
  choices: [{ index: 0, delta: fields, finish_reason }],
  ...(usage && { usage }),
})
const call = (fields: object) => delta({ tool_calls: [fields] })
const counted = { prompt_tokens: 9, completion_tokens: 4 }
const usage = { inputTokens: 9, outputTokens: 4, contextTokens: 9 }
const end = (fields: object) => ({ type: 'message_end', ...fields })
const reasoning = {
  type: 'reasoning',
  summary: [{ type: 'summary_text', text: 'Well' }],
  encrypted_content: 'sealed',
}
const said = (text: string) => ({ type: 'message', content: [{ type: 'output_text', text }] })

const CASES: [string, ProviderConfig['type'], string, object[]][] = [
  [
    'usage that comes with the end of a tool call is not lost',
    'openai-chat',
    send(
      call({ index: 0, id: 'a', function: { name: 'LS', arguments: '{}' } }),
      delta({}, 'tool_calls', counted),
    ),
    [
      { type: 'tool_call_start', toolCallId: 'a', toolName: 'LS' },
      { type: 'tool_call_delta', toolCallId: 'a', argumentsDelta: '{}' },
      { type: 'tool_call_end', toolCallId: 'a', toolName: 'LS', toolCallInput: '{}' },
      end({ usage }),
    ],
  ],
  [
    'a gateway that calls each piece the last is heard out',
    'openai-chat',
    send(
      delta({ reasoning_content: '17*23' }, 'stop', counted),
      delta({ content: '436' }, 'stop', counted),
      call({ index: 0, id: 'a', function: { name: 'LS', arguments: '{}' } }),
      delta({}, 'stop', counted),
    ),
    [
      { type: 'thinking_delta', thinking: '17*23' },
      { type: 'text_delta', text: '436' },
      { type: 'tool_call_start', toolCallId: 'a', toolName: 'LS' },
      { type: 'tool_call_delta', toolCallId: 'a', argumentsDelta: '{}' },
      { type: 'tool_call_end', toolCallId: 'a', toolName: 'LS', toolCallInput: '{}' },
      end({ usage }),
    ],
  ],
  [
    'a call without an id gets one, and [DONE] is the end',
    'openai-chat',
    send(
      call({ index: 0, function: { name: 'LS', arguments: '{"a"' } }),
      call({ index: 0, id: 'a', function: { arguments: ':1}' } }),
      '[DONE]',
      delta({ content: 'late' }),
    ),
    [
      { type: 'tool_call_start', toolCallId: 'call_1', toolName: 'LS' },
      { type: 'tool_call_delta', toolCallId: 'call_1', argumentsDelta: '{"a"' },
      { type: 'tool_call_delta', toolCallId: 'call_1', argumentsDelta: ':1}' },
      { type: 'tool_call_end', toolCallId: 'call_1', toolName: 'LS', toolCallInput: '{"a":1}' },
      end({}),
    ],
  ],
  [
    'two calls under one number stay two, and a new id for each piece makes no new call',
    'openai-chat',
    send(
      call({ id: 'a', function: { name: 'LS', arguments: '{"a":' } }),
      call({ id: 'x', function: { arguments: '1}' } }),
      call({ id: 'b', function: { name: 'Read', arguments: '{"b":2}' } }),
      delta({}, 'stop'),
    ),
    [
      { type: 'tool_call_start', toolCallId: 'a', toolName: 'LS' },
      { type: 'tool_call_delta', toolCallId: 'a', argumentsDelta: '{"a":' },
      { type: 'tool_call_delta', toolCallId: 'a', argumentsDelta: '1}' },
      { type: 'tool_call_end', toolCallId: 'a', toolName: 'LS', toolCallInput: '{"a":1}' },
      { type: 'tool_call_start', toolCallId: 'b', toolName: 'Read' },
      { type: 'tool_call_delta', toolCallId: 'b', argumentsDelta: '{"b":2}' },
      { type: 'tool_call_end', toolCallId: 'b', toolName: 'Read', toolCallInput: '{"b":2}' },
      end({}),
    ],
  ],
  [
    'usage that comes with every chunk counts once, with what the cache had as a part of it',
    'openai-chat',
    send(
      delta({ content: 'So' }, null, { prompt_tokens: 9, completion_tokens: 1 }),
      delta({}, 'stop', { ...counted, prompt_tokens_details: { cached_tokens: 7 } }),
      { choices: [], usage: counted },
    ),
    [{ type: 'text_delta', text: 'So' }, end({ usage: { ...usage, cacheReadTokens: 7 } })],
  ],
  [
    'the cache has other names elsewhere, and so have thoughts and refusals',
    'openai-chat',
    send(
      delta({ reasoning: 'Hm' }),
      delta({ reasoning_content: 'Hm', reasoning: 'Hm' }),
      delta({ content: null, refusal: 'I cannot' }),
      delta({}, 'stop', { ...counted, prompt_cache_hit_tokens: 8 }),
    ),
    [
      { type: 'thinking_delta', thinking: 'Hm' },
      { type: 'thinking_delta', thinking: 'Hm' },
      { type: 'text_delta', text: 'I cannot' },
      end({ usage: { ...usage, cacheReadTokens: 8 } }),
    ],
  ],
  [
    'raw thoughts and a refusal, cut off by a filter',
    'openai-responses',
    named('response.reasoning_text.delta', { delta: 'Hm' }) +
      named('response.refusal.delta', { delta: 'I cannot' }) +
      named('response.incomplete', {
        response: {
          incomplete_details: { reason: 'content_filter' },
          usage: { input_tokens: 9, output_tokens: 4 },
        },
      }),
    [
      { type: 'thinking_delta', thinking: 'Hm' },
      { type: 'text_delta', text: 'I cannot' },
      end({ cutOff: 'filter', usage }),
    ],
  ],
  [
    'a server that could not go on says so in the place of an end',
    'openai-chat',
    send(delta({ content: 'So' }), delta({}, 'insufficient_system_resource')),
    [
      { type: 'text_delta', text: 'So' },
      { type: 'error', error: { type: 'broken_off', message: 'The answer broke off' } },
    ],
  ],
  [
    'and so does one that was switched off meanwhile',
    'openai-chat',
    send(delta({ content: 'So' }), delta({}, 'abort'), '[DONE]'),
    [
      { type: 'text_delta', text: 'So' },
      { type: 'error', error: { type: 'broken_off', message: 'The answer broke off' } },
    ],
  ],
  [
    'an error in the midst of an answer is told',
    'openai-chat',
    send(delta({ content: 'So' }), { error: { code: 402, message: 'No credit left' } }),
    [
      { type: 'text_delta', text: 'So' },
      { type: 'error', error: { type: 'api_error', message: 'No credit left', status: 402 } },
    ],
  ],
  [
    'a failure that only its event names is no end of the answer',
    'openai-chat',
    `${send(delta({ content: 'So' }))}event: error\n${send({ message: 'Out of memory' }, '[DONE]')}`,
    [
      { type: 'text_delta', text: 'So' },
      { type: 'error', error: { type: 'api_error', message: 'Out of memory' } },
    ],
  ],
  [
    'what cannot be read is skipped',
    'openai-chat',
    send(
      '{"choices":',
      'null',
      '[1]',
      { choices: {} },
      { choices: [null] },
      delta({ tool_calls: 'x', content: 7 }),
      delta({ content: 'ok' }),
      '[DONE]',
    ),
    [{ type: 'text_delta', text: 'ok' }, end({})],
  ],
  [
    'a call whose block never ends is closed with the message, and a signature counts once',
    'anthropic',
    named('message_start', { message: { usage: { input_tokens: 9, cache_creation_input_tokens: 2 } } }) +
      named('content_block_start', { index: 0, content_block: { type: 'thinking', signature: 'sealed' } }) +
      named('content_block_delta', { index: 0, delta: { type: 'signature_delta', signature: 'sealed' } }) +
      named('content_block_start', { index: 1, content_block: { type: 'tool_use', id: 'a', name: 'LS' } }) +
      named('content_block_delta', {
        index: 1,
        delta: { type: 'input_json_delta', partial_json: '{"a":1}' },
      }) +
      named('message_delta', { delta: { stop_reason: 'tool_use' }, usage: { output_tokens: 4 } }),
    [
      {
        type: 'thinking_sealed',
        seal: { encryptedContent: 'sealed', encryptedContentProvider: 'anthropic' },
      },
      { type: 'tool_call_start', toolCallId: 'a', toolName: 'LS' },
      { type: 'tool_call_delta', toolCallId: 'a', argumentsDelta: '{"a":1}' },
      { type: 'tool_call_end', toolCallId: 'a', toolName: 'LS', toolCallInput: '{"a":1}' },
      end({ usage: { ...usage, cacheCreationTokens: 2, contextTokens: 11 } }),
    ],
  ],
  [
    'a text may begin with the start of its block',
    'anthropic',
    named('message_start', { message: {} }) +
      named('content_block_start', { index: 0, content_block: { type: 'text', text: 'All ' } }) +
      named('content_block_delta', { index: 0, delta: { type: 'text_delta', text: 'of it' } }) +
      named('message_delta', { delta: { stop_reason: 'end_turn' }, usage: { output_tokens: 4 } }),
    [
      { type: 'text_delta', text: 'All ' },
      { type: 'text_delta', text: 'of it' },
      end({ usage: { inputTokens: 0, outputTokens: 4, contextTokens: 0 } }),
    ],
  ],
  [
    'an overloaded server says so',
    'anthropic',
    named('error', { error: { type: 'overloaded_error', message: 'Overloaded' } }),
    [{ type: 'error', error: { type: 'overloaded_error', message: 'Overloaded' } }],
  ],
  [
    'what only the whole response holds is passed on, once',
    'openai-responses',
    named('response.done', {
      response: { status: 'completed', output: [reasoning, reasoning, said('First'), said('Second')] },
    }),
    [
      { type: 'thinking_delta', thinking: 'Well' },
      {
        type: 'thinking_sealed',
        seal: { encryptedContent: 'sealed', encryptedContentProvider: 'openai-responses' },
      },
      { type: 'text_delta', text: 'First' },
      { type: 'text_start' },
      { type: 'text_delta', text: 'Second' },
      end({}),
    ],
  ],
  [
    'the parts of a thought are paragraphs of their own',
    'openai-responses',
    [0, 1]
      .map(
        (summary_index) =>
          named('response.reasoning_summary_part.added', { summary_index }) +
          named('response.reasoning_summary_text.delta', { summary_index, delta: `**${summary_index}**` }),
      )
      .join('') + named('response.completed', { response: {} }),
    [
      { type: 'thinking_delta', thinking: '**0**' },
      { type: 'thinking_delta', thinking: '\n\n' },
      { type: 'thinking_delta', thinking: '**1**' },
      end({}),
    ],
  ],
  [
    'a failed response is an error with what the server says of it, without all that was asked',
    'openai-responses',
    named('response.failed', {
      response: {
        error: { code: 'server_error', message: 'No' },
        tools: [{ name: 'Bash', description: 'timeout' }],
      },
    }),
    [{ type: 'error', error: { type: 'server_error', message: 'No' } }],
  ],
  [
    'a failure on a line of its own, in no format',
    'openai-chat',
    `${send(delta({ content: 'So' }))}error: {"code":500,"message":"Try a larger context"}\n\n`,
    [
      { type: 'text_delta', text: 'So' },
      { type: 'error', error: { type: 'api_error', message: 'Try a larger context', status: 500 } },
    ],
  ],
  [
    'what the service behind a relay has said',
    'openai-chat',
    send({
      error: { code: 502, message: 'Provider returned error', metadata: { raw: 'upstream is at its limit' } },
    }),
    [{ type: 'error', error: { type: 'api_error', message: 'upstream is at its limit', status: 502 } }],
  ],
  [
    'a call that the model has spoilt is no matter of a filter, which would leave out the whole turn',
    'openai-chat',
    send(delta({ role: 'assistant' }, 'function_call_filter: MALFORMED_FUNCTION_CALL')),
    [{ type: 'error', error: { type: 'broken_off', message: 'The answer broke off' } }],
  ],
  [
    'an answer in parts, some of them thoughts',
    'openai-chat',
    send(
      delta({ content: [{ type: 'thinking', thinking: [{ type: 'text', text: '12 * 12' }] }] }),
      delta({ content: [{ type: 'text', text: '1' }] }),
      delta({ content: '44' }),
      delta({}, 'stop', counted),
    ),
    [
      { type: 'thinking_delta', thinking: '12 * 12' },
      { type: 'text_delta', text: '1' },
      { type: 'text_delta', text: '44' },
      end({ usage }),
    ],
  ],
  [
    'what comes with thoughts and calls is kept for their service',
    'openai-chat',
    send(
      delta({ reasoning_details: [{ type: 'reasoning.text', text: 'Well', index: 0 }] }),
      delta({ reasoning_details: [{ type: 'reasoning.text', text: ', yes', index: 0, signature: 's' }] }),
      call({ index: 0, id: 'a', function: { name: 'LS', arguments: '{}' }, extra_content: { google: 1 } }),
      delta({ reasoning_details: [{ type: 'reasoning.encrypted', data: 'sealed', id: 'a' }] }, 'tool_calls'),
    ),
    [
      { type: 'thinking_delta', thinking: 'Well' },
      { type: 'thinking_delta', thinking: ', yes' },
      { type: 'tool_call_start', toolCallId: 'a', toolName: 'LS' },
      { type: 'tool_call_delta', toolCallId: 'a', argumentsDelta: '{}' },
      {
        type: 'tool_call_end',
        toolCallId: 'a',
        toolName: 'LS',
        toolCallInput: '{}',
        attached: {
          call: { extra_content: { google: 1 } },
          answer: {
            reasoning_details: [
              { type: 'reasoning.text', text: 'Well, yes', index: 0, signature: 's' },
              { type: 'reasoning.encrypted', data: 'sealed', id: 'a' },
            ],
          },
        },
      },
      end({}),
    ],
  ],
  [
    'thoughts that are counted beside the answer were written, too',
    'openai-chat',
    send(
      delta({ content: 'So' }, 'stop', {
        ...counted,
        total_tokens: 113,
        completion_tokens_details: { reasoning_tokens: 100 },
      }),
    ),
    [
      { type: 'text_delta', text: 'So' },
      end({ usage: { ...usage, outputTokens: 104, reasoningTokens: 100 } }),
    ],
  ],
  [
    'a message for each thing that is said, and other ids with each event',
    'openai-responses',
    named('response.reasoning_summary_text.delta', { output_index: 0, item_id: '1', delta: 'Well' }) +
      named('response.output_item.done', { output_index: 0, item: { ...reasoning, id: '2' } }) +
      ['commentary', 'final_answer']
        .map(
          (phase, index) =>
            named('response.output_item.added', {
              output_index: index + 1,
              item: { type: 'message', id: '3', phase },
            }) + named('response.output_text.delta', { output_index: index + 1, item_id: '4', delta: phase }),
        )
        .join('') +
      named('response.completed', {
        response: { output: [{ ...reasoning, id: '5', encrypted_content: 'sealed anew' }] },
      }),
    [
      { type: 'thinking_delta', thinking: 'Well' },
      {
        type: 'thinking_sealed',
        seal: { encryptedContent: 'sealed', encryptedContentProvider: 'openai-responses' },
      },
      { type: 'text_start', phase: 'commentary' },
      { type: 'text_delta', text: 'commentary' },
      { type: 'text_start', phase: 'final_answer' },
      { type: 'text_delta', text: 'final_answer' },
      end({}),
    ],
  ],
  [
    'a gateway that begins anew, with a tool that the service has run itself',
    'anthropic',
    named('message_start', {}) +
      named('content_block_start', { index: 0, content_block: { type: 'tool_use', id: 'a', name: 'LS' } }) +
      named('content_block_delta', { index: 0, delta: { type: 'input_json_delta', partial_json: '{"pa' } }) +
      named('message_start', {}) +
      named('content_block_start', { index: 0, content_block: { type: 'server_tool_use', id: 's' } }) +
      named('content_block_delta', {
        index: 0,
        delta: { type: 'input_json_delta', partial_json: '{"q":1}' },
      }) +
      named('content_block_stop', { index: 0 }) +
      named('content_block_delta', { index: 1, delta: { type: 'text_delta', text: 'So' } }) +
      named('message_delta', {
        delta: { stop_reason: 'refusal', stop_details: { explanation: 'It is about X.' } },
      }),
    [
      { type: 'tool_call_start', toolCallId: 'a', toolName: 'LS' },
      { type: 'tool_call_delta', toolCallId: 'a', argumentsDelta: '{"pa' },
      { type: 'begun_anew' },
      { type: 'text_delta', text: 'So' },
      end({
        cutOff: 'filter',
        explanation: 'It is about X.',
        usage: { inputTokens: 0, outputTokens: 0, contextTokens: 0 },
      }),
    ],
  ],
]

test.each(CASES)('%s', async (_name, type, raw, expected) => {
  page.model.setScript([{ raw }])
  expect(withoutTimes(await page.ask(type, {}))).toEqual(expected)
})

const block = (type: string, index: number, fields: object) =>
  named(`content_block_${type}`, { index, ...fields })
const both = <Made>(make: (n: number) => Made) => [1, 2].map(make)
const item = (output_index: number, fields: object) => ({
  output_index,
  item: { type: 'function_call', id: `fc_${output_index}`, call_id: `call-${output_index}`, ...fields },
})
const started = (index: number, args?: string) =>
  named('response.output_item.added', item(index, { name: 'Read', arguments: args }))
const argument = (output_index: number, delta: string) =>
  named('response.function_call_arguments.delta', { output_index, item_id: `fc_${output_index}`, delta })
const ended = (index: number, args?: string) =>
  named('response.output_item.done', item(index, { name: 'Read', arguments: args }))

test.each<[string, ProviderConfig['type'], string]>([
  [
    'written at the same time',
    'openai-chat',
    send(
      call({ index: 0, id: 'a', function: { name: 'Read', arguments: '{"n"' } }),
      call({ index: 1, id: 'b', function: { name: 'Read', arguments: '{"n"' } }),
      call({ index: 0, function: { arguments: ':1}' } }),
      call({ index: 1, function: { arguments: ':2}' } }),
    ),
  ],
  [
    'without ids, under one number',
    'openai-chat',
    send(...both((n) => call({ index: 0, id: '', function: { name: 'Read', arguments: `{"n":${n}}` } }))),
  ],
  [
    'as objects',
    'openai-chat',
    send(...both((n) => call({ index: n, id: `${n}`, function: { name: 'Read', arguments: { n } } }))),
  ],
  [
    'written at the same time',
    'openai-responses',
    started(0) +
      started(1) +
      argument(0, '{"n"') +
      argument(1, '{"n"') +
      argument(0, ':1}') +
      argument(1, ':2}'),
  ],
  ['whole with the first event', 'openai-responses', started(0, '{"n":1}') + started(1, '{"n":2}')],
  [
    'whole with the last event',
    'openai-responses',
    started(0) + started(1) + ended(0, '{"n":1}') + ended(1, '{"n":2}'),
  ],
  [
    'in the whole response alone',
    'openai-responses',
    named('response.completed', {
      response: { output: both((n) => item(n, { name: 'Read', arguments: `{"n":${n}}` }).item) },
    }),
  ],
  [
    'behind an empty one',
    'openai-chat',
    send(
      ...both((n) => call({ index: n, id: `${n}`, function: { name: 'Read', arguments: '{}' } })),
      ...both((n) => call({ index: n, function: { arguments: `{"n":${n}}` } })),
    ),
  ],
  [
    'whole with the first event',
    'anthropic',
    both((n) =>
      block('start', n, { content_block: { type: 'tool_use', id: `${n}`, name: 'Read', input: { n } } }),
    ).join(''),
  ],
  [
    'written at the same time',
    'anthropic',
    [
      ...both((n) =>
        block('start', n, { content_block: { type: 'tool_use', id: `${n}`, name: 'Read', input: {} } }),
      ),
      ...both((n) => block('delta', n, { delta: { type: 'input_json_delta', partial_json: '{"n"' } })),
      ...both((n) => block('delta', n, { delta: { type: 'input_json_delta', partial_json: `:${n}}` } })),
    ].join(''),
  ],
])('two calls keep their own inputs: %s (%s)', async (_name, type, raw) => {
  page.model.setScript([{ raw }])
  const ends = (await page.ask(type, {})).filter((event) => event.type === 'tool_call_end')
  expect(ends.map(({ toolCallInput }) => toolCallInput)).toEqual(['{"n":1}', '{"n":2}'])
  expect(new Set(ends.map(({ toolCallId }) => toolCallId)).size).toBe(2)
})

test('a server that keeps its connection behind a whole answer holds nobody up', async () => {
  const raw = send(delta({ content: 'So' }), delta({}, 'stop', counted))
  page.model.setScript([{ raw }, { wait: 'forever' }])
  expect(withoutTimes(await page.ask('openai-chat', {}))).toEqual([
    { type: 'text_delta', text: 'So' },
    end({ usage }),
  ])
  await page.model.requests.at(-1)?.hungUp
})

const whole = {
  'openai-chat': send(delta({ content: 'So' }), delta({}, 'stop', counted)),
  anthropic:
    named('message_start', { message: { usage: { input_tokens: 9 } } }) +
    named('content_block_delta', { index: 0, delta: { type: 'text_delta', text: 'So' } }) +
    named('message_delta', { delta: { stop_reason: 'end_turn' }, usage: { output_tokens: 4 } }),
}

test.each(['openai-chat', 'anthropic'] as const)(
  'a whole answer counts, and is not paid again, when its connection breaks behind it: %s',
  async (type) => {
    const raw = whole[type]
    page.model.setScript([{ raw }, { cutAt: raw.length, how: 'break' }])
    expect(withoutTimes(await page.ask(type, {}))).toEqual([
      { type: 'text_delta', text: 'So' },
      end({ usage }),
    ])
    // The last piece of some gateways' answers only says that it is the last.
    const half = send(delta({ content: 'So' }, 'stop', counted))
    page.model.setScript([{ raw: half }, { cutAt: half.length, how: 'break' }])
    await expect(page.ask('openai-chat', {})).rejects.toThrow('broke off')
  },
)

test('an answer that a company proxy has compressed, and one whose events have no names of their own', async () => {
  const raw = gzipSync(whole['openai-chat'])
  const server = createServer((_request, response) => {
    response.writeHead(200, { 'Content-Encoding': 'gzip' }).end(raw)
  })
  const { address, close } = await listen(server)
  onTestFinished(close)
  const answer = [{ type: 'text_delta', text: 'So' }, end({ usage })]
  expect(withoutTimes(await page.ask('openai-chat', { config: { baseUrl: address } }))).toEqual(answer)

  const events = [
    { type: 'response.output_text.delta', delta: 'So' },
    { type: 'response.completed', response: { usage: { input_tokens: 9, output_tokens: 4 } } },
  ]
  page.model.setScript([{ raw: events.map((event) => `event: message\n${send(event)}`).join('') }])
  expect(withoutTimes(await page.ask('openai-responses', {}))).toEqual(answer)
})

test("OpenAI's own servers send the usage behind the end", async () => {
  page.model.setScript([{ text: 'Yes' }, { usage: { input: 9, output: 4 } }])
  // `api.openai.com` is only the user name in this address: it begins like OpenAI's, yet leads to the scripted server.
  const baseUrl = `${page.model.address.replace('//', '//api.openai.com@')}/v1`
  const events = await page.ask('openai-chat', { config: { baseUrl, sessionId: 's' } })
  expect(withoutTimes(events)).toEqual([{ type: 'text_delta', text: 'Yes' }, end({ usage })])
  expect(page.model.requests.at(-1)?.body).toMatchObject({ prompt_cache_key: 'Zenthari-s' })
})
