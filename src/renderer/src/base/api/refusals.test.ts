/** What services refuse, in their own words and languages: the next request leaves out just that, and so do later ones. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  type ModelPage,
  modelSays,
  openModelPage,
  type Question,
  userSays,
} from '#tests/support/model-page.ts'
import type { ContentBlock } from './messages.ts'
import type { ProviderConfig, ToolDefinition } from './provider.ts'

let page: ModelPage
beforeAll(async () => {
  page = await openModelPage()
})
afterAll(() => page.close())

/** The fields of a request that these services look at. */
interface Body {
  stream_options?: object
  thinking?: object
  temperature?: number
  reasoning_effort?: string
  reasoning?: { summary?: string }
  tools: object[]
  messages: {
    reasoning_content?: string
    reasoning_details?: object[]
    tool_calls?: { extra_content?: object }[]
  }[]
}

interface Case {
  type: ProviderConfig['type']
  question: Question
  /** The words of the refusal, with its status where that is not 400. */
  refuse(body: Body): string | [number, string] | false | undefined
  /** What the second request still has of the fields in question. */
  sent: object
  leftOut?: { what: 'pictures' | 'thinking' | 'tools'; names?: string[] }
}

const tool = (name: string): ToolDefinition => ({
  name,
  description: name,
  inputSchema: { type: 'object', properties: {} },
})
const data = 'iVBORw0KGgo='
const picture: ContentBlock = { type: 'image', source: { type: 'base64', mediaType: 'image/png', data } }
const thought: ContentBlock = { type: 'thinking', thinking: 'Hm' }
const withCall = [
  userSays('Look'),
  modelSays([thought, { type: 'tool_use', id: 'c1', name: 'Read', input: {} }]),
  userSays([{ type: 'tool_result', toolUseId: 'c1', content: 'done' }]),
]
const thinking = { type: 'enabled', budget_tokens: 10_000 }
const thinkingOn = (bodyParams: object, more: object = {}) => ({
  config: { thinkingEnabled: true, thinkingConfig: { bodyParams: { ...bodyParams }, ...more } },
})

