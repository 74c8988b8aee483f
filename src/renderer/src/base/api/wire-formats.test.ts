/** One conversation through the three formats, by way of the real host to a server that speaks them. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  type ModelPage,
  modelSays,
  openModelPage,
  userSays,
  withoutTimes,
} from '#tests/support/model-page.ts'
import type { ContentBlock } from './messages.ts'
import type { ProviderConfig, StreamEvent, ToolDefinition } from './provider.ts'

let page: ModelPage
beforeAll(async () => {
  page = await openModelPage()
})
afterAll(() => page.close())

const read: ToolDefinition = {
  name: 'Read',
  description: 'Read a file',
  inputSchema: { type: 'object', properties: { file_path: { type: 'string' } }, required: ['file_path'] },
}
const picture: ContentBlock = {
  type: 'image',
  source: { type: 'base64', mediaType: 'image/png', data: 'iVBORw0KGgo=' },
}
const use = (id: string, file_path: string): ContentBlock => ({
  type: 'tool_use',
  id,
  name: 'Read',
  input: { file_path },
})
const thought = (encryptedContentProvider: 'anthropic' | 'openai-responses'): ContentBlock => ({
  type: 'thinking',
  thinking: 'Two files.',
  encryptedContent: 'sealed',
  encryptedContentProvider,
})

/** As the transcript stores it: one message for the whole turn, then the results of each round. */
const conversation = (signer: 'anthropic' | 'openai-responses') => [
  userSays([{ type: 'text', text: 'What is in these?' }, picture]),
  modelSays([
    thought(signer),
    use('call-1', 'a.txt'),
    { type: 'text', text: 'And b.' },
    use('call-2', 'b.png'),
    { type: 'text', text: 'Both read.' },
  ]),
  userSays([{ type: 'tool_result', toolUseId: 'call-1', content: 'first' }]),
  userSays([
    {
      type: 'tool_result',
      toolUseId: 'call-2',
      content: [{ type: 'text', text: 'second' }, picture as never],
    },
  ]),
  userSays('Read c.txt too'),
]

const settings: Partial<ProviderConfig> = {
  systemPrompt: 'Be brief.',
  sessionId: 'session-1',
  maxTokens: 1000,
  temperature: 0.5,
  thinkingEnabled: true,
  reasoningEffort: 'high',
}

const url = 'data:image/png;base64,iVBORw0KGgo='
const source = { type: 'base64', media_type: 'image/png', data: 'iVBORw0KGgo=' }

const cache_control = { type: 'ephemeral' }

const FORMATS: Record<
  ProviderConfig['type'],
  { path: string; headers: object; config?: Partial<ProviderConfig>; body: object; usage: object }
