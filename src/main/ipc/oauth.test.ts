/*
 * Plays the browser in a sign-in: `start` opens a receiver in the application, `fetch` calls its
 * address as a redirect would, and `nextCallback` waits for the event that follows. The tests
 * share one application, so each takes its own `requestId` or stops the receiver that it has
 * opened before using the id again.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { OAuthEvents } from '#shared/services/oauth.ts'
import { type Application, connect, startApplication } from '#tests/support/application.ts'

let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

async function start(options: { requestId: string; port?: number; path?: string; expectedState?: string }) {
  const answer = await app.invoke('OAuthCallbackServer.start', options)
  // A refusal comes as an answer with `error`. Throwing here leaves the tests an answer that has
  // `port` and `redirectUri`.
  if (answer.error !== undefined) throw new Error(answer.error)
  return answer
}

const nextCallback = () =>
  new Promise<OAuthEvents['callbackReceived']>((resolve) => {
    // The listener removes itself with the first event, so a callback of a later test cannot reach
    // this promise.
    const end = app.on('OAuthCallbackServer.callbackReceived', (callback) => {
      end()
      resolve(callback)
    })
  })

test.each([
  ['a code', 'code=c&state=s', 'Login succeeded. You can close this window.', { code: 'c', state: 's' }],
  ['a code, to a Chinese browser', 'code=c&state=s', '登录成功，可以关闭此窗口。', { code: 'c', state: 's' }],
  [
    'a refused consent',
    'error=access_denied&error_description=No&state=s',
    'OAuth callback failed. You can close this window.',
    { state: 's', error: 'access_denied', errorDescription: 'No' },
  ],
])(
  'a redirect with %s is reported once, whatever strangers have called before',
  async (name, query, text, fields) => {
    const { port, redirectUri } = await start({ requestId: name, expectedState: 's' })
    expect(redirectUri).toBe(`http://localhost:${port}/auth/callback`)
    // Listening starts before the redirect is sent, or the event could pass unheard.
    const received = nextCallback()
    expect((await fetch(`http://localhost:${port}/favicon.ico`)).status).toBe(404)
    // A wrong state, none at all, and a refusal without one: each differs from `s`, so it gets
    // 400, emits nothing and leaves the receiver open for the real redirect below.
    for (const foreign of ['code=c&state=x', 'code=c', 'error=access_denied']) {
      const answer = await fetch(`${redirectUri}?${foreign}`)
      expect([answer.status, await answer.text()]).toEqual([400, expect.stringContaining('State mismatch.')])
    }
    const language = name.includes('Chinese') ? 'zh-CN,zh;q=0.9,en;q=0.8' : 'en'
    const page = await fetch(`${redirectUri}?${query}`, { headers: { 'Accept-Language': language } })
    expect([page.status, await page.text()]).toEqual([200, expect.stringContaining(`<p>${text}</p>`)])
    const nothing = { code: null, state: null, error: null, errorDescription: null }
    expect(await received).toEqual({ ...nothing, ...fields, requestId: name })
    // The receiver closes after the redirect that it accepts, so a second visit finds nobody
    // listening.
    await expect(fetch(redirectUri)).rejects.toThrow()
  },
)

test('a sign-in has one receiver, and a port that is taken is reported', async () => {
  const [first, again] = await Promise.all([
    start({ requestId: 'a', path: 'done' }),
    start({ requestId: 'a', path: 'other' }),
  ])
  // The second call finds the receiver of the first under the same id and gets its address, so the
  // path `other` has no effect.
  expect(again).toEqual(first)
  expect(first.redirectUri).toBe(`http://localhost:${first.port}/done`)
  await expect(start({ requestId: 'b', port: first.port })).rejects.toThrow('EADDRINUSE')
  expect(await app.invoke('OAuthCallbackServer.stop', {})).toEqual({ success: true })
  await app.invoke('OAuthCallbackServer.stop', { requestId: 'a' })
  // Works only if stopping `a` has freed the port and the failed start has left no receiver under
  // `b`.
  expect(await start({ requestId: 'b', port: first.port })).toMatchObject({ port: first.port })
})

test('a page that reloads in the middle of a sign-in leaves its port to the next one', async () => {
  const { port } = await start({ requestId: 'left' })
  // A second connection stands for the reloaded page. Nothing stops `left` by hand, so the same
  // port can be opened again only if the page's change has closed that receiver.
  const reloaded = connect(app.address)
  try {
    await reloaded.invoke('AppInfo.ping')
    const answer = await reloaded.invoke('OAuthCallbackServer.start', { requestId: 'next', port })
    expect(answer).toMatchObject({ port })
  } finally {
    reloaded.close()
  }
})