const CASES: Record<string, Case> = {
  'a field that the service does not know': {
    type: 'openai-chat',
    question: {},
    refuse: ({ stream_options }) =>
      stream_options && [
        422,
        '{"object":"error","message":{"detail":[{"type":"extra_forbidden","loc":["body","stream_options","include_usage"],"msg":"Extra inputs are not permitted","input":true}]}}',
      ],
    sent: { stream: true },
  },
  'a way of thinking that the model does not know, and its thoughts stay': {
    type: 'anthropic',
    question: { ...thinkingOn({ thinking }), messages: withCall },
    refuse: (body) =>
      body.thinking &&
      '"thinking.type.enabled" is not supported for this model. Use "thinking.type.adaptive" and "output_config.effort" to control thinking behavior.',
    sent: {
      messages: expect.arrayContaining([
        { role: 'assistant', content: [expect.objectContaining({ thinking: 'Hm' }), expect.anything()] },
      ]),
    },
    leftOut: { what: 'thinking' },
  },
  'a temperature that belongs to thinking': {
    type: 'anthropic',
    question: thinkingOn({ thinking: { type: 'adaptive' } }, { forceTemperature: 1 }),
    refuse: ({ temperature }) => temperature !== undefined && '`temperature` is deprecated for this model.',
    sent: { thinking: { type: 'adaptive' } },
  },
  'an effort by another spelling': {
    type: 'openai-chat',
    question: thinkingOn({ reasoning_effort: 'high' }),
    refuse: ({ reasoning_effort }) =>
      reasoning_effort !== undefined &&
      '{"code":"Client specified an invalid argument","error":"Model grok-4 does not support parameter reasoningEffort."}',
    sent: { stream: true },
    leftOut: { what: 'thinking' },
  },
  'summaries of thoughts, without which it still thinks': {
    type: 'openai-responses',
    question: thinkingOn({ reasoning: { effort: 'high' } }),
    refuse: ({ reasoning }) =>
      reasoning?.summary &&
      "Your organization must be verified to generate reasoning summaries. Unsupported parameter: 'reasoning.summary'",
    sent: { reasoning: { effort: 'high' } },
  },
  'a value that the model does not take': {
    type: 'openai-chat',
    question: { config: { temperature: 0 } },
    refuse: ({ temperature }) =>
      temperature === 0 && '{"error":{"code":"1214","message":"temperature 参数非法，取值范围为 (0,1)"}}',
    sent: { stream_options: { include_usage: true } },
  },
  'what the application adds by itself': {
    type: 'openai-responses',
    question: {},
    refuse: (body) => 'store' in body && '不支持的参数 store',
    sent: { include: [expect.anything()] },
  },
  'all that the application adds by itself, where nothing is named': {
    type: 'openai-responses',
    question: { config: { temperature: 0.5 } },
    refuse: (body) => ('store' in body || 'include' in body) && 'Bad Request',
    sent: { temperature: 0.5 },
  },
  'a tool for the form of its input, by its name': {
    type: 'openai-chat',
    question: { tools: [tool('Read'), tool('mcp__a__x')] },
    refuse: ({ tools }) =>
      tools.length > 1 &&
      "Invalid schema for function 'mcp__a__x': In context=('properties', 'ids'), array schema missing items.",
    sent: { tools: [expect.objectContaining({ function: expect.objectContaining({ name: 'Read' }) })] },
    leftOut: { what: 'tools', names: ['mcp__a__x'] },
  },
  'a tool by its place': {
    type: 'anthropic',
    question: { tools: [tool('Read'), tool('mcp__a__x')] },
    refuse: ({ tools }) =>
      tools.length > 1 &&
      "tools.1.custom.input_schema.properties: Property keys should match pattern '^[a-zA-Z0-9_.-]{1,64}$'",
    sent: { tools: [expect.objectContaining({ name: 'Read' })] },
    leftOut: { what: 'tools', names: ['mcp__a__x'] },
  },
  'a call without the signature that only its own model could give': {
    type: 'openai-chat',
    question: { messages: withCall },
    refuse: ({ messages }) =>
      !messages[1]?.tool_calls?.[0]?.extra_content &&
      '[{"error":{"code":400,"message":"Function call is missing a thought_signature in functionCall parts. This is required for tools to work correctly. Additional data, function call `default_api:Read`, position 2.","status":"INVALID_ARGUMENT"}}]',
    sent: { messages: expect.arrayContaining([expect.objectContaining({ reasoning_content: 'Hm' })]) },
  },
  'the same behind a service with a field of its own for it': {
    type: 'openai-chat',
    question: { messages: withCall },
    refuse: ({ messages }) =>
      !messages[1]?.reasoning_details &&
      '{"error":{"message":"Provider returned error","metadata":{"raw":"Gemini models require OpenRouter reasoning details to be preserved in each request. Upstream error: Function call is missing a thought_signature in functionCall parts."}}}',
    sent: { messages: expect.arrayContaining([expect.objectContaining({ role: 'tool' })]) },
  },
  'a field of its messages': {
    type: 'openai-chat',
    question: { messages: withCall },
    refuse: ({ messages }) =>
      messages[1]?.reasoning_content &&
      "'messages.1' : for 'role:assistant' the following must be satisfied[('messages.1' : property 'reasoning_content' is unsupported)]",
    sent: {
      messages: expect.arrayContaining([{ role: 'assistant', content: null, tool_calls: expect.anything() }]),
    },
  },
  'turns that do not alternate, though the server takes that for a failure of its own': {
    type: 'openai-chat',
    question: { messages: [userSays('One'), userSays('Two')] },
    refuse: ({ messages }) =>
      messages.length > 1 && [
        500,
        'Conversation roles must alternate user/assistant/user/assistant/... at row 1, column 410',
      ],
    sent: { messages: [{ role: 'user', content: 'One\n\nTwo' }] },
  },
  'instructions of their own, which the first message holds then': {
    type: 'openai-chat',
    question: { config: { systemPrompt: 'You are kind' }, messages: [userSays('One')] },
    refuse: ({ messages }) => messages.length > 1 && [500, 'System role not supported'],
    sent: { messages: [{ role: 'user', content: 'You are kind\n\nOne' }] },
  },
  'the same in the words of another service': {
    type: 'openai-chat',
    question: { config: { systemPrompt: 'You are kind' }, messages: [userSays('One')] },
    refuse: ({ messages }) =>
      messages.length > 1 && 'Developer instruction is not enabled for models/gemma-3-27b-it',
    sent: { messages: [{ role: 'user', content: 'You are kind\n\nOne' }] },
  },
  'a picture, though the server takes that for a failure of its own': {
    type: 'openai-chat',
    question: { messages: [userSays([picture])] },
    refuse: (body) =>
      JSON.stringify(body).includes(data) && [
        500,
        'image input is not supported - hint: if this is unexpected, you may need to provide the mmproj',
      ],
    sent: {
      messages: [
        { role: 'user', content: [{ type: 'text', text: expect.stringContaining('Image left out') }] },
      ],
    },
    leftOut: { what: 'pictures' },
  },
}

