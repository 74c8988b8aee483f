import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, type RequestListener, type Server } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { HttpRequest } from '#shared/services/api-proxy.ts'
import { type ForwardProxy, startProxy } from '#tests/peers/proxy/proxy.ts'
import { type Application, connect, startApplication } from '#tests/support/application.ts'
import { openRawPage } from '#tests/support/raw-page.ts'

const CERTIFICATE = fileURLToPath(new URL('../../../../tests/peers/proxy/model.test.pem', import.meta.url))

/** Only on Linux can a test say which certificates and which proxy the system knows. */
const testOnLinux = test.runIf(process.platform === 'linux')

let proxy: ForwardProxy
let app: Application
/** Has short time-outs. */
let hasty: Application
/** Started as the web site advises users who reach models through a proxy only. */
let proxied: Application
let server: Server
let secureServer: Server
let answer: RequestListener
let port: number

beforeAll(async () => {
  const pem = readFileSync(CERTIFICATE)
  server = createServer((request, response) => answer(request, response)).listen(0)
  secureServer = createSecureServer({ key: pem, cert: pem }, (request, response) =>
    answer(request, response),
  ).listen(0)
  await Promise.all([once(server, 'listening'), once(secureServer, 'listening')])
  port = (server.address() as AddressInfo).port
  proxy = await startProxy({ password: 'proxy-secret' })
  const env = {
    http_proxy: proxy.address,
    https_proxy: proxy.address,
    no_proxy: 'direct.test',
    SSL_CERT_FILE: CERTIFICATE,
    SSL_CERT_DIR: '',
    NODE_EXTRA_CA_CERTS: '',
  }
  const limits = Object.fromEntries(
    ['Zenthari', 'QUORVANE'].flatMap((prefix) => [
      [`${prefix}_API_CONNECTION_TIMEOUT_MS`, '1000'],
      [`${prefix}_API_IDLE_TIMEOUT_MS`, '500.9'],
    ]),
  )
  ;[app, hasty, proxied] = await Promise.all([
    startApplication({ env }),
    startApplication({ env: { ...env, ...limits } }),
    startApplication({ env: { NODE_USE_ENV_PROXY: '1', HTTP_PROXY: `http://127.0.0.1:${port}` } }),
  ])
})
afterAll(async () => {
  await Promise.all([app.close(), hasty.close(), proxied.close(), proxy.close()])
  for (const each of [server, secureServer]) {
    each.close()
    each.closeAllConnections()
  }
})

let requests = 0
const post = (path = '/'): HttpRequest => ({
  url: path.startsWith('/') ? `http://127.0.0.1:${port}${path}` : path,
  method: 'POST',
  headers: { Authorization: 'Bearer sk-secret-in-header' },
  body: 'Grüße',
})

/** Every event of one streamed request up to its end. */
function stream(request: HttpRequest, host = app, onChunk?: (requestId: string) => void): Promise<unknown[]> {
  const requestId = `request-${++requests}`
  const events: unknown[] = []
  return new Promise((resolve) => {
    const listen = (name: 'quotaUpdate' | 'streamChunk' | 'streamEnd' | 'streamError') =>
      host.on(`ApiProxy.${name}`, ({ requestId: id, ...payload }) => {
        if (id !== requestId) return
        events.push({ [name]: payload })
        if (name === 'streamChunk') onChunk?.(requestId)
        if (name === 'streamChunk' || name === 'quotaUpdate') return
        for (const unsubscribe of subscriptions) unsubscribe()
        resolve(events)
      })
    const subscriptions = [
      listen('quotaUpdate'),
      listen('streamChunk'),
      listen('streamEnd'),
      listen('streamError'),
    ]
    host.send('ApiProxy.startStream', { requestId, ...request })
  })
}

const ROADS = [
  ['direct', false],
  ['by the system proxy', true],
] as const

test.each(ROADS)(
  '%s: a body arrives in its pieces, a split character with its last byte',
  async (_name, useSystemProxy) => {
    let received = ''
    let sendRest: () => void = () => undefined
    answer = async (request, response) => {
      received = `${request.method} ${request.headers['content-length']} ${await request.toArray()}`
      const bytes = Buffer.from('a漢b')
      response.write(bytes.subarray(0, 2))
      sendRest = () => void (response.writableEnded || response.end(bytes.subarray(2)))
    }
    const request = { ...post(), useSystemProxy }
    expect(await stream(request, app, () => sendRest())).toEqual([
      { streamChunk: { data: 'a' } },
      { streamChunk: { data: '漢b' } },
      { streamEnd: {} },
    ])
    expect(received).toBe('POST 7 Grüße')
    answer = (_request, response) => response.end('a漢b')
    expect(await app.invoke('ApiProxy.request', request)).toEqual({ statusCode: 200, body: 'a漢b' })
  },
)

