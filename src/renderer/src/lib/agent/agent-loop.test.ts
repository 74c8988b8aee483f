/*
 * Drives the agent loop against a scripted model server and checks its events, the requests that
 * reached the server and what the tools did. `run` sets the script, uses up the loop and returns
 * its events, which `tell` shortens to words that can be compared. The page, the tool registry and
 * `written` are shared by the tests, so a test that checks `written` empties it first, and one
 * that looks at requests takes the last ones or counts from where it began.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Script, Step } from '#tests/peers/model-server/script.ts'
import { type ModelPage, openModelPage, userSays } from '#tests/support/model-page.ts'
import type { ProviderType } from '../../base/api/provider.ts'
import type { RequestError } from '../../base/api/request-error.ts'
import type { ToolContext, ToolHandler } from '../tools/tool-types.ts'
import type { AgentEvent, AgentLoopConfig, ApproveToolCall } from './types.ts'

let page: ModelPage
beforeAll(async () => {
  page = await openModelPage()
  const { toolRegistry } = await import('./tool-registry.ts')
  // Registered once for all tests. Nothing here takes a tool out again, so one that a test adds
  // later needs a name of its own.
  for (const tool of TOOLS) toolRegistry.register(tool)
})
afterAll(() => page.close())

/**
 * The inputs that the shared `Write` was really run with. `push` returns the new length, so the
 * first write after emptying answers `written 1`.
 */
const written: unknown[] = []
const tool = (name: string, execute: ToolHandler['execute'], asks = false): ToolHandler => ({
  definition: { name, description: name, inputSchema: { type: 'object', properties: {} } },
  execute,
  requiresApproval: () => asks,
})
/**
 * `Write` alone asks for approval. `Deaf` never settles and ignores the signal, so a run can only
 * leave it behind. No tool is called `Nothing`: a test calls that name to get the answer for an
 * unknown tool.
 */
const TOOLS = [
  tool('Look', async ({ at }) => `seen ${at}`),
  tool('Write', async (input) => `written ${written.push(input)}`, true),
  tool('Throws', () => Promise.reject(new Error('No such file'))),
  tool('Deaf', () => new Promise(() => undefined)),
]

/**
 * Whatever is not taken out by name in `run` goes into the loop's config and replaces the defaults
 * there, such as `tools`.
 */
interface Options extends Partial<AgentLoopConfig> {
  approve?: ApproveToolCall
  type?: ProviderType
  onEvent?(event: AgentEvent): void
}

const allow = async () => true

async function run(
  script: Script,
  { approve = allow, type = 'openai-chat', onEvent, ...config }: Options = {},
) {
  page.model.setScript(script)
  const { runAgentLoop } = await import('./agent-loop.ts')
  const baseUrl = type === 'anthropic' ? page.model.address : `${page.model.address}/v1`
  // The loop and the tools' context get the same signal, so one abort reaches both. Without one
  // from the test, it never aborts.
  const signal = config.signal ?? new AbortController().signal
  const events: AgentEvent[] = []
  const loop = runAgentLoop(
    [userSays('Go')],
    {
      provider: { type, apiKey: 'key', model: 'scripted', baseUrl },
      tools: TOOLS.map(({ definition }) => definition),
      signal,
      ...config,
    },
    { signal } as ToolContext,
    approve,
  )
  // The loop goes on only when its next event is asked for, so `onEvent` has returned before the
  // run takes its next step.
  for await (const event of loop) {
    events.push(event)
    onEvent?.(event)
  }
  return events
}

/** The events of a run as short words. */
function tell(events: AgentEvent[]): string[] {
  // An empty array drops an event from the list. So `attempt_failed` leaves no word, and another
  // attempt shows only in the answer that follows.
  return events.flatMap((event) => {
    if (event.type === 'text_delta') return event.text
    if (event.type === 'tool_use_generated') return JSON.stringify(event.toolUseBlock.input)
    if (event.type === 'tool_call_result')
      return `${event.toolCall.name}: ${event.toolCall.output ?? event.toolCall.failure?.error}`
    // The status goes before the message: a refused key reads `failed: 401`, while an error
    // without a status is told by its text.
    if (event.type === 'error')
      return `failed: ${(event.error as RequestError).status ?? event.error.message}`
    return event.type === 'loop_end' ? event.reason : []
  })
}