test.each(Object.entries(CASES))('%s', async (name, { type, question, refuse, sent, leftOut }) => {
  page.model.setScript(({ body }) => {
    const refusal = refuse(body as Body)
    if (!refusal) return [{ text: 'Yes' }]
    const [status, message] = typeof refusal === 'string' ? [400, refusal] : refusal
    return [{ status, body: message.startsWith('{') ? message : { error: { message } } }]
  })
  const before = page.model.requests.length
  const events = await page.ask(type, { ...question, config: { model: name, ...question.config } })
  expect(events).toContainEqual({ type: 'text_delta', text: 'Yes' })
  expect(events.filter((event) => event.type === 'left_out')).toEqual(
    leftOut ? [{ type: 'left_out', ...leftOut }] : [],
  )
  expect(page.model.requests.at(-1)?.body).toMatchObject(sent)
  // What was refused is remembered for the model, so the next request is accepted at once.
  if (leftOut?.what !== 'pictures')
    await page.ask(type, { ...question, config: { model: name, ...question.config } })
  expect(page.model.requests.length - before).toBe(leftOut?.what === 'pictures' ? 2 : 3)
})

test.each([
  [400, 'messages: Too many images and documents: 5 + 0 > 4', 4, 2],
  [400, 'At most 1 image(s) may be provided in one prompt.', 1, 1],
  [413, '<html>Request Entity Too Large</html>', 3, 2],
])('of too many pictures the latest stay: %i %s', async (status, message, most, kept) => {
  const data = (index: number) => `iVBORw0KGgo${index}`
  const pictures = [0, 1, 2, 3, 4].map(
    (index): ContentBlock => ({
      type: 'image',
      source: { type: 'base64', mediaType: 'image/png', data: data(index) },
    }),
  )
  page.model.setScript(({ body }) =>
    JSON.stringify(body).split('"image_url":').length - 1 > most
      ? [{ status, body: { error: { message } } }]
      : [{ text: 'Yes' }],
  )
  const events = await page.ask('openai-chat', { messages: [userSays(pictures)], config: { model: message } })
  expect(events).not.toContainEqual(expect.objectContaining({ type: 'left_out' }))
  const body = JSON.stringify(page.model.requests.at(-1)?.body)
  expect([0, 1, 2, 3, 4].filter((index) => body.includes(data(index)))).toEqual([3, 4].slice(-kept))
})

test.each([
  '<400> InternalError.Algo.InvalidParameter: Unexpected item type in content.',
  'messages.content.type 参数非法，取值范围 ["text"]',
])('a text model that names no picture answers without it: %s', async (message) => {
  page.model.setScript(({ body }) =>
    JSON.stringify(body).includes(data) ? [{ status: 400, body: { error: { message } } }] : [{ text: 'Yes' }],
  )
  const events = await page.ask('openai-chat', {
    messages: [userSays([picture])],
    config: { model: message },
  })
  expect(events).toContainEqual({ type: 'left_out', what: 'pictures' })
  expect(events).toContainEqual({ type: 'text_delta', text: 'Yes' })
})

test('what was left out in vain comes with the next question again', async () => {
  const message = 'The prompt is invalid: include fewer parts, and call `Read` less often.'
  const question = { tools: [tool('Read')], ...thinkingOn({}) }
  const config = { ...question.config, model: 'mentioned', temperature: 0.5 }
  page.model.setScript([{ status: 400, body: { error: { type: 'invalid_request_error', message } } }])
  await expect(page.ask('openai-responses', { ...question, config })).rejects.toThrow(message)
  page.model.setScript([{ text: 'Yes' }])
  await page.ask('openai-responses', { ...question, config })
  expect(page.model.requests.at(-1)?.body).toMatchObject({
    tools: [{ name: 'Read' }],
    include: [expect.anything()],
    store: false,
  })
})

test('the page of a proxy names nothing that is left out', async () => {
  const body = '<html><body role="main">400 Bad Request. Get our app in the store</body></html>'
  page.model.setScript([[{ status: 400, body }], [{ text: 'Yes' }]])
  const config = { model: 'behind a proxy' }
  await expect(page.ask('openai-responses', { config })).rejects.toThrow('Bad Request')
  await page.ask('openai-responses', { config })
  expect(page.model.requests.at(-1)?.body).toMatchObject({ store: false })
})

