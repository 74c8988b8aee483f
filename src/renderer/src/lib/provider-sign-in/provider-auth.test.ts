/*
 * Runs the sign-ins by OAuth and by code, and the renewal of tokens, through the page's real
 * modules and a started application, against a small HTTP server that plays the provider. The
 * application, that server and the loaded modules are shared by the tests, and each test that
 * needs a provider adds one under a random id, so that records do not collide. Tests steer the
 * server by setting fields of `service.state` and then check its `requests` and the record in the
 * store. The requests are emptied before each test, so their counts and the numbers in the token
 * names start afresh.
 */
import { createHash } from 'node:crypto'
import { createServer, type IncomingMessage } from 'node:http'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { startModelServer } from '#tests/peers/model-server/model-server.ts'
import type { Application } from '#tests/support/application.ts'
import { listen } from '#tests/support/listen.ts'
import { beginPage, startApplicationForPage } from '#tests/support/page-modules.ts'
import type { ProviderRecord } from '../../stores/provider/records.ts'

const HOUR = 3_600_000

let app: Application
let service: Awaited<ReturnType<typeof startSignInService>>
let page: Awaited<ReturnType<typeof loadPage>>
/** Where the receiver of the last sign-in listened. */
let redirectUri = ''

beforeAll(async () => {
  app = await startApplicationForPage()
  service = await startSignInService()
  page = await loadPage()
})
afterAll(async () => {
  // The host answers once the tokens are saved; those that changed meanwhile follow in a second round.
  for (const owner of ['first', 'second'])
    await page.ipcClient.invoke('SecretStore.get', { owner, field: '' })
  page.ipcClient.close()
  await service.close()
  await app.close()
})
beforeEach(() => service.reset())

/**
 * Imports the modules only when called, which `beforeAll` does once the application is running.
 * Replacing `invoke` on the shared client is enough to catch the opening of the browser, because
 * `openOutside` looks the method up at each call.
 */
async function loadPage() {
  const { ipcClient } = await import('../../base/ipc/ipc-client.ts')
  const { useProviderStore, recallProviderSecrets } = await import('../../stores/provider-store.ts')
  await beginPage()
  await recallProviderSecrets()
  const { invoke } = ipcClient
  // Stands in for the user's browser, which has followed every redirect before the host says that the address is open.
  ipcClient.invoke = (name, ...args) => {
    if (name !== 'ShellService.openUrl') return invoke(name, ...args)
    const url = String(args[0])
    // Remembered so that a test can try the receiver's address after the sign-in and find nobody
    // listening.
    redirectUri = new URL(url).searchParams.get('redirect_uri') ?? ''
    return fetch(url).then(() => invoke(name, ...args))
  }
  return { ipcClient, store: useProviderStore, auth: await import('./provider-auth.ts') }
}

