/*
 * Runs the account store against the started application and a small HTTP server that plays the
 * account service. A test puts replies into `answers`, calls an action of the store, then compares
 * the state, the token and the requests noted in `asked`. Server, application and store are made
 * once and shared; before each test the sign-in is dropped and `asked` emptied, while the dialog
 * and `answers` stay as the last test left them.
 */
import { createServer, type IncomingMessage } from 'node:http'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { type Keyring, startKeyring } from '#tests/support/keyring.ts'
import { listen, type OpenServer } from '#tests/support/listen.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

const user = { id: 'u1', email: 'ann@example.com', nickname: 'Ann', avatar: '', level: 3 }

/** An account service that answers every path as the test says, and writes down what it was asked. */
let answers: Record<string, { status?: number; body: string } | 'hang up'> = {}
let asked: { path?: string; authorization?: string; body: unknown }[] = []
const server = createServer(async (request: IncomingMessage, response) => {
  const body = await text(request)
  // Noted before the reply, so a request shows up even when the service hangs up on it. A GET
  // without a body is noted with an empty string, since `&&` hands that on unparsed.
  asked.push({
    path: request.url,
    authorization: request.headers.authorization,
    body: body && JSON.parse(body),
  })
  const answer = answers[request.url ?? ''] ?? 'hang up'
  if (answer === 'hang up') request.socket.destroy()
  else response.writeHead(answer.status ?? 200).end(answer.body)
})

let service: OpenServer
let keyring: Keyring | undefined
let app: Application
let store: typeof import('./auth-store.ts').useAuthStore
let authApi: typeof import('./auth/account-api.ts').authApi

beforeAll(async () => {
  service = await listen(server)
  if (process.platform === 'linux') keyring = await startKeyring()
  app = await startApplicationForPage({ env: keyring?.env })
  const { ipcClient } = await import('../base/ipc/ipc-client.ts')
  const address = `${service.address}/api`
  await ipcClient.invoke('SettingsFile.set', { key: 'accountServiceUrl', value: address })
  store = (await import('./auth-store.ts')).useAuthStore
  authApi = (await import('./auth/account-api.ts')).authApi
})
beforeEach(async () => {
  await store.getState().logout()
  asked = []
})
afterAll(async () => {
  await service.close()
  await app.close()
  await keyring?.close()
})

const json = (value: object, status?: number) => ({ status, body: JSON.stringify(value) })

test('signing in stores the token apart and the user for the next start', async () => {
  answers = { '/api/auth/login': json({ success: true, token: 'secret', user }) }
  store.getState().openLoginDialog('publish')
  expect(await store.getState().login('ann@example.com', '123456')).toEqual({ success: true })
  // There is no Authorization header because no token is stored yet, and no `nickname` because
  // JSON leaves out undefined fields.
  expect(asked).toEqual([
    { path: '/api/auth/login', authorization: undefined, body: { email: 'ann@example.com', code: '123456' } },
  ])
  expect(store.getState()).toMatchObject({
    user,
    isLoading: false,
    showLoginDialog: false,
    loginIntent: null,
  })
  expect(await authApi.getToken()).toBe('secret')
  expect(JSON.parse(localStorage.getItem('zenthari-auth') ?? '')).toEqual({ state: { user }, version: 0 })
})

// The `success` field decides, not the HTTP status: the 400 still gives its own reason. HTML makes
// `JSON.parse` throw and the broken connection fails as well; `login` turns both into the network
// text.
test.each<[string, (typeof answers)[string], string]>([
  ['the service gives a reason', json({ success: false, error: '验证码错误' }, 400), '验证码错误'],
  ['the service gives none', json({ success: false }), '登录失败'],
  ['the answer is no JSON', { status: 502, body: '<html>' }, '网络错误'],
  ['the service hangs up', 'hang up', '网络错误'],
])('the dialog stays open and says why when %s', async (_reason, answer, error) => {
  answers = { '/api/auth/login': answer }
  store.getState().openLoginDialog()
  expect(await store.getState().login('ann@example.com', '1')).toEqual({ success: false, error })
  expect(store.getState()).toMatchObject({ user: null, isLoading: false, showLoginDialog: true })
})

test('the token of an earlier version moves into the protected storage and is checked at the start', async () => {
  localStorage.setItem('auth_token', 'old')
  answers = { '/api/auth/profile': json({ success: true, user }) }
  await store.getState().checkAuth()
  expect(asked).toEqual([{ path: '/api/auth/profile', authorization: 'Bearer old', body: '' }])
  expect(store.getState().user).toEqual(user)
  expect([localStorage.getItem('auth_token'), await authApi.getToken()]).toEqual([null, 'old'])

  // With no entry for the path the server hangs up. A check that fails counts like a refusal while
  // the token is the same before and after it, so user and token both go.
  answers = {}
  await store.getState().checkAuth()
  expect([store.getState().user, await authApi.getToken()]).toEqual([null, null])
})

test('as long as there is no service, nobody looks for a fault of their network', async () => {
  const { ipcClient } = await import('../base/ipc/ipc-client.ts')
  await ipcClient.invoke('SettingsFile.set', { key: 'accountServiceUrl', value: '' })
  const answer = { success: false, error: expect.stringContaining('还没有账号服务') }
  // `sendCode` answers before it reads the token or calls the proxy, so nothing arrives at the
  // server. The changed address stays in the settings, so a test that needs the service must stand
  // before this one.
  expect(await authApi.sendCode('ann@example.com')).toEqual(answer)
  expect(asked).toEqual([])
})
