/*
 * Checks what the user reads when a service fails, from the raw answer to the finished sentence.
 * The first table goes the whole way: a script sets the server's answer, runAgent asks for it, and
 * the failure is read from the last message in the chat store. The later tests call single steps:
 * readReason finds the service's own words, findFailureKind sorts the failure, and explainFailure
 * builds the sentence from both. The stores and the run are imported within the tests, after
 * beforeAll has opened the page.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Script } from '#tests/peers/model-server/script.ts'
import { type ModelPage, openModelPage, userSays } from '#tests/support/model-page.ts'
import { beginPage } from '#tests/support/page-modules.ts'
import { RequestError } from '../../base/api/request-error.ts'
import { newSession } from '../../stores/chat/session.ts'

let page: ModelPage
beforeAll(async () => {
  page = await openModelPage()
})
afterAll(() => page.close())

/**
 * The message sits where readReason looks for it, so it comes back in brackets at the end of the
 * sentence.
 */
const refuse = (status: number, message: string): Script => [{ status, body: { error: { message } } }]

// Each row holds a name, the script and the whole sentence. The words of a service can outweigh
// its status: 429 with insufficient_quota is an empty balance, not a rate limit. Where the service
// gave no words of use, as with a web page or an empty answer, the brackets are left out.
test.each<[string, Script, string]>([
  ['a refused key', refuse(401, 'Bad key'), 'Ours 拒绝了你的 API Key，请在设置中检查。（Bad key）'],
  [
    'an empty balance that calls itself a rate limit',
    refuse(429, 'insufficient_quota'),
    'Ours 的余额已用完，请充值或选择其他模型。（insufficient_quota）',
  ],
  [
    'a service that keeps out of the region',
    refuse(403, 'Country, region, or territory not supported'),
    'Ours 不向你的网络所在的地区提供服务，请选择其他服务商。（Country, region, or territory not supported）',
  ],
  [
    'an unknown model',
    refuse(404, 'No such model'),
    'Ours 没有模型 scripted，请选择其他模型，或在设置中检查 API 代理地址。（No such model）',
  ],
  [
    'a message longer than the model reads',
    refuse(400, "This model's maximum prompt length is 9"),
    "scripted 无法一次读取这么多内容，请减少发送的内容、选择上下文更大的模型或新建会话。（This model's maximum prompt length is 9）",
  ],
  [
    'a web page',
    [{ raw: '<!doctype html><title>Sign in</title>' }],
    'Ours 返回的不是模型的回答，请在设置中检查 API 代理地址，末尾可能缺少 /v1 等路径。',
  ],
  [
    'the way to a web page',
    refuse(302, ''),
    'Ours 返回的不是模型的回答，请在设置中检查 API 代理地址，末尾可能缺少 /v1 等路径。',
  ],
  ['an empty answer', [], 'Ours 返回了空的回答，请重试或选择其他模型。'],
])('%s is explained in one sentence below the question', async (_name, script, sentence) => {
  const { useChatStore } = await import('../../stores/chat-store.ts')
  const { useProviderStore } = await import('../../stores/provider-store.ts')
  const { runAgent } = await import('./agent-run.ts')
  await beginPage()
  // The providerId has to match the id of the provider below. Without a match, the sentence would
  // begin with the baseUrl instead of "Ours".
  const config = {
    type: 'openai-chat' as const,
    apiKey: 'key',
    baseUrl: `${page.model.address}/v1`,
    model: 'scripted',
    providerId: 'ours',
  }
  const provider = { id: 'ours', name: 'Ours', enabled: true, models: [], createdAt: 0 }
  useProviderStore.setState({ providers: [{ ...config, ...provider }] })
  const chat = useChatStore.getState()
  const sessionId = chat.createSession('chat')
  chat.addMessage(sessionId, userSays('Hello'))
  // The empty answer has to be the last message, as the check below looks for the failure there.
  chat.addMessage(sessionId, { id: sessionId, role: 'assistant', content: '', createdAt: 1 })

  page.model.setScript(script)
  // The run is put together by hand: its signal is never aborted, so what ends it is the scripted
  // answer alone.
  const run = { sessionId, signal: new AbortController().signal, whenEnded: () => undefined }
  const work = { side: 'desk' as const, session: newSession('chat', { id: sessionId }) }
  await runAgent(run, sessionId, work, config)
  // The comparison is exact: the empty text stays as a block of its own, the failure stands behind
  // it, and nothing else may be there.
  expect(chat.getSessionMessages(sessionId).at(-1)?.content).toEqual([
    { type: 'text', text: '' },
    { type: 'failure', text: sentence },
  ])
})

// Calling explainFailure directly spares the waits between attempts. The message is empty, so the
// status 429 alone decides, and no brackets follow. The config has no baseUrl: the name "Ours"
// comes from the provider that the table above has left in the store, so this test has to run
// after it.
test('a rate limit that outlasts all attempts is explained, too', async () => {
  const { explainFailure } = await import('./explain-failure.ts')
  const { ApiStreamError } = await import('../../base/api/stream-request.ts')
  const error = new ApiStreamError(
    { message: '', status: 429 },
    { url: '', method: '', headers: {}, timestamp: 0 },
  )
  const config = { type: 'openai-chat' as const, apiKey: '', model: 'scripted', providerId: 'ours' }
  expect(explainFailure(error, config)).toBe('Ours 收到的请求过多，请稍等一分钟后重试。')
})