/** An authorization server that gives each refresh token once, and a login by code. */
async function startSignInService() {
  const state = {
    consent: 'given',
    asked: new URLSearchParams(),
    refreshToken: '',
    /** The answer to a request for a code. */
    sent: {} as object,
    /** What is answered in the place of a token. */
    outage: undefined as { status: number; body: string } | undefined,
    requests: [] as unknown[],
  }
  const server = createServer(async (request, response) => {
    // `address` is set further down, once the server listens; no request can arrive before that.
    const url = new URL(request.url ?? '', address)
    const answer = (status: number, body: object) => response.writeHead(status).end(JSON.stringify(body))
    if (url.pathname === '/authorize') {
      state.asked = url.searchParams
      // A page without a redirect: the browser's request ends, but no callback ever reaches the
      // receiver.
      if (state.consent === 'open') return response.end('Please sign in')
      const back = new URL(state.asked.get('redirect_uri') ?? '')
      // Setting `search` replaces the whole query, so `state` is added only afterwards. A refusal
      // has to carry the right one too, or the receiver would not take it for the answer to this
      // sign-in.
      if (state.consent === 'refused') back.search = 'error=access_denied&error_description=No,+thanks'
      else back.searchParams.set('code', 'c1')
      const isForged = state.consent === 'forged'
      back.searchParams.set('state', isForged ? 'guessed' : (state.asked.get('state') ?? ''))
      return response.writeHead(302, { location: back.href }).end()
    }
    const body = await readBody(request)
    // Noted before it is answered, so a request counts itself: the first one for a token yields
    // `access-1` and `refresh-1`. Visits to `/authorize` have returned earlier and are not in the
    // list.
    state.requests.push({ path: url.pathname, authorization: request.headers.authorization, ...body })
    if (url.pathname === '/code') return answer(200, state.sent)
    if (url.pathname === '/login') {
      return body.code === '1234'
        ? answer(200, { access_token: 'by-code' })
        : answer(401, { error: 'wrong code' })
    }
    if (url.pathname === '/me') return answer(200, { name: 'Ada' })
    if (state.outage) return response.writeHead(state.outage.status).end(state.outage.body)
    // Hashes the verifier as the client should have done for its challenge. Without PKCE both
    // sides are undefined and match; a challenge whose verifier is missing, or the reverse, is
    // answered with 400.
    const proof = body.code_verifier && createHash('sha256').update(body.code_verifier).digest('base64url')
    const isKnown = body.code
      ? proof === (state.asked.get('code_challenge') ?? undefined)
      : body.refresh_token === state.refreshToken
    if (!isKnown) return answer(400, { error: 'invalid_grant' })
    // Replaces the token that was just used, so a second renewal with the old one is refused. This
    // is what exposes two renewals running side by side.
    state.refreshToken = `refresh-${state.requests.length}`
    const access_token = `access-${state.requests.length}`
    return answer(200, { access_token, refresh_token: state.refreshToken, expires_in: 60 })
  })
  const { address, close } = await listen(server)
  return {
    address,
    close,
    state,
    // `asked`, `sent` and `refreshToken` keep what the last test left in them. A test that renews
    // without signing in first has to set `refreshToken` itself.
    reset: () => Object.assign(state, { consent: 'given', requests: [], outage: undefined }),
  }
}

async function readBody(request: IncomingMessage): Promise<Record<string, string>> {
  const text = (await request.toArray()).join('')
  if (request.headers['content-type'] === 'application/json') return JSON.parse(text)
  return Object.fromEntries(new URLSearchParams(text))
}

/**
 * Adds a provider whose addresses all lead to the local server and returns its id. `more` is laid
 * over the defaults last, so a test can replace any field, such as `authMode` or `apiKey`.
 */
function addProvider(more: Partial<ProviderRecord> = {}): string {
  const id = crypto.randomUUID()
  const { address } = service
  page.store.getState().addProvider({
    id,
    name: 'Vendor',
    type: 'openai-chat',
    apiKey: '',
    baseUrl: '',
    enabled: true,
    models: [],
    createdAt: 0,
    oauthConfig: { authorizeUrl: `${address}/authorize`, tokenUrl: `${address}/token`, clientId: 'client' },
    channelConfig: {
      vcodeUrl: `${address}/code`,
      tokenUrl: `${address}/login`,
      userUrl: `${address}/me`,
      defaultAppId: 'app',
      requiresAppToken: false,
    },
    ...more,
  })
  return id
}

const recordOf = (id: string) => page.store.getState().providers.find((provider) => provider.id === id)