test.each<ProviderType>(['anthropic', 'openai-chat', 'openai-responses'])(
  '%s: tools run in order, and whatever goes wrong in one the model is told',
  async (type) => {
    // Emptied in place, because `Write` holds on to this very array.
    written.length = 0
    const asked: string[] = []
    const events = await run(
      [
        [
          { text: 'Well.' },
          { tool: 'Look', id: '0', input: { at: 1 } },
          { tool: 'Throws' },
          { tool: 'Nothing' },
        ],
        [
          { tool: 'Write', id: '0', input: { file_path: '/a' } },
          { tool: 'Write', input: { file_path: '/b' } },
        ],
        [{ tool: 'Write', input: '{"file_path":"/c","content":"hal' }],
        [{ text: 'Done.' }],
      ],
      {
        type,
        // The first call is refused and the second allowed, which shows that a refusal does not
        // keep the calls after it from running.
        approve: async ({ input }) => {
          asked.push(String(input.file_path))
          return input.file_path === '/b'
        },
      },
    )
    // All calls of an answer are announced before the first of them has a result. The input that
    // breaks off at `hal` is announced in a closed form, yet its call gets a failure as its
    // result.
    expect(tell(events)).toEqual([
      'Well.',
      '{"at":1}',
      '{}',
      '{}',
      'Look: seen 1',
      'Throws: {"error":"No such file"}',
      'Nothing: {"error":"Unknown tool: Nothing. Your tools are Look, Write, Throws, Deaf."}',
      '{"file_path":"/a"}',
      '{"file_path":"/b"}',
      expect.stringContaining('Write: Permission denied by user'),
      'Write: written 1',
      '{"file_path":"/c","content":"hal"}',
      expect.stringContaining('before its input was complete'),
      'Done.',
      'completed',
    ])
    // The user was asked neither about the half-written file nor about the tool that is not there.
    expect({ asked, written }).toEqual({ asked: ['/a', '/b'], written: [{ file_path: '/b' }] })
    // The script gives the id `0` to a call in the first answer and to another in the second. The
    // ids in the events must differ all the same, or a result could be matched to the wrong call.
    const ids = events.flatMap((event) => (event.type === 'tool_use_generated' ? event.toolUseBlock.id : []))
    expect(new Set(ids).size).toBe(ids.length)
  },
)

test.each<[string, Step[][], string[]]>([
  ['a refused key ends the run at once', [[{ status: 401 }]], ['failed: 401', 'error']],
  [
    'a server that is out of order is asked again',
    [[{ status: 503 }], [{ text: 'Here' }]],
    ['Here', 'completed'],
  ],
  [
    'an answer that breaks off in a call is asked for again, and the half call never runs',
    [
      [{ text: 'So' }, { tool: 'Write', input: { file_path: '/a' } }, { cutAt: 900, how: 'end' }],
      [{ text: 'Now' }],
    ],
    ['So', '{}', 'Now', 'completed'],
  ],
  [
    'a call whose input the limit left no room for is not run with none',
    [[{ tool: 'Write', input: '' }, { stop: 'length' }], [{ text: 'Now' }]],
    ['{}', expect.stringContaining('before its input was complete'), 'Now', 'completed'],
  ],
])('%s', async (_name, script, course) => {
  written.length = 0
  expect(tell(await run(script))).toEqual(course)
  // `run` allows every call by default, so it is the loop, not a refusal by the user, that keeps
  // `Write` from running in these cases.
  expect(written).toEqual([])
})