// Both keys are refused with 401, yet only the one with quotes around it counts as broken, and the
// sentence then mentions quotation marks (引号). The plain key gets the usual sentence for a
// refusal.
test('a key that was refused is told by what no key has', async () => {
  const { explainFailure } = await import('./explain-failure.ts')
  const config = { type: 'openai-chat' as const, apiKey: '"sk-1"', model: 'scripted', providerId: 'ours' }
  expect(explainFailure(new RequestError('', 401), config)).toContain('引号')
  expect(explainFailure(new RequestError('', 401), { ...config, apiKey: 'sk-1' })).not.toContain('引号')
})

// The same "No" is wrapped in the ways that services use. Where a go-between only says "Provider
// returned error", the text in `metadata.raw` wins, even if that is JSON again. Plain text loses
// the white space around it.
test.each([
  '{"error":{"message":"No"}}',
  '[{"error":{"code":400,"message":"No"}}]',
  '{"error":"No"}',
  '{"detail":"No"}',
  '{"detail":{"error":"No"}}',
  '{"error":{"message":"Provider returned error","code":429,"metadata":{"raw":"No","provider_name":"Other"}}}',
  '{"error":{"message":"Provider returned error","metadata":{"raw":"{\\"error\\":{\\"message\\":\\"No\\"}}"}}}',
  ' No\n',
])('of the answer %s the user reads the message', async (body) => {
  const { readReason } = await import('../../base/api/reason.ts')
  expect(readReason(body)).toBe('No')
})

// Neither status nor words suffice alone. A 404 with "404 page not found" means that no model
// server is there, while the same words within the message of a 400 are a plain refusal. A limit
// of 30000 with 45000 requested is too long, since no wait would make it fit; with 29000 used and
// 2000 requested, the sum of 31000 is over the limit only for now, so it counts as too many
// requests. Without a status, the words decide.
test.each([
  [400, '[{"error":{"code":400,"message":"API key not valid. Please pass a valid API key."}}]', 'keyRefused'],
  [403, '{"code":30001,"message":"Sorry, your account balance is insufficient"}', 'noCredit'],
  [429, '{"error":{"type":"exceeded_current_quota_error","message":"suspended"}}', 'noCredit'],
  [403, '{"error":{"message":"用户额度不足","code":"insufficient_user_quota"}}', 'noCredit'],
  [400, '{"error":{"code":"Arrearage","message":"Access denied."}}', 'noCredit'],
  [400, '{"code":"invalid_argument","error":"Incorrect API key provided: xa***."}', 'keyRefused'],
  [400, '{"message":"Invalid model: mistral-huge","type":"invalid_model"}', 'unknownModel'],
  [
    400,
    '{"error":{"message":"The supported API model names are deepseek-v4, but you passed deepseek-chat."}}',
    'unknownModel',
  ],
  [400, '{"error":{"code":"1211","message":"模型不存在，请检查模型代码。"}}', 'unknownModel'],
  [400, '{"error":{"code":"1261","message":"Prompt 超长"}}', 'tooLong'],
  [429, '[{"error":{"code":429,"message":"Your prepayment credits are depleted."}}]', 'noCredit'],
  [404, '{"error":{"message":"model \\"m\\" not found, try pulling it first"}}', 'unknownModel'],
  [404, '404 page not found', 'noModelServer'],
  [400, '{"error":{"message":"No picture there: 404 page not found"}}', 'requestRefused'],
  [404, '{"detail":"Not Found"}', 'noModelServer'],
  [200, '{"error":"Unexpected endpoint or method. (POST /chat/completions)"}', 'noModelServer'],
  [400, 'length of prompt_tokens (57535) must be less than max_seq_len (32768)', 'tooLong'],
  [400, '{"message":"too many tokens: size limit exceeded by 4 tokens"}', 'tooLong'],
  [429, 'Request too large for gpt-4o on tokens per min (TPM): Limit 30000, Requested 45000.', 'tooLong'],
  [429, '{"error":{"message":"Extra usage is required for long context requests."}}', 'tooLong'],
  [429, 'Quota exceeded for metric: free_tier_requests, limit: 0, model: gemini-2.5-pro', 'limitReached'],
  [
    429,
    '{"error":{"type":"usage_limit_reached","message":"The usage limit has been reached"}}',
    'limitReached',
  ],
  [
    429,
    'Rate limit reached on tokens per min (TPM): Limit 30000, Used 29000, Requested 2000.',
    'tooManyRequests',
  ],
  [429, 'Too many tokens, please wait before trying again.', 'tooManyRequests'],
  [
    429,
    'This request would exceed your rate limit of 30,000 input tokens per minute. Please reduce the prompt length, or try again later.',
    'tooManyRequests',
  ],
  [408, '', 'timedOut'],
  [511, '<html>Sign in</html>', 'intercepted'],
  [undefined, 'You exceeded your current quota. insufficient_quota', 'noCredit'],
])('each service has its own words: %i %s', async (status, message, kind) => {
  const { findFailureKind } = await import('../../base/api/failure-kind.ts')
  expect(findFailureKind({ status, message })).toBe(kind)
})

// One error has to answer both questions: it gets a delay, so waiting is tried first, and it also
// counts as too long, so that shortening remains. The table above sorts much the same words as
// tooManyRequests, so isTooLong has to accept more than the kind tooLong.
test('a conversation that is more than a minute allows is shortened once waiting has not helped', async () => {
  const { isTooLong } = await import('../../base/api/failure-kind.ts')
  const { getRetryDelay } = await import('./agent-request.ts')
  const limit = "This request would exceed your organization's rate limit of 30,000 input tokens per minute."
  const error = new RequestError(`${limit} Please reduce the prompt length, or try again later.`, 429)
  expect(getRetryDelay(error, 0, false)).toBeGreaterThan(0)
  expect(isTooLong(error)).toBe(true)
})