> = {
  anthropic: {
    path: '/v1/messages',
    headers: {
      'x-api-key': 'test-key',
      'anthropic-version': '2023-06-01',
      'anthropic-beta': 'prompt-caching-2024-07-31,interleaved-thinking-2025-05-14',
    },
    config: {
      enableSystemPromptCache: true,
      thinkingConfig: {
        bodyParams: { thinking: { type: 'enabled', budget_tokens: 500 } },
        forceTemperature: 1,
      },
    },
    body: {
      model: 'test-model',
      max_tokens: 1000,
      system: [{ type: 'text', text: 'Be brief.', cache_control }],
      messages: [
        {
          role: 'user',
          content: [
            { type: 'text', text: 'What is in these?' },
            { type: 'image', source },
          ],
        },
        {
          role: 'assistant',
          content: [
            { type: 'thinking', thinking: 'Two files.', signature: 'sealed' },
            { type: 'tool_use', id: 'call-1', name: 'Read', input: { file_path: 'a.txt' } },
          ],
        },
        {
          role: 'user',
          content: [{ type: 'tool_result', tool_use_id: 'call-1', content: 'first', cache_control }],
        },
        {
          role: 'assistant',
          content: [
            { type: 'text', text: 'And b.' },
            { type: 'tool_use', id: 'call-2', name: 'Read', input: { file_path: 'b.png' } },
          ],
        },
        {
          role: 'user',
          content: [
            {
              type: 'tool_result',
              tool_use_id: 'call-2',
              content: [
                { type: 'text', text: 'second' },
                { type: 'image', source },
              ],
              cache_control,
            },
          ],
        },
        { role: 'assistant', content: [{ type: 'text', text: 'Both read.' }] },
        { role: 'user', content: [{ type: 'text', text: 'Read c.txt too', cache_control }] },
      ],
      tools: [{ name: 'Read', description: 'Read a file', input_schema: read.inputSchema }],
      tool_choice: { type: 'auto' },
      stream: true,
      thinking: { type: 'enabled', budget_tokens: 500 },
      temperature: 1,
    },
    usage: { inputTokens: 160, outputTokens: 20, contextTokens: 160, cacheReadTokens: 60 },
  },
  'openai-chat': {
    path: '/v1/chat/completions',
    headers: { authorization: 'Bearer test-key' },
    config: {
      thinkingConfig: { bodyParams: { reasoning_effort: 'medium' }, reasoningEffortLevels: ['low', 'high'] },
    },
    body: {
      model: 'test-model',
      messages: [
        { role: 'system', content: 'Be brief.' },
        {
          role: 'user',
          content: [
            { type: 'text', text: 'What is in these?' },
            { type: 'image_url', image_url: { url } },
          ],
        },
        {
          role: 'assistant',
          content: null,
          reasoning_content: 'Two files.',
          tool_calls: [
            {
              id: 'call-1',
              type: 'function',
              function: { name: 'Read', arguments: '{"file_path":"a.txt"}' },
            },
          ],
        },
        { role: 'tool', tool_call_id: 'call-1', content: 'first' },
        {
          role: 'assistant',
          content: 'And b.',
          tool_calls: [
            {
              id: 'call-2',
              type: 'function',
              function: { name: 'Read', arguments: '{"file_path":"b.png"}' },
            },
          ],
        },
        {
          role: 'tool',
          tool_call_id: 'call-2',
          content: [
            { type: 'text', text: 'second' },
            { type: 'image_url', image_url: { url } },
          ],
        },
        { role: 'assistant', content: 'Both read.' },
        { role: 'user', content: 'Read c.txt too' },
      ],
      stream: true,
      stream_options: { include_usage: true },
      tools: [
        {
          type: 'function',
          function: { name: 'Read', description: 'Read a file', parameters: read.inputSchema },
        },
      ],
      tool_choice: 'auto',
      temperature: 0.5,
      max_tokens: 1000,
      reasoning_effort: 'high',
    },
    usage: {
      inputTokens: 100,
      outputTokens: 20,
      contextTokens: 100,
      cacheReadTokens: 60,
      reasoningTokens: 7,
    },
  },
  'openai-responses': {
    path: '/v1/responses',
    headers: { authorization: 'Bearer test-key' },
    config: { thinkingConfig: { bodyParams: {}, reasoningEffortLevels: ['high'] } },
    body: {
      model: 'test-model',
      input: [
        { type: 'message', role: 'developer', content: 'Be brief.' },
        {
          type: 'message',
          role: 'user',
          content: [
            { type: 'input_text', text: 'What is in these?' },
            { type: 'input_image', image_url: url },
          ],
        },
        {
          type: 'reasoning',
          summary: [{ type: 'summary_text', text: 'Two files.' }],
          encrypted_content: 'sealed',
        },
        {
          type: 'function_call',
          call_id: 'call-1',
          name: 'Read',
          arguments: '{"file_path":"a.txt"}',
          status: 'completed',
        },
        { type: 'function_call_output', call_id: 'call-1', output: 'first' },
        { type: 'message', role: 'assistant', content: 'And b.' },
        {
          type: 'function_call',
          call_id: 'call-2',
          name: 'Read',
          arguments: '{"file_path":"b.png"}',
          status: 'completed',
        },
        {
          type: 'function_call_output',
          call_id: 'call-2',
          output: 'second\n[Image in the next message]',
        },
        { type: 'message', role: 'user', content: [{ type: 'input_image', image_url: url }] },
        { type: 'message', role: 'assistant', content: 'Both read.' },
        { type: 'message', role: 'user', content: 'Read c.txt too' },
      ],
      stream: true,
      store: false,
      prompt_cache_key: 'quorvane-session-1',
      tools: [
        {
          type: 'function',
          name: 'Read',
          description: 'Read a file',
          parameters: read.inputSchema,
          strict: false,
        },
      ],
      temperature: 0.5,
      max_output_tokens: 1000,
      reasoning: { effort: 'high', summary: 'auto' },
      include: ['reasoning.encrypted_content'],
    },
    usage: {
      inputTokens: 100,
      outputTokens: 20,
      contextTokens: 100,
      cacheReadTokens: 60,
      reasoningTokens: 7,
    },
  },
}

