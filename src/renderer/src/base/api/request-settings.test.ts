/** How a provider's settings show in the request that its server receives. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelPage, modelSays, openModelPage, userSays } from '#tests/support/model-page.ts'
import type { UnifiedMessage } from './messages.ts'
import type { ProviderConfig, ToolDefinition } from './provider.ts'

let page: ModelPage
beforeAll(async () => {
  page = await openModelPage({ files: { 'prompts/brief.md': 'Answer briefly.' } })
  page.model.setScript([{ text: 'Yes' }])
})
afterAll(() => page.close())

async function receive(
  type: ProviderConfig['type'],
  config: Partial<ProviderConfig>,
  question: { tools?: ToolDefinition[]; messages?: UnifiedMessage[] } = {},
) {
  await page.ask(type, { config, ...question })
  const { path, headers, body } = page.model.requests.at(-1) ?? { body: {} }
  return { path, headers, body: body as Record<string, unknown> }
}

const thinkingConfig = {
  bodyParams: { thinking: { type: 'enabled' } },
  disabledBodyParams: { thinking: { type: 'disabled' } },
  forceTemperature: 1,
}
const budgeted = { bodyParams: { thinking: { type: 'enabled', budget_tokens: 10_000 } } }

test.each<[string, ProviderConfig['type'], Partial<ProviderConfig>, object]>([
  ['no settings', 'anthropic', { temperature: 0.5 }, { max_tokens: 32_000, stream: true }],
  ['a limit of 0', 'anthropic', { maxTokens: 0 }, { max_tokens: 32000, stream: true }],
  [
    'thinking on',
    'anthropic',
    { thinkingEnabled: true, thinkingConfig },
    { max_tokens: 32_000, stream: true, thinking: { type: 'enabled' }, temperature: 1 },
  ],
  [
    'thinking off',
    'anthropic',
    { thinkingConfig },
    { max_tokens: 32_000, stream: true, thinking: { type: 'disabled' } },
  ],
  [
    'a limit below the budget for thinking',
    'anthropic',
    { maxTokens: 8192, thinkingEnabled: true, thinkingConfig: budgeted },
    { max_tokens: 8192, stream: true, thinking: { type: 'enabled', budget_tokens: 4096 } },
  ],
  [
    'a limit too low for any thinking',
    'anthropic',
    { maxTokens: 1500, thinkingEnabled: true, thinkingConfig: budgeted },
    { max_tokens: 1500, stream: true },
  ],
  ['a limit', 'openai-chat', { maxTokens: 5 }, { max_tokens: 5 }],
  ['a limit of 0', 'openai-chat', { maxTokens: 0, sessionId: 's' }, {}],
  [
    'a limit for a reasoning model',
    'openai-chat',
    { model: 'o3-mini', maxTokens: 5 },
    { model: 'o3-mini', max_completion_tokens: 5 },
  ],
  [
    'thinking off',
    'openai-chat',
    { temperature: 0, thinkingConfig },
    { temperature: 0, thinking: { type: 'disabled' } },
  ],
  [
    'thinking on',
    'openai-responses',
    {
      thinkingEnabled: true,
      responseSummary: 'detailed',
      thinkingConfig: {
        bodyParams: { reasoning: { effort: 'low' }, include: ['reasoning.encrypted_content', 1] },
      },
    },
    { reasoning: { effort: 'low', summary: 'detailed' } },
  ],
  [
    'an effort as Chat Completions has it',
    'openai-responses',
    { thinkingEnabled: true, thinkingConfig: { bodyParams: { reasoning_effort: 'high' } } },
    { reasoning: { effort: 'high', summary: 'auto' } },
  ],
  [
    'the same with thinking off',
    'openai-responses',
    { thinkingConfig: { bodyParams: {}, disabledBodyParams: { reasoning_effort: 'none' } } },
    { reasoning: { effort: 'none' } },
  ],
  [
    'neither a summary of the thoughts nor a cache',
    'openai-responses',
    {
      sessionId: 's',
      enablePromptCache: false,
      thinkingEnabled: true,
      responseSummary: 'none',
      thinkingConfig: { bodyParams: { reasoning: { effort: 'low' } } },
    },
    { reasoning: { effort: 'low' } },
  ],
  [
    'overrides, which come last',
    'openai-responses',
    {
      temperature: 0.5,
      maxTokens: 5,
      instructionsPrompt: 'missing',
      requestOverrides: {
        body: { store: true, instructions: 'Own' },
        omitBodyKeys: ['temperature', 'max_output_tokens'],
      },
    },
    { store: true, instructions: 'Own' },
  ],
  [
    'named instructions',
    'openai-responses',
    { instructionsPrompt: 'brief' },
    { instructions: 'Answer briefly.' },
  ],
])('%s (%s)', async (_name, type, config, expected) => {
  const { messages, input, stream_options, ...body } = (await receive(type, config)).body
  const include = ['reasoning.encrypted_content']
  const always = type === 'openai-responses' ? { stream: true, store: false, include } : { stream: true }
  expect(body).toEqual({ model: 'test-model', ...always, ...expected })
})

test("OpenAI's own servers get their models' requests as they want them", async () => {
  const picture = {
    type: 'image' as const,
    source: { type: 'base64' as const, mediaType: 'image/png', data: 'iVBORw0KGgo=' },
  }
  const id = `call_${'1'.repeat(60)}`
  const messages = [
    userSays('Look'),
    modelSays([
      { type: 'thinking', thinking: 'from another model' },
      { type: 'tool_use', id, name: 'Read', input: {} },
    ]),
    userSays([{ type: 'tool_result', toolUseId: id, content: [picture] }]),
  ]
  // `api.openai.com` is only the user name in this address: it begins like OpenAI's, yet leads to the scripted server.
  const baseUrl = `${page.model.address.replace('//', '//api.openai.com@')}/v1`
  const config = { baseUrl, model: 'gpt-5-mini', temperature: 0.5, maxTokens: 9 }
  const { messages: sent, ...body } = (await receive('openai-chat', config, { messages })).body
  expect(body).toEqual({
    model: 'gpt-5-mini',
    stream: true,
    stream_options: { include_usage: true },
    max_completion_tokens: 9,
  })
  const call = { id: id.slice(0, 40), type: 'function', function: { name: 'Read', arguments: '{}' } }
  expect((sent as object[]).slice(1)).toEqual([
    { role: 'assistant', content: null, tool_calls: [call] },
    {
      role: 'tool',
      tool_call_id: id.slice(0, 40),
      content: [{ type: 'text', text: '[Image in the next message]' }],
    },
    {
      role: 'user',
      content: [{ type: 'image_url', image_url: { url: 'data:image/png;base64,iVBORw0KGgo=' } }],
    },
  ])
})

test.each([
  ['/', 'openai-chat', '/openai/v1/chat/completions'],
  ['/', 'openai-responses', '/openai/v1/responses'],
  ['/openai/v1/', 'openai-responses', '/openai/v1/responses'],
  [
    '/openai/deployments/mine/chat/completions?api-version=2025-01-01-preview',
    'openai-chat',
    '/openai/deployments/mine/chat/completions?api-version=2025-01-01-preview',
  ],
  [
    '/openai/deployments/mine',
    'openai-chat',
    '/openai/deployments/mine/chat/completions?api-version=2024-10-21',
  ],
  [
    '/openai/deployments/mine/chat/completions?api-version=2025-01-01-preview',
    'openai-responses',
    '/openai/v1/responses',
  ],
  ['/openai/responses?api-version=2025-04-01-preview', 'openai-responses', '/openai/v1/responses'],
] as const)("Azure's address %s works as its user copies it (%s)", async (address, type, path) => {
  const baseUrl = page.model.address.replace('//', '//mine.openai.azure.com@') + address
  // The scripted service refuses another path, and a key in the wrong header.
  expect((await receive(type, { baseUrl })).path).toBe(path)
})

test.each([
  ['openai-chat', '/v1/chat/completions?team=a'],
  ['openai-responses', '/v1/responses?team=a'],
  ['anthropic', '/v1/messages?team=a'],
] as const)('what an address asks for stands behind the path: %s', async (type, path) => {
  const base = type === 'anthropic' ? page.model.address : `${page.model.address}/v1`
  expect((await receive(type, { baseUrl: `${base}?team=a` })).path).toBe(path)
})

test("Google's own server gets a signature with every call of Gemini 3", async () => {
  const messages = [
    userSays('Look'),
    modelSays([{ type: 'tool_use', id: 'a', name: 'Read', input: {} }]),
    userSays([{ type: 'tool_result', toolUseId: 'a', content: 'done' }]),
  ]
  const baseUrl = page.model.address.replace('//', '//generativelanguage.googleapis.com@')
  const { body } = await receive('openai-chat', { baseUrl, model: 'gemini-3-pro-preview' }, { messages })
  const extra_content = { google: { thought_signature: 'skip_thought_signature_validator' } }
  expect(body.messages).toMatchObject([{}, { tool_calls: [{ id: 'a', extra_content }] }, {}])
})

test('instructions that cannot be found send nothing', async () => {
  const before = page.model.requests.length
  const events = await page.ask('openai-responses', { config: { instructionsPrompt: 'missing' } })
  const error = { type: 'config_error', message: 'Instructions prompt "missing" not found' }
  expect(events).toEqual([{ type: 'error', error }])
  expect(page.model.requests).toHaveLength(before)
})

test.each(['openai-chat', 'openai-responses', 'anthropic'] as const)(
  'a key for one company does not go to another for want of an address: %s',
  async (type) => {
    const asked = page.ask(type, { config: { baseUrl: '', providerBuiltinId: 'azure-openai' } })
    await expect(asked).rejects.toThrow('No address')
  },
)

test('a provider under a path of its own gets its key as a bearer', async () => {
  const baseUrl = ` ${page.model.address}/api/ `
  const { path, headers } = await receive('anthropic', {
    baseUrl,
    providerBuiltinId: 'bigmodel-coding',
    userAgent: 'App/1',
  })
  expect(path).toBe('/api/messages')
  expect(headers).toMatchObject({ authorization: 'Bearer test-key', 'user-agent': 'App/1' })
  expect(headers).not.toHaveProperty('anthropic-version')
})

test('header templates are filled in, and a header that stays empty is not sent', async () => {
  const requestOverrides = {
    headers: { session_id: '{{ sessionId }}', 'x-both': '{{sessionId}}-{{model}}', Authorization: 'Own' },
  }
  const { headers } = await receive('openai-responses', { requestOverrides })
  expect(headers).toMatchObject({ 'x-both': '-test-model', authorization: 'Own' })
  expect(headers).not.toHaveProperty('session_id')
  const named = await receive('openai-responses', { requestOverrides, sessionId: 's-1' })
  expect(named.headers).toMatchObject({ session_id: 's-1', 'x-both': 's-1-test-model' })
})

test.each(['anthropic', 'openai-chat', 'openai-responses'] as const)(
  '%s: a choice between schemas goes out as one object',
  async (type) => {
    const variant = (name: string) => ({
      properties: { task: { type: 'string' }, [name]: {} },
      required: ['task', name],
    })
    const inputSchema = { type: 'object', oneOf: [variant('agent'), variant('team')] }
    const { body } = await receive(type, {}, { tools: [{ name: 'Task', description: '', inputSchema }] })
    const [tool] = body.tools as Record<string, Record<string, unknown>>[]
    expect(tool?.input_schema ?? tool?.parameters ?? tool?.function?.parameters).toEqual({
      type: 'object',
      properties: { task: { type: 'string' }, agent: {}, team: {} },
      additionalProperties: false,
      required: ['task'],
    })
  },
)

test.each(['anthropic', 'openai-chat', 'openai-responses'] as const)(
  '%s: the server takes whatever stopped and failed turns have left',
  async (type) => {
    const calls = Array.from({ length: 130 }, (_, index) => `call-${index}`)
    const messages = [
      userSays('Read all'),
      modelSays([
        ...calls.map((id) => ({ type: 'tool_use' as const, id, name: 'Read', input: {} })),
        { type: 'text', text: 'Read.' },
      ]),
      ...calls.map((id) => userSays([{ type: 'tool_result', toolUseId: id, content: 'done' }])),
      userSays([{ type: 'image', source: { type: 'base64', mediaType: 'image/bmp', data: 'Qk0=' } }]),
      modelSays(''),
      userSays('Again'),
      modelSays([
        { type: 'text', text: '' },
        { type: 'thinking', thinking: 'from another model' },
        { type: 'tool_use', id: 'functions.Read:0', name: 'functions.Read', input: {} },
        { type: 'tool_use', id: 'cut-off', name: 'Read', input: {} },
        { type: 'thinking', thinking: 'cut off', encryptedContent: 'sealed' },
      ]),
      userSays([{ type: 'tool_result', toolUseId: 'functions.Read:0', content: [] }]),
      userSays([]),
      modelSays([{ type: 'thinking', thinking: 'cut off' }]),
      userSays('Go on'),
    ]
    // If the server refused the request, `ask` would fail with "HTTP 400" and the reason.
    const events = await page.ask(type, { messages, config: { model: 'claude-test', thinkingEnabled: true } })
    expect(events).toContainEqual({ type: 'text_delta', text: 'Yes' })
  },
)

test.each([
  ['anthropic', 'messages.1.content.0: Invalid `signature` in `thinking` block'],
  [
    'anthropic',
    'messages.1.content.0: `thinking` or `redacted_thinking` blocks in the latest assistant message cannot be modified.',
  ],
  ['anthropic', "'loc': ('body', 'messages', 1, 'content', 0, 'type'), 'input': 'thinking'"],
  ['openai-chat', "property 'reasoning_content' is unsupported"],
  ['openai-responses', 'The encrypted content gAAA could not be verified.'],
  ['openai-responses', "Item 'rs_1' of type 'reasoning' was provided without its required following item."],
] as const)('%s: reasoning of another server is left out once it was refused', async (type, message) => {
  const thinking = { type: 'thinking', thinking: 'Hm', encryptedContent: 'foreign' } as const
  const messages = [userSays('One'), modelSays([thinking, { type: 'text', text: '1' }]), userSays('Two')]
  const before = page.model.requests.length
  page.model.setScript(({ body }) =>
    /foreign|reasoning_content/.test(JSON.stringify(body))
      ? [{ status: 400, body: { error: { message } } }]
      : [{ text: 'Yes' }],
  )
  for (const count of [2, 3]) {
    const events = await page.ask(type, { messages, config: { thinkingEnabled: true } })
    expect(events).toContainEqual({ type: 'text_delta', text: 'Yes' })
    expect(page.model.requests.length - before).toBe(count)
  }
})

test.each([
  [
    'anthropic',
    'thinking is enabled but reasoning_content is missing in assistant tool call message at index 1',
  ],
  ['openai-chat', 'Missing `reasoning_content` field in the assistant message at message index 1.'],
] as const)('%s: a model that wants a thought before each answer gets one', async (type, message) => {
  const call = { type: 'tool_use', id: 'a', name: 'Read', input: {} } as const
  const messages = [
    userSays('Look'),
    modelSays([call]),
    userSays([{ type: 'tool_result', toolUseId: 'a', content: 'done' }]),
    modelSays('Looked.'),
    userSays('Again'),
  ]
  const before = page.model.requests.length
  page.model.setScript(({ body }) => {
    const sent = (body as { messages: { role: string }[] }).messages
    const answers = sent.filter(({ role }) => role === 'assistant').map((answer) => JSON.stringify(answer))
    return answers.every((answer) => /"(thinking|reasoning_content)":" "/.test(answer))
      ? [{ text: 'Yes' }]
      : [{ status: 400, body: { error: { message } } }]
  })
  for (const count of [2, 3]) {
    const events = await page.ask(type, { messages, config: { model: `${type}-thinker` } })
    expect(events).toContainEqual({ type: 'text_delta', text: 'Yes' })
    expect(page.model.requests.length - before).toBe(count)
  }
})

test.each<[ProviderConfig['type'], string, string, number | undefined]>([
  [
    'anthropic',
    'small',
    'max_tokens: 32000 > 8192, which is the maximum allowed number of output tokens',
    8192,
  ],
  ['anthropic', 'range', 'The range of `max_tokens` is [1,8192]', 8192],
  ['anthropic', 'silent', 'Error code: 400 - max_tokens is too large', 4096],
  ['openai-chat', 'gpt', 'max_tokens is too large: 32000. This model supports at most 16384', undefined],
  [
    'openai-chat',
    'local',
    "This model's maximum context length is 8192 tokens. However, you requested 32050 tokens (50 in the messages, 32000 in the completion).",
    undefined,
  ],
  ['openai-responses', 'gpt', "Invalid 'max_output_tokens': Expected a value <= 16384", undefined],
])('%s, %s: a limit that was refused is not asked for again', async (type, name, message, limit) => {
  const limitOf = (body: unknown) => {
    const { max_tokens, max_output_tokens = max_tokens } = body as Record<string, number>
    return max_output_tokens
  }
  const before = page.model.requests.length
  page.model.setScript(({ body }) =>
    limitOf(body) === 32_000 ? [{ status: 400, body: { error: { message } } }] : [{ text: 'Yes' }],
  )
  for (const count of [2, 3]) {
    const events = await page.ask(type, { config: { model: `${type}-${name}`, maxTokens: 32_000 } })
    expect(events).toContainEqual({ type: 'text_delta', text: 'Yes' })
    expect(page.model.requests.length - before).toBe(count)
    expect(limitOf(page.model.requests.at(-1)?.body)).toBe(limit)
  }
})

test.each([
  'input length and `max_tokens` exceed context limit: 190000 + 32000 > 200000',
  "This model's maximum context length is 32768 tokens. However, you requested 54768 tokens (22768 in the messages, 32000 in the completion).",
])('a conversation that leaves less room gets what is left, the next one all of it: %s', async (message) => {
  const config = { model: 'roomy', maxTokens: 32_000 }
  page.model.setScript([
    [{ status: 400, body: { error: { message } } }],
    [{ text: 'Yes' }],
    [{ text: 'Yes' }],
  ])
  await page.ask('anthropic', { config })
  expect(page.model.requests.at(-1)?.body).toHaveProperty('max_tokens', 10_000)
  await page.ask('anthropic', { config })
  expect(page.model.requests.at(-1)?.body).toHaveProperty('max_tokens', 32_000)
})

test('a turn whose thoughts were refused goes on without thinking', async () => {
  const thinking = { type: 'thinking', thinking: 'Hm', encryptedContent: 'foreign' } as const
  const messages = [
    userSays('Look'),
    modelSays([thinking, { type: 'tool_use', id: 'a', name: 'Read', input: {} }]),
    userSays([{ type: 'tool_result', toolUseId: 'a', content: 'done' }]),
  ]
  const refuse = (message: string) => [{ status: 400, body: { error: { message } } }]
  page.model.setScript(({ body }) => {
    if (JSON.stringify(body).includes('foreign')) return refuse('Invalid `signature` in `thinking` block')
    return JSON.stringify(body).includes('enabled')
      ? refuse('messages.1.content.0.type: Expected `thinking` or `redacted_thinking`, but found `tool_use`')
      : [{ text: 'Yes' }]
  })
  const config = { thinkingEnabled: true, thinkingConfig }
  expect(await page.ask('anthropic', { messages, config })).toContainEqual({
    type: 'text_delta',
    text: 'Yes',
  })
})

test.each([
  ['openai-chat', "Unsupported value: 'temperature' does not support 0.5 with this model."],
  ['openai-chat', '1 validation error\ntemperature\n  Input should be less than or equal to 0.4'],
  ['openai-responses', "Unsupported parameter: 'temperature' is not supported with this model."],
] as const)('%s: a model that has refused a temperature gets none', async (type, message) => {
  const before = page.model.requests.length
  page.model.setScript(({ body }) =>
    'temperature' in Object(body) ? [{ status: 400, body: { error: { message } } }] : [{ text: 'Yes' }],
  )
  for (const count of [2, 3]) {
    const events = await page.ask(type, { config: { model: message, temperature: 0.5 } })
    expect(events).toContainEqual({ type: 'text_delta', text: 'Yes' })
    expect(page.model.requests.length - before).toBe(count)
  }
})

test('requests that meet the same refusal at the same time all go on', async () => {
  const refuse = (message: string) => [{ status: 400, body: { error: { message } } }]
  page.model.setScript(({ body }) => {
    const { temperature, max_tokens = 0 } = body as Record<string, number>
    if (temperature !== undefined) return refuse('This model does not support a temperature')
    return max_tokens > 8192 ? refuse('max_tokens must be at most 8192') : [{ text: 'Yes' }]
  })
  const config = { model: 'asked by three', temperature: 0.5, maxTokens: 32_000 }
  const answers = await Promise.all([1, 2, 3].map(() => page.ask('openai-chat', { config })))
  for (const events of answers) expect(events).toContainEqual({ type: 'text_delta', text: 'Yes' })
})

test.each([
  ['anthropic', 'This model does not support image input'],
  ['openai-chat', 'unknown variant `image_url`, expected `text`'],
  ['openai-chat', '该模型不支持图片输入'],
  ['openai-responses', 'The model has no vision.'],
] as const)('%s: pictures are named in a text once they were refused', async (type, message) => {
  const data = 'iVBORw0KGgo='
  const picture = { type: 'image', source: { type: 'base64', mediaType: 'image/png', data } } as const
  const messages = [userSays([picture, { type: 'text', text: 'What is this?' }])]
  const before = page.model.requests.length
  page.model.setScript(({ body }) =>
    JSON.stringify(body).includes(data) ? [{ status: 400, body: { error: { message } } }] : [{ text: 'Yes' }],
  )
  for (const count of [2, 3]) {
    const events = await page.ask(type, { messages })
    expect(events).toContainEqual({ type: 'text_delta', text: 'Yes' })
    expect(page.model.requests.length - before).toBe(count)
  }
  expect(JSON.stringify(page.model.requests.at(-1)?.body)).toContain('Image left out')
})

test('a server that wants turns to alternate gets a conversation that was summed up', async () => {
  const rolesOf = (body: unknown) =>
    (body as { messages: { role: string }[] }).messages.map(({ role }) => role)
  const error = { message: 'Conversation roles must alternate user/assistant/user/assistant/...' }
  page.model.setScript(({ body }) =>
    rolesOf(body).some((role, index, roles) => role === roles[index + 1])
      ? [{ status: 400, body: { error } }]
      : [{ text: 'Yes' }],
  )
  const messages = [userSays('The task'), userSays('A summary'), modelSays('Done'), userSays('Thanks')]
  expect(await page.ask('openai-chat', { messages })).toContainEqual({ type: 'text_delta', text: 'Yes' })
  expect(page.model.requests.at(-1)?.body).toMatchObject({
    messages: [{ content: 'The task\n\nA summary' }, { content: 'Done' }, { content: 'Thanks' }],
  })
})

test('a server with rules of its own for calls and what follows them gets a conversation from elsewhere', async () => {
  const findFault = (sent: { role: string; tool_call_id?: string }[]) => {
    const id = sent.map(({ tool_call_id }) => tool_call_id).find((id) => id && !/^[a-z\d]{9}$/i.test(id))
    if (id) return `Tool call id was ${id} but must be a-z, A-Z, 0-9, with a length of 9.`
    const isBehind = sent.some(({ role }, index) => role === 'user' && sent[index - 1]?.role === 'tool')
    return isBehind && "Unexpected role 'user' after role 'tool'"
  }
  page.model.setScript(({ body }) => {
    const message = findFault((body as { messages: [] }).messages)
    return message ? [{ status: 400, body: { error: { message } } }] : [{ text: 'Yes' }]
  })
  const messages = [
    userSays('Look'),
    modelSays([{ type: 'tool_use', id: 'call_from_elsewhere', name: 'Read', input: {} }]),
    userSays([{ type: 'tool_result', toolUseId: 'call_from_elsewhere', content: 'done' }]),
    userSays('No, do something else'),
  ]
  expect(await page.ask('openai-chat', { messages })).toContainEqual({ type: 'text_delta', text: 'Yes' })
})