test('signs in by OAuth, though the redirect comes at once, and renews the token once for two requests', async () => {
  const id = addProvider()
  await page.auth.startProviderOAuth(id)
  expect(recordOf(id)).toMatchObject({
    authMode: 'oauth',
    apiKey: 'access-1',
    oauth: { accessToken: 'access-1', refreshToken: 'refresh-1' },
  })

  // The token expires within two minutes, and is renewed.
  const { ensureProviderAuthReady } = page.auth
  // One request for the sign-in and one for the renewal make two. Had each call renewed by itself,
  // there would be three, and the later one would have been refused for using a spent token.
  expect(await Promise.all([ensureProviderAuthReady(id), ensureProviderAuthReady(id)])).toEqual([true, true])
  expect(service.state.requests).toHaveLength(2)
  expect(recordOf(id)).toMatchObject({ apiKey: 'access-2', oauth: { refreshToken: 'refresh-2' } })

  // The provider still holds `refresh-2`, so the server now answers its renewal with 400. The
  // sign-in is then not ready, but the key in the record stays.
  service.state.refreshToken = 'revoked'
  expect(await ensureProviderAuthReady(id)).toBe(false)
  expect(recordOf(id)?.apiKey).toBe('access-2')

  // A server that does not answer has not refused the sign-in.
  const oauthConfig = { authorizeUrl: '', tokenUrl: 'http://127.0.0.1:9/token', clientId: 'client' }
  // The empty `authorizeUrl` does no harm, since `refreshOAuthFlow` asks only for the token
  // address and the client.
  page.store.getState().updateProvider(id, { oauthConfig })
  expect(await ensureProviderAuthReady(id)).toBe(true)
})

// The last column says whether the provider may still send. Outages, limits and pages that are not
// JSON say nothing about the refresh token, so the old access token goes on being used; a refusal
// in the server's own words ends that, even with status 200. The long description has 450
// characters, well below `LONGEST_REFUSAL`, so the JSON around it stays whole and can be read.
test.each([
  [503, '<html>Service Unavailable</html>', true],
  [429, '{"error":"rate_limited"}', true],
  [200, '<html><title>Hotel Wi-Fi</title></html>', true],
  [302, '', true],
  [400, '{"error":"invalid_grant","error_description":"refresh token reused"}', false],
  [400, JSON.stringify({ error: 'invalid_grant', error_description: 'Expired. '.repeat(50) }), false],
  [401, '{"error":{"message":"Please sign in again.","code":"refresh_token_reused"}}', false],
  [200, '{"error":"bad_refresh_token","error_description":"The refresh token has expired."}', false],
])('an answer of %i to the renewal, %s, leaves the sign-in as it is: %s', async (status, body, isKept) => {
  // With 100 seconds left the token is within the two minutes in which it is renewed, but has not
  // yet expired, so it can still serve when the renewal fails.
  const oauth = { accessToken: 'old', refreshToken: 'r', expiresAt: Date.now() + 100_000 }
  const id = addProvider({ authMode: 'oauth', apiKey: 'old', oauth })
  service.state.outage = { status, body }
  expect(await page.auth.ensureProviderAuthReady(id)).toBe(isKept)
  // Even after a refusal the stored tokens stay as they were.
  expect(recordOf(id)?.oauth).toEqual(oauth)
})

test('a token that is refused before its time is renewed once for all requests, and each is sent again', async () => {
  const { createSignedInProvider } = await import('./signed-in-provider.ts')
  const { registerAllProviders } = await import('../../base/api/registry.ts')
  registerAllProviders()
  // Refuses the old token and answers any other, so a 'Yes' proves that the question was sent with
  // a renewed one.
  const model = await startModelServer(({ headers }) =>
    headers.authorization === 'Bearer old' ? [{ status: 401 }] : [{ text: 'Yes' }],
  )
  onTestFinished(model.close)
  service.state.refreshToken = 'r'
  // A day is left, so nothing is renewed ahead of time and only the 401 can set off the renewal.
  const oauth = { accessToken: 'old', refreshToken: 'r', expiresAt: Date.now() + 24 * HOUR }
  const id = addProvider({ authMode: 'oauth', apiKey: 'old', oauth })
  const config = {
    type: 'openai-chat' as const,
    apiKey: 'old',
    baseUrl: `${model.address}/v1`,
    model: 'm',
    providerId: id,
  }
  const ask = async () => {
    const question = { id: 'q', role: 'user' as const, content: 'Hi', createdAt: 0 }
    const events = createSignedInProvider(config).sendMessage([question], [], config)
    // Returns at the first piece of text, which also ends the stream; an answer without text gives
    // undefined.
    for await (const event of events) if (event.type === 'text_delta') return event.text
  }
  expect(await Promise.all([ask(), ask()])).toEqual(['Yes', 'Yes'])
  // Both questions may be refused with 401, yet they share one renewal.
  expect(service.state.requests).toHaveLength(1)
  // `config` still names the old key, so this shows that the renewed token is taken from elsewhere
  // than the caller's settings.
  expect(await ask()).toBe('Yes')
  expect(model.requests.at(-1)?.headers.authorization).toMatch(/^Bearer access-/)
})