test('another attempt comes after a pause that fits the failure', async () => {
  const { getRetryDelay } = await import('./agent-request.ts')
  const { RequestError } = await import('../../base/api/request-error.ts')
  const { ProviderRequestError } = await import('../../base/api/provider-request-error.ts')
  // The delays after the first, second and third failed attempt. A string makes an error without a
  // status, a number one with that status.
  const delays = (failure: string | number, hasStreamed = false, retryAfterMs?: number) =>
    [0, 1, 2].map((attempt) => {
      const error =
        typeof failure === 'string' ? new RequestError(failure) : new RequestError('', failure, retryAfterMs)
      return getRetryDelay(error, attempt, hasStreamed)
    })
  // A rate limit starts one doubling later than other failures: 1500 × 2, then 1500 × 4. The third
  // attempt is the last, hence undefined.
  expect(delays(429, true)).toEqual([3000, 6000, undefined])
  expect(delays(502, true)).toEqual([1500, 3000, undefined])
  expect(delays('socket hang up')).toEqual([1500, 3000, undefined])
  // Without a status, the pause stays at 1500 once an answer has begun, instead of doubling.
  expect(delays('socket hang up', true)).toEqual([1500, 1500, undefined])
  expect(delays(404)).toEqual([undefined, undefined, undefined])
  // Unlike 404, a 408 does not count as a refusal, though it is below 500 too.
  expect(delays(408)).toEqual([1500, 3000, undefined])
  // Nobody would begin a job again, so it waits for the network, unless its answer had begun.
  const patient = (hasStreamed: boolean) =>
    Array.from({ length: 11 }, (_, attempt) =>
      getRetryDelay(new RequestError('socket hang up'), attempt, hasStreamed, true),
    )
  // The last five of eleven attempts: 1500 × 2⁶ is 96,000, the next doubling would be 192,000 and
  // is cut to 120,000, and the eleventh failure ends it.
  expect(patient(false).slice(-5)).toEqual([96_000, 120_000, 120_000, 120_000, undefined])
  expect(patient(true).slice(0, 3)).toEqual([1500, 1500, undefined])
  // The same delays hold for failures within an answer, where a service names the failure or its status.
  const within = (failure: object) =>
    getRetryDelay(new ProviderRequestError({ type: 'api_error', message: '', ...failure }), 0, true)
  expect(within({ type: 'overloaded_error' })).toBe(1500)
  // The wait is read from the message, and 11,200 wins over the 3000 that a first rate limit would
  // get.
  expect(within({ type: 'rate_limit_exceeded', message: 'Please try again in 11.2s.' })).toBe(11_200)
  expect(within({ status: 401 })).toBe(undefined)
  // The wait is as long as a busy service asks for, unless that is too long for anybody.
  expect(delays(429, false, 4000)).toEqual([4000, 6000, undefined])
  // The longer of the two waits counts: 60,000 is above both 1500 and 3000, whereas the 4000
  // before gives way to 6000 at the second attempt.
  expect(delays(529, false, 60_000)).toEqual([60_000, 60_000, undefined])
  // An hour is beyond the 300,000 that a run waits at most, so not even the first failure is
  // followed by another attempt.
  expect(delays(429, false, 3_600_000)).toEqual([undefined, undefined, undefined])
})

test.each<[string, Step[], AgentEvent['type']]>([
  [
    'while the model speaks',
    [{ text: 'So' }, { tool: 'Write', input: '{"fi' }, { wait: 'forever' }],
    'text_delta',
  ],
  ['while a tool runs that does not listen', [{ tool: 'Deaf' }], 'tool_call_start'],
  ['while the user is asked', [{ tool: 'Write' }], 'tool_call_approval_needed'],
  ['before another attempt', [{ status: 500 }], 'iteration_start'],
])('stopped %s, a run ends at once', async (_name, script, moment) => {
  const stop = new AbortController()
  let stoppedAt = 0
  const events = await run(script, {
    signal: stop.signal,
    // Never answers, so the run can only get past the question through the signal.
    approve: () => new Promise(() => undefined),
    onEvent({ type }) {
      if (type !== moment) return
      // The delay lets the run settle into what it is to be stopped in. In the last case the 500
      // has to arrive first, so that the stop falls into the pause of 1500 before the next
      // attempt.
      setTimeout(() => {
        stoppedAt = performance.now()
        stop.abort()
      }, 100)
    },
  })
  // The run ends before the next attempt would begin, also on a busy machine.
  expect(performance.now() - stoppedAt).toBeLessThan(1000)
  expect(tell(events).at(-1)).toBe('aborted')
  // A call that was cut off gets no result, and being stopped is not reported as an error.
  expect(events.some(({ type }) => type === 'tool_call_result' || type === 'error')).toBe(false)
})

test('an answer without end is hung up and not asked for again; what came of it is kept', async () => {
  const { LONGEST_ANSWER } = await import('../../base/api/answer-limit.ts')
  // The server's list also holds the requests of earlier tests, so only those from here on are
  // looked at.
  const before = page.model.requests.length
  // Twelve pieces of 250,000 characters make 3,000,000, more than an answer may have. The server
  // then waits forever, so the run cannot end by the answer being complete.
  const piece = { text: 'again'.repeat(50_000) }
  const events = await run([...Array<Step>(12).fill(piece), { wait: 'forever' }])
  const [request, ...others] = page.model.requests.slice(before)
  // Settles only when the connection is closed; if the loop left it open, the test would time out.
  await request?.hungUp
  expect(others).toEqual([])
  const [failure, reason] = tell(events).slice(-2)
  expect([failure, reason]).toEqual(['failed: The answer grew without end and was stopped', 'error'])
  expect(tell(events).slice(0, -2).join('')).toHaveLength(LONGEST_ANSWER)
})