test.each(Object.entries(FORMATS))('%s: a conversation goes on without its tools', async (type) => {
  page.model.setScript([{ text: 'Gladly' }])
  const messages = conversation('anthropic')
  const events = await page.ask(type as ProviderConfig['type'], { messages, config: { model: 'claude' } })
  expect(events).toContainEqual({ type: 'text_delta', text: 'Gladly' })
})

test.each(Object.entries(FORMATS))(
  '%s: two rounds of tools, and the answer to the next question',
  async (name, format) => {
    const type = name as ProviderConfig['type']
    const signer = type === 'anthropic' ? 'anthropic' : 'openai-responses'
    page.model.setScript([
      { thinking: 'One ' },
      { thinking: 'more.', signature: 'sealed-2' },
      { text: 'Reading ' },
      { text: '第三个' },
      { tool: 'Read', id: 'call-3', input: { file_path: 'c.txt' } },
      { usage: { input: 100, output: 20, cacheRead: 60, reasoning: 7 } },
    ])
    const events = await page.ask(type, {
      messages: conversation(signer),
      tools: [read],
      config: { ...settings, ...format.config },
    })

    const request = page.model.requests.at(-1)
    expect([request?.method, request?.path]).toEqual(['POST', format.path])
    expect(request?.headers).toMatchObject({ 'content-type': 'application/json', ...format.headers })
    // As text, since the order of the keys counts: the servers cache what begins alike.
    expect(JSON.stringify(request?.body, null, 1)).toBe(JSON.stringify(format.body, null, 1))

    const toolCallId = 'call-3'
    const piece = (argumentsDelta: string): StreamEvent => ({
      type: 'tool_call_delta',
      toolCallId,
      argumentsDelta,
    })
    expect(withoutTimes(events)).toEqual([
      { type: 'thinking_delta', thinking: 'One ' },
      { type: 'thinking_delta', thinking: 'more.' },
      ...(type === 'openai-chat'
        ? []
        : [
            {
              type: 'thinking_sealed',
              seal: { encryptedContent: 'sealed-2', encryptedContentProvider: signer },
            },
          ]),
      { type: 'text_delta', text: 'Reading ' },
      { type: 'text_delta', text: '第三个' },
      { type: 'tool_call_start', toolCallId: 'call-3', toolName: 'Read' },
      piece('{"file_path"'),
      piece(':"c.txt"}'),
      {
        type: 'tool_call_end',
        toolCallId,
        toolName: 'Read',
        toolCallInput: '{"file_path":"c.txt"}',
      },
      { type: 'message_end', usage: format.usage },
    ])
  },
)

test.each(Object.keys(FORMATS))(
  '%s: a call goes back whatever its server and its model have called it',
  async (name) => {
    page.model.setScript([{ text: 'Fine' }])
    const id = 'a b:'.repeat(100)
    const events = await page.ask(name as ProviderConfig['type'], {
      messages: [
        userSays('Hello'),
        modelSays([{ type: 'tool_use', id, name: 'Read it! '.repeat(100), input: {} }]),
        userSays([{ type: 'tool_result', toolUseId: id, content: 'Unknown tool' }]),
      ],
    })
    expect(events).toContainEqual({ type: 'text_delta', text: 'Fine' })
  },
)