// The second address does parse as a URL, with `localhost:` as its scheme, so being parseable is
// not enough to be accepted. The third leaves the first address valid, as that one is checked
// before the token address.
test.each([
  [{ authorizeUrl: 'auth.example.com/authorize' }, 'oauthAuthorizeUrl'],
  [{ authorizeUrl: 'localhost:8080/authorize' }, 'oauthAuthorizeUrl'],
  [{ tokenUrl: 'token' }, 'oauthTokenUrl'],
])('a sign-in with %j opens nothing and names the field', async (typed, field) => {
  const id = addProvider()
  const config = { ...recordOf(id)?.oauthConfig, ...typed } as ProviderRecord['oauthConfig']
  page.store.getState().updateProvider(id, { oauthConfig: config })
  await expect(page.auth.startProviderOAuth(id)).rejects.toMatchObject({ field })
})

test.each([
  ['refused', { message: 'No, thanks' }],
  // A forged redirect is ignored: the real one may still come, until the user gives up.
  ['forged', { message: 'OAuth cancelled', name: 'AbortError' }],
  ['open', { message: 'OAuth cancelled', name: 'AbortError' }],
])('a consent that is %s leaves the provider as it was and no receiver behind', async (consent, error) => {
  const id = addProvider({ apiKey: 'mine' })
  const before = recordOf(id)
  service.state.consent = consent
  const cancel = new AbortController()
  // A refusal comes back by redirect and ends the sign-in by itself. In the other two cases no
  // valid callback comes, and without the abort the wait would last five minutes.
  if (consent !== 'refused') setTimeout(() => cancel.abort(), 200)
  await expect(page.auth.startProviderOAuth(id, cancel.signal)).rejects.toMatchObject(error)
  expect(recordOf(id)).toEqual(before)
  // The message that stops the receiver is sent without waiting for an answer. This call is sent
  // after it and is answered, which gives the host its turn to close the receiver before the
  // address is tried.
  await page.ipcClient.invoke('AppInfo.ping')
  await expect(fetch(redirectUri)).rejects.toThrow()
  expect(service.state.requests).toEqual([])
})

test('asks in the way that the provider wants to be asked', async () => {
  const id = addProvider()
  const oauthConfig = {
    authorizeUrl: `${service.address}/authorize?prompt=login`,
    tokenUrl: `${service.address}/token`,
    clientId: 'client',
    scope: 'read write',
    redirectPath: 'back',
    usePkce: false,
    extraParams: { audience: 'api', prompt: '', client_id: 'other' },
    includeScopeInTokenRequest: false,
    tokenRequestMode: 'json' as const,
  }
  page.store.getState().updateProvider(id, { oauthConfig })
  await page.auth.startProviderOAuth(id)
  // The empty `prompt` among the extras does not erase the one in the address, and the extra
  // `client_id` wins over the configured one. No challenge is listed, since PKCE is off.
  expect(Object.fromEntries(service.state.asked)).toEqual({
    prompt: 'login',
    response_type: 'code',
    client_id: 'other',
    redirect_uri: expect.stringMatching(/^http:\/\/localhost:\d+\/back$/),
    scope: 'read write',
    state: expect.stringMatching(/^[\w-]{32}$/),
    audience: 'api',
  })
  // The token request keeps the configured `client_id`, as the extras belong to the authorization
  // address alone. `toEqual` skips undefined properties, so the missing `authorization` need not
  // be listed, but a header that was sent would fail the test.
  expect(service.state.requests).toEqual([
    {
      path: '/token',
      grant_type: 'authorization_code',
      client_id: 'client',
      code: 'c1',
      redirect_uri: redirectUri,
    },
  ])
})