test.each([{ refused: ['xhigh'] }, { refused: ['summary', 'xhigh'] }])(
  'an effort that the model does not know is left out until its user chooses another: $refused',
  async ({ refused }) => {
    const levels = { reasoningEffortLevels: ['low', 'high', 'xhigh'] }
    page.model.setScript(({ body }) => {
      const reasoning = JSON.stringify(Object(body).reasoning ?? {})
      const named = refused.find((word) => reasoning.includes(word))
      const message = `Unsupported parameter: 'reasoning.${named}'`
      return [named ? { status: 400, body: { error: { message } } } : { text: 'Yes' }]
    })
    for (const [reasoningEffort, sent] of [['xhigh'], ['low', 'low']]) {
      const { config } = thinkingOn({}, levels)
      await page.ask('openai-responses', {
        config: { ...config, model: `efforts ${refused}`, reasoningEffort },
      })
      expect(Object(page.model.requests.at(-1)?.body).reasoning?.effort).toBe(sent)
    }
  },
)

test('what stays in the request though it is refused is answered with the refusal', async () => {
  const message = 'max_tokens: 64000 > 32000, which is the maximum allowed number of output tokens'
  page.model.setScript([{ status: 400, body: { error: { message } } }])
  // `max_tokens` is one of the fields that the user has given the model.
  const { config } = thinkingOn({ max_tokens: 64_000 })
  await expect(page.ask('anthropic', { config: { ...config, model: 'limited' } })).rejects.toThrow(message)
})

test('a turn that cannot go on with its thoughts goes on without them in all of its rounds', async () => {
  const question = userSays('Look')
  const round = (id: string) => [
    modelSays([{ type: 'tool_use', id, name: 'Read', input: {} }]),
    userSays([{ type: 'tool_result', toolUseId: id, content: 'done' }]),
  ]
  const message =
    'messages.1.content.0.type: Expected `thinking` or `redacted_thinking`, but found `tool_use`'
  page.model.setScript(({ body }) =>
    'thinking' in Object(body) ? [{ status: 400, body: { error: { message } } }] : [{ text: 'Yes' }],
  )
  const before = page.model.requests.length
  const config = { ...thinkingOn({ thinking }).config, model: 'taken over' }
  const events = await page.ask('anthropic', { messages: [question, ...round('a')], config })
  expect(events).not.toContainEqual(expect.objectContaining({ type: 'left_out' }))
  await page.ask('anthropic', { messages: [question, ...round('a'), ...round('b')], config })
  expect(page.model.requests.length - before).toBe(3)
})

test('tools beyond the number that a service takes are left out, the last ones first', async () => {
  const tools = Array.from({ length: 131 }, (_, index) => tool(`tool-${index}`))
  page.model.setScript([{ text: 'Yes' }])
  // The scripted server itself takes no more than the strictest service.
  const events = await page.ask('openai-chat', { tools, config: { model: 'tooled' } })
  const names = ['tool-128', 'tool-129', 'tool-130']
  expect(events).toContainEqual({ type: 'left_out', what: 'tools', names })
  expect(events).toContainEqual({ type: 'text_delta', text: 'Yes' })
})

test('a conversation that is too long is no reason to shorten the answers of the others', async () => {
  const message =
    "This model's maximum context length is 131072 tokens. However, you requested 139264 tokens (131072 in the messages, 8192 in the completion). Please reduce the length of the messages or completion."
  const config = { model: 'full', maxTokens: 8192 }
  page.model.setScript([{ status: 400, body: { error: { message } } }])
  await expect(page.ask('openai-chat', { config })).rejects.toThrow('maximum context length')
  page.model.setScript([{ text: 'Yes' }])
  await page.ask('openai-chat', { config })
  expect(page.model.requests.at(-1)?.body).toMatchObject({ max_tokens: 8192 })
})

test('what came with a call goes back to the model that made it, and to no other', async () => {
  const attached = { call: { extra_content: { google: { thought_signature: 's' } } } }
  const seal = { encryptedContent: 'sealed', encryptedContentProvider: 'openai-responses' } as const
  const answer = modelSays([
    { ...thought, ...seal } as ContentBlock,
    { type: 'tool_use', id: 'c1', name: 'Read', input: {}, attached },
  ])
  const messages = [
    userSays('Look'),
    { ...answer, providerId: 'mine', modelId: 'one' },
    userSays([{ type: 'tool_result', toolUseId: 'c1', content: 'done' }]),
  ]
  page.model.setScript([{ text: 'Yes' }])
  const send = async (type: ProviderConfig['type'], providerId: string, model: string) => {
    await page.ask(type, { messages, config: { providerId, model } })
    return JSON.stringify(page.model.requests.at(-1)?.body)
  }
  expect(await send('openai-chat', 'mine', 'one')).toContain('thought_signature')
  expect(await send('openai-chat', 'mine', 'two')).not.toContain('thought_signature')
  expect(await send('openai-chat', 'other', 'one')).not.toContain('thought_signature')
  expect(await send('openai-responses', 'mine', 'two')).toContain('sealed')
  expect(await send('openai-responses', 'other', 'one')).not.toContain('sealed')
})