test.each(ROADS)(
  '%s: a refusal brings the quota first, then the beginning of its reason',
  async (_name, useSystemProxy) => {
    answer = (_request, response) => {
      response.writeHead(429, {
        'X-Codex-Primary-Used-Percent': '42',
        'X-Codex-Credits-Unlimited': 'YES',
        'X-Codex-Credits-Balance': 'abc',
        'Retry-After': '37',
      })
      response.end('x'.repeat(10_000))
    }
    const request = { ...post(), useSystemProxy }
    const quota = {
      type: 'codex',
      primary: { usedPercent: 42 },
      credits: { unlimited: true },
      fetchedAt: expect.any(Number),
    }
    expect(await stream({ ...request, providerId: 'mine' } as HttpRequest)).toEqual([
      { quotaUpdate: { url: request.url, providerId: 'mine', providerBuiltinId: undefined, quota } },
      { streamError: { error: 'x'.repeat(2000), status: 429, retryAfterMs: 37_000 } },
    ])
    expect(await app.invoke('ApiProxy.request', request)).toMatchObject({ statusCode: 429 })
  },
)

test('a redirection is not followed, which would take the key along, and says where it leads', async () => {
  const next = { Location: 'https://model.test/v1/chat?key=x' }
  answer = (_request, response) => response.writeHead(301, next).end('<html>Moved</html>')
  const error = 'The server points to https://model.test/v1/chat'
  expect(await stream(post())).toEqual([{ streamError: { error, status: 301 } }])
})

test('an empty body has no pieces', async () => {
  answer = (_request, response) => response.end()
  expect(await stream(post())).toEqual([{ streamEnd: {} }])
})

test.each<[string, Partial<HttpRequest>, string, reason?: string]>([
  ['a server that is not running', { url: 'http://127.0.0.1:1/' }, 'connect ECONNREFUSED 127.0.0.1:1'],
  [
    'the same through the system proxy',
    { url: 'http://127.0.0.1:1/', useSystemProxy: true },
    'connect ECONNREFUSED 127.0.0.1:1',
  ],
  ['an address that is none', { url: 'not an address' }, 'Invalid URL'],
  [
    'a header that cannot be sent',
    { headers: { 'x-key': 'a\nb' } },
    'Invalid character in header content ["x-key"]',
  ],
  [
    'a key that cannot be sent',
    { headers: { Authorization: 'Bearer 密钥' } },
    'Invalid character in header content ["Authorization"]',
    'keyUnreadable',
  ],
])('%s: %s', async (_name, change, error, reason = 'unreachable') => {
  const request = { ...post(), ...change }
  expect(await stream(request)).toEqual([{ streamError: { error, words: { reason } } }])
  expect(await app.invoke('ApiProxy.request', request)).toEqual({ statusCode: 0, error, words: { reason } })
})

testOnLinux('only of what may need a proxy it is said that a script chooses it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'desktop-'))
  const settings = `#!/bin/sh\necho "org.gnome.system.proxy mode 'auto'"`
  await writeFile(join(folder, 'gsettings'), settings, { mode: 0o755 })
  const env = { PATH: `${folder}:${process.env.PATH}`, XDG_CURRENT_DESKTOP: 'GNOME' }
  const office = await startApplication({ env })
  const request = { ...post(), url: 'http://127.0.0.1:1/', useSystemProxy: true }
  const scripted = { words: { reason: 'proxyScripted' } }
  expect(await office.invoke('ApiProxy.request', request)).toMatchObject(scripted)
  const unreadable = { ...request, headers: { Authorization: 'Bearer 密钥' } }
  expect(await office.invoke('ApiProxy.request', unreadable)).toMatchObject({
    words: { reason: 'keyUnreadable' },
  })
  await office.close()
  await rm(folder, { recursive: true })
})

test.each(ROADS)(
  '%s: a silent server is given up, before its answer and within it',
  async (_name, useSystemProxy) => {
    const request = { ...post(), useSystemProxy }
    answer = () => undefined
    const timedOut = (error: string) => ({ streamError: { error, words: { reason: 'timedOut' } } })
    expect(await stream(request, hasty)).toEqual([timedOut('Connection timeout (1s)')])
    const idle = timedOut('Stream idle timeout (0.5s with no data)')
    answer = (_request, response) => response.write('first')
    expect(await stream(request, hasty)).toEqual([{ streamChunk: { data: 'first' } }, idle])
    answer = (_request, response) => response.flushHeaders()
    expect(await stream(request, hasty)).toEqual([idle])
    // The text of a refusal may take longer than the next piece of an answer.
    answer = (_request, response) => {
      response.writeHead(503).write('over')
      setTimeout(() => response.end('loaded'), 700)
    }
    expect(await stream(request, hasty)).toEqual([{ streamError: { error: 'overloaded', status: 503 } }])
  },
)

test.each(ROADS)('%s: an abort hangs up and says nothing', async (_name, useSystemProxy) => {
  const hungUp = new Promise((resolve) => {
    answer = (_request, response) => response.on('close', resolve).write('first')
  })
  let ended = false
  void stream({ ...post(), useSystemProxy }, app, (requestId) =>
    app.send('ApiProxy.abortStream', { requestId }),
  ).then(() => {
    ended = true
  })
  await hungUp
  answer = (_request, response) => response.end()
  await stream(post())
  expect(ended).toBe(false)
})