test('a sign-in that nobody finishes times out', async () => {
  const { waitForCallback } = await import('./oauth-flow.ts')
  // No callback bears this id, so only the 20 milliseconds can end the wait.
  await expect(waitForCallback('nobody', 20)).rejects.toThrow('OAuth timed out')
})

/**
 * Only the middle part is read for the account and no signature is checked, so the other two can
 * be any text.
 */
const jwt = (claims: object) => `e30.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.signature`

// An empty `account_id` is passed over in the answer as in the token, and the answer goes before
// the token. The second account has characters of several bytes, which come out right only when
// the decoded bytes are read as UTF-8. In the last case `atob` throws on the single letter 'b',
// and the account stays undefined.
test.each([
  ['named in the answer', { account_id: '', accountId: 'a', access_token: jwt({ sub: 's' }) }, 'a'],
  ['else in the token', { access_token: jwt({ account_id: '', sub: '用户?>' }) }, '用户?>'],
  ['unknown in a token of another form', { access_token: 'a.b.c' }, undefined],
])('the account is %s', async (_name, answer, accountId) => {
  const { normalizeTokenResponse } = await import('./oauth-token.ts')
  expect(normalizeTokenResponse(answer)).toEqual({ accessToken: answer.access_token, accountId })
})

test('signs in with a code', async () => {
  const id = addProvider()
  const recipient = { providerId: id, channelType: 'email' as const, email: 'ada@host.test' }
  await page.auth.sendProviderChannelCode(recipient)
  // Neither a `code` field nor an Authorization header is sent: the first is added only when
  // verifying, the second only with an app token.
  expect(service.state.requests).toEqual([
    { path: '/code', appid: 'app', channel_type: 'email', email: 'ada@host.test' },
  ])
  await expect(page.auth.verifyProviderChannelCode({ ...recipient, code: '0' })).rejects.toThrow(
    '{"error":"wrong code"}',
  )
  await page.auth.verifyProviderChannelCode({ ...recipient, code: '1234' })
  expect(recordOf(id)).toMatchObject({
    authMode: 'channel',
    apiKey: 'by-code',
    channel: { appId: 'app', accessToken: 'by-code', channelType: 'email', userInfo: { name: 'Ada' } },
  })
  // The server still answers with status 200 here, so only the code in the body can make the call
  // fail. `reset` does not clear this answer: a test added below that asks for a code has to set
  // `sent` again.
  service.state.sent = { code: 4003, msg: 'Too many codes today' }
  await expect(page.auth.sendProviderChannelCode(recipient)).rejects.toThrow('Too many codes today')
  page.auth.clearProviderChannelAuth(id)
  expect(await page.auth.ensureProviderAuthReady(id)).toBe(false)
})

const channel = { appId: 'app', appToken: '', accessToken: 'token', channelType: 'sms' as const }

// None of these cases may touch the network. The expired OAuth token has no refresh token beside
// it, and the token without a known end is used as it is.
test.each<[string, Partial<ProviderRecord>, boolean]>([
  ['a key', { apiKey: 'key' }, true],
  ['no key', {}, false],
  ['no key, and none needed', { requiresApiKey: false }, true],
  ['OAuth without a token', { authMode: 'oauth', requiresApiKey: false }, false],
  ['a token without a known end', { authMode: 'oauth', oauth: { accessToken: 'token' } }, true],
  [
    'an expired token that cannot be renewed',
    { authMode: 'oauth', oauth: { accessToken: 'token', expiresAt: Date.now() - HOUR } },
    false,
  ],
  ['a login by code', { authMode: 'channel', channel }, true],
  [
    'an expired login by code',
    { authMode: 'channel', channel: { ...channel, accessTokenExpiresAt: Date.now() - HOUR } },
    false,
  ],
])('ready to send with %s: %#', async (_name, record, expected) => {
  const id = addProvider(record)
  expect(await page.auth.ensureProviderAuthReady(id)).toBe(expected)
  // `addProvider` leaves `apiKey` empty in these cases, so the check for readiness must have
  // copied the token there from the sign-in's own record.
  if (expected && record.authMode) expect(recordOf(id)?.apiKey).toBe('token')
  expect(service.state.requests).toEqual([])
})