test('where a link leads a call elsewhere, the user decides whether that place is read', async () => {
  const follow = tool('Follow', async (_input, { askAboutPlace }) =>
    String(await askAboutPlace?.('/other/key')),
  )
  const { toolRegistry } = await import('./tool-registry.ts')
  toolRegistry.register(follow)
  const asked: unknown[] = []
  const approve: ApproveToolCall = async ({ id: _id, name, input, requiresApproval, status }) => {
    asked.push({ name, input, requiresApproval, status })
    // Refuses the first question and allows the second, which gives `Follow: false` and then
    // `Follow: true`.
    return asked.length > 1
  }
  const calls = [{ file_path: 'README.md', limit: 2 }, { path: 'docs' }]
  const script = [calls.map((input): Step => ({ tool: 'Follow', input })), [{ text: 'Done' }]]
  expect(tell(await run(script, { approve, tools: [follow.definition] }))).toEqual([
    ...calls.map((input) => JSON.stringify(input)),
    'Follow: false',
    'Follow: true',
    'Done',
    'completed',
  ])
  const input = { file_path: '/other/key' }
  // The user is asked about a `Read` of the place itself, not about `Follow`. Nothing of the
  // call's own input, such as `limit`, gets into the question, so both are alike.
  const question = { name: 'Read', requiresApproval: true, status: 'pending_approval', input }
  expect(asked).toEqual([question, question])
})

test('an answer with more calls than a server takes back does not end the run', async () => {
  const calls = Array.from({ length: 300 }, (_, at): Step => ({ tool: 'Look', input: { at } }))
  // The calls count from 0, so `seen 299` is the last of 300. `Done` after it shows that the
  // request with all the results was accepted.
  expect(tell(await run([calls, [{ text: 'Done' }]])).slice(-3)).toEqual([
    'Look: seen 299',
    'Done',
    'completed',
  ])
})

test('a run ends at its limit, and takes in what was added meanwhile', async () => {
  // `pop` takes from the end: the first iteration finds nothing, the second finds `Faster`, which
  // therefore stands after the tool's result in the second request.
  const added = [[userSays('Faster')], []]
  const events = await run([{ tool: 'Look' }], {
    maxIterations: 2,
    messageQueue: { drain: () => added.pop() ?? [] },
  })
  expect(events.at(-1)).toEqual({ type: 'loop_end', reason: 'max_iterations' })
  expect(page.model.requests.at(-1)?.body).toMatchObject({
    messages: [{ content: 'Go' }, {}, { role: 'tool' }, { content: 'Faster' }],
  })
})

test('a long run sums itself up and still knows what the user wants', async () => {
  // Five answers report 10 tokens of input, the sixth 81 of the 100 that fit. Only then does the
  // loop ask for a summary, which the seventh answer of the script provides.
  const call = (input: number): Step[] => [{ tool: 'Look' }, { usage: { input, output: 1 } }]
  await run(
    [
      ...Array.from({ length: 5 }, () => call(10)),
      call(81),
      [{ text: '<think>So</think> All seen. ' }],
      [{ text: 'Done' }],
    ],
    { contextCompression: { contextLength: 100 } },
  )
  const [summary, next] = page.model.requests.slice(-2)
  expect(JSON.stringify(summary?.body)).toContain('Look')
  // The user's first message stays, and the summary follows as the second part of the next one,
  // without its thinking and outer spaces. The four empty objects stand for later messages that
  // are kept as they are.
  expect(next?.body).toMatchObject({
    messages: [{ content: 'Go' }, { content: [{}, { text: 'All seen.' }] }, {}, {}, {}, {}],
  })
})

test('a run with tools of its own calls these, where others have the same name', async () => {
  const { createToolRegistry } = await import('./tool-registry.ts')
  const buffer: unknown[] = []
  const registry = createToolRegistry()
  // Registered without asking for approval and under the name of a shared tool. `kept 1` and an
  // empty `written` show which of the two ran.
  registry.register(tool('Write', async ({ text }) => `kept ${buffer.push(text)}`))
  written.length = 0
  const events = await run([[{ tool: 'Write', input: { text: 'a' } }], [{ text: 'Done.' }]], { registry })
  expect(tell(events)).toEqual(['{"text":"a"}', 'Write: kept 1', 'Done.', 'completed'])
  expect([buffer, written]).toEqual([['a'], []])
})