test.each([
  ['there', () => app, () => post()],
  ['at the proxy that Node was told to use', () => proxied, () => post('http://model.test/')],
])('a connection that was closed meanwhile is opened again, %s', async (_name, host, request) => {
  const sockets = new WeakSet<object>()
  answer = (request, response) => {
    if (sockets.has(request.socket)) request.socket.resetAndDestroy()
    else response.end('fresh')
    sockets.add(request.socket)
  }
  for (let time = 0; time < 3; time++)
    expect(await host().invoke('ApiProxy.request', request())).toEqual({ statusCode: 200, body: 'fresh' })
})

testOnLinux('the system proxy is asked for http and https, unless the settings leave it out', async () => {
  answer = ({ headers }, response) =>
    response.end(`for ${headers.host}, ${headers['x-one']}, ${headers.authorization}`)
  const securePort = (secureServer.address() as AddressInfo).port
  const ask = (url: string) =>
    stream({
      ...post(url),
      headers: { empty: '', broken: 'a\nb', 'X-One': 'a', 'x-one': 'b' },
      useSystemProxy: true,
    })
  const plain = `http://model.test:${port}/v1?a=1`
  const withLogin = plain.replace('//', '//ada:a%20b@')
  const secure = `https://model.test:${securePort}/`
  const end = { streamEnd: {} }
  expect(await ask(withLogin)).toEqual([
    { streamChunk: { data: `for model.test:${port}, b, Basic ${btoa('ada:a b')}` } },
    end,
  ])
  expect(await ask(secure)).toEqual([
    { streamChunk: { data: `for model.test:${securePort}, b, undefined` } },
    end,
  ])
  expect(await ask(`http://direct.test:${port}/`)).toEqual([
    { streamError: { error: expect.stringContaining('ENOTFOUND'), words: { reason: 'unreachable' } } },
  ])
  // The second CONNECT is another attempt, with the system's certificates: only they prove who this server is.
  const connect = `CONNECT model.test:${securePort}`
  expect(proxy.asked).toEqual([`POST ${plain}`, connect, connect])
})

test('no credential that a server repeats leaves the host, be it for the log or for the page', async () => {
  answer = (request, response) => {
    response.writeHead(401).end(`Wrong key: ${request.headers.authorization}, ${request.url}`)
  }
  const address = `http://name:sk-secret-in-user@127.0.0.1:${port}/v1?key=sk-secret-in-query`
  const told = [
    await stream(post(address)),
    await stream({ ...post(address), useSystemProxy: true }),
    await app.invoke('ApiProxy.request', post(address)),
  ]
  expect(JSON.stringify(told)).toContain('Wrong key: Bearer ***')
  expect(JSON.stringify(told)).not.toMatch(/secret/)
  expect(app.log()).toContain(`POST http://127.0.0.1:${port}/v1?key=***`)
  expect(app.log()).toContain('HTTP 401: Wrong key: Bearer ***')
  expect(app.log()).not.toMatch(/secret/)
})

test('nor does one in a failure that comes within a stream; what a model writes stays as it is', async () => {
  const events = [
    { error: { message: 'Wrong key: sk-secret-in-header' } },
    { text: '{"error": {"key": "sk-secret-in-header"}}' },
  ].map((event) => `data: ${JSON.stringify(event)}\n\n`)
  for (const [index, event] of events.entries()) {
    answer = (_request, response) => response.end(event)
    const data = index ? event : event.replace('sk-secret-in-header', '***')
    expect(await stream(post())).toEqual([{ streamChunk: { data } }, { streamEnd: {} }])
  }
})

test('a page that goes hangs up on every server', async () => {
  const hungUp = new Promise((resolve) => {
    answer = (_request, response) => {
      response.once('close', resolve)
      response.write('data: …')
    }
  })
  const arrived = new Promise((resolve) => app.on('ApiProxy.streamChunk', resolve))
  app.send('ApiProxy.startStream', { ...post(), requestId: 'left' })
  await arrived
  const nextPage = connect(app.address)
  await hungUp
  nextPage.close()
})

test('a page that hangs holds the model server up, not the memory of the host', async () => {
  const megabyte = 'x'.repeat(1024 ** 2)
  let written = 0
  const hungUp = new Promise((resolve) => {
    answer = async (_request, response) => {
      response.once('close', resolve)
      while (!response.destroyed) {
        written++
        if (!response.write(megabyte)) await once(response, 'drain')
      }
    }
  })
  const page = await openRawPage(app.address)
  page.pause()
  const say = (name: string, args: object) => page.send(JSON.stringify({ value: { name, args } }))
  say('ApiProxy.startStream', { ...post(), requestId: 'flood' })
  let before = -1
  while (before < written || !written) {
    before = written
    await new Promise((resolve) => setTimeout(resolve, 500))
  }
  expect(written).toBeLessThan(50)
  say('ApiProxy.abortStream', { requestId: 'flood' })
  await hungUp
  page.terminate()
})
