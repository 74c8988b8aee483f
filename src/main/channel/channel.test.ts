/*
 * Tries the channel and the page server over real connections, with host and pages in one process.
 * Each test gets a new channel, server and directory, offers the services it needs with
 * `channel.serve`, and then acts through one or more clients. What happens at the other end of a
 * connection takes a moment, so the tests wait for a status or poll for a result before they go
 * on. The last ones speak to the page server directly, without a client.
 */
import { once } from 'node:events'
import { existsSync, readdirSync, readlinkSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { type AddressInfo, createConnection } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WebSocketServer } from 'ws'
import { type ChannelClient, type ChannelStatus, createChannelClient } from '#shared/channel/client.ts'
import { connect } from '#tests/support/application.ts'
import { SOON } from '#tests/support/soon.ts'
import { type Channel, createChannel } from './channel.ts'
import { type PageServer, startPageServer } from './server.ts'

let channel: Channel
let server: PageServer
let directory: string
/**
 * Tests put their clients here, so that `afterEach` closes them even when a test fails halfway.
 */
const clients: ChannelClient[] = []

const openPage = () => {
  const client = connect(server.address)
  clients.push(client)
  return client
}

/**
 * Resolves when the status is first reported. It never rejects, so a status that does not come
 * shows as a timeout of the test.
 */
const reached = (client: ChannelClient, wanted: ChannelStatus) =>
  new Promise<void>((resolve) => client.onStatus((status) => status === wanted && resolve()))

beforeEach(async () => {
  directory = await mkdtemp(join(tmpdir(), 'zenthari-channel-'))
  await writeFile(join(directory, 'index.html'), '<title>page</title>')
  const created = createChannel()
  channel = created
  server = await startPageServer(created, { page: { directory }, dataDir: directory })
})
afterEach(async () => {
  // `splice(0)` empties the shared list as well, so the next test begins without these clients.
  for (const client of clients.splice(0)) client.close()
  server.close()
  await rm(directory, { recursive: true })
})

test('a large answer arrives whole', async () => {
  // Twelve characters 700,000 times make 8.4 million, or 11.2 million bytes in UTF-8. The
  // characters of several bytes would show a cut in the wrong place.
  const content = '漢字 and text\n'.repeat(700_000)
  channel.serve('PromptLibrary', { listPrompts: () => [], loadPrompt: async () => ({ content }) })
  const answer = await openPage().invoke('PromptLibrary.loadPrompt', { name: 'long' })
  // Compared outside of `expect`, so that a failure does not print millions of characters.
  expect('content' in answer && answer.content === content).toBe(true)
})

test('a service that is not there and a handler that fails are told apart by their codes', async () => {
  channel.serve('AppInfo', {
    ping: () => undefined,
    getHomeDir: () => {
      throw Object.assign(new Error('no home'), { code: 'ENOENT' })
    },
  })
  const page = openPage()
  await expect(page.invoke('AppInfo.getHomeDir')).rejects.toMatchObject({
    message: 'no home',
    code: 'ENOENT',
  })
  await expect(page.invoke('FsService.listDir', { path: '/' })).rejects.toMatchObject({
    message: 'The host has no service FsService.',
    code: 'NO_SERVICE',
  })
  // Every object inherits `toString`, so a plain lookup would find a function here. The host
  // accepts only an operation that the service itself has.
  await expect(page.invoke('AppInfo.toString' as 'AppInfo.ping')).rejects.toMatchObject({
    code: 'NO_OPERATION',
  })
})

test('a request that is cancelled, or whose page leaves, stops at the host', async () => {
  const stopped: string[] = []
  const started = new Set<string>()
  channel.serve('PromptLibrary', {
    listPrompts: () => [],
    loadPrompt: ({ name }, signal) =>
      new Promise((_, reject) => {
        started.add(name)
        signal.addEventListener('abort', () => {
          stopped.push(name)
          reject(signal.reason)
        })
      }),
  })
  const page = openPage()
  const abort = new AbortController()
  const cancelled = page.invoke('PromptLibrary.loadPrompt', { name: 'cancelled' }, abort.signal)
  const left = page.invoke('PromptLibrary.loadPrompt', { name: 'left' })
  // Both handlers must have begun: a listener that is added to a signal already aborted is not
  // called, and `stopped` would stay empty.
  await vi.waitFor(() => expect(started.size).toBe(2), SOON)
  abort.abort()
  await expect(cancelled).rejects.toMatchObject({ name: 'AbortError' })
  await vi.waitFor(() => expect(stopped).toEqual(['cancelled']), SOON)
  // The signal is aborted before the request is made. `AppInfo` is not served in this test, so a
  // request that got to the host would fail with `NO_SERVICE` instead.
  await expect(page.invoke('AppInfo.ping', undefined, abort.signal)).rejects.toThrow('cancelled')
  page.close()
  await expect(left).rejects.toMatchObject({ code: 'CONNECTION_LOST' })
  // Closing the page aborts what still runs for it. The cancelled request is over by then and is
  // not noted twice.
  await vi.waitFor(() => expect(stopped).toEqual(['cancelled', 'left']), SOON)
})

test('events that occur while the page reloads reach it afterwards, once and in order', async () => {
  const before = openPage()
  await reached(before, 'open')
  const seen = new Promise((resolve) => before.on('NotifyService.sessionMessage', resolve))
  channel.emit('NotifyService.sessionMessage', { sessionId: 's', title: 'seen', body: '' })
  // This event must have arrived before the page closes, since the test expects it not to be sent
  // again.
  await seen
  before.close()
  // The host learns of the closing a little later. Until then, an event would still count as sent
  // to the old page. Here that page leaves at sequence 1, so the next one is sent 2 and 3.
  while (channel.hasPage()) await new Promise((resolve) => setTimeout(resolve, 1))
  for (const title of ['first', 'second'])
    channel.emit('NotifyService.sessionMessage', { sessionId: 's', title, body: '' })

  const titles: string[] = []
  const after = openPage()
  await reached(after, 'open')
  await new Promise<void>((resolve) => {
    after.on('NotifyService.sessionMessage', ({ title }) => {
      titles.push(title)
      if (title === 'third') resolve()
    })
    // Sent last, it marks the end: as events keep their order, one that came twice would already
    // stand in `titles`.
    channel.emit('NotifyService.sessionMessage', { sessionId: 's', title: 'third', body: '' })
  })
  expect(titles).toEqual(['first', 'second', 'third'])
})

test('a second page takes over and the first one rests', async () => {
  channel.serve('AppInfo', { ping: () => undefined, getHomeDir: () => '/home' })
  const first = openPage()
  await reached(first, 'open')
  const second = openPage()
  // No work was noted in the first page, so the second one gets in without asking.
  await reached(first, 'replaced')
  expect(await second.invoke('AppInfo.getHomeDir')).toBe('/home')
  await expect(first.invoke('AppInfo.getHomeDir')).rejects.toMatchObject({ code: 'CONNECTION_LOST' })
})

test('a window at work is left to its user, and comes back to its own place unasked', async () => {
  channel.serve('AppInfo', { ping: () => undefined, getHomeDir: () => '/home' })
  const { host, hash, origin } = new URL(server.address)
  // The name of the window whose new connections go to port 1, where nothing is expected to
  // listen, as if its machine slept.
  let asleep = ''
  const openWindow = (name: string) => {
    const sockets: WebSocket[] = []
    const client = createChannelClient({
      open() {
        const address = name === asleep ? '127.0.0.1:1' : host
        // Outside a browser, the origin has to be set by hand. Node's `WebSocket` takes such
        // options in place of the protocols, which its type does not tell, hence the cast.
        const socket = new WebSocket(`ws://${address}`, { headers: { origin } } as unknown as string[])
        sockets.push(socket)
        return socket
      },
      getKey: () => hash.slice('#key='.length),
      getWindow: () => name,
    })
    clients.push(client)
    // `home` is asked for at once and stays open while the window is refused, so its answer proves
    // that the window got in later.
    return { ...client, home: client.invoke('AppInfo.getHomeDir'), sockets }
  }
  const atWork = { names: 'an agent', language: 'en' }
  const first = openWindow('first')
  await first.home
  channel.noteWork(atWork)
  const second = openWindow('second')
  await reached(second, 'occupied')
  expect(second.getWorkElsewhere()).toEqual(atWork)

  // The first window is loaded again, while a tunnel still holds its last connection open.
  const reloaded = openWindow('first')
  await reloaded.home
  // The host forgets the work whenever a page leaves or is replaced, so it has to be noted again
  // after each change of windows.
  channel.noteWork(atWork)
  second.takeOver()
  expect(await second.home).toBe('/home')
  await reached(reloaded, 'replaced')

  // The second window's machine sleeps meanwhile, and finds its place taken when it wakes up.
  channel.noteWork(atWork)
  const third = openWindow('third')
  await reached(third, 'occupied')
  asleep = 'second'
  second.sockets.at(-1)?.close()
  await reached(second, 'connecting')
  third.takeOver()
  await third.home
  channel.noteWork(atWork)
  asleep = ''
  // The third window is at work and keeps its place, so the second must end as replaced instead of
  // pushing in again.
  await reached(second, 'replaced')
})

// Each case changes one thing and leaves the rest right, so that the refusal can be traced to it.
test.each<[string, { key?: string; origin?: string; firstWords?: string }]>([
  ['with another key', { key: 'x'.repeat(32) }],
  ['without a key', { key: '' }],
  ['from another origin', { origin: 'http://evil.example' }],
  ['that talks of something else', { firstWords: '{"value":{"id":1,"name":"AppInfo.ping"}}' }],
  ['that says too much', { firstWords: `{"nonce":"${'x'.repeat(1_000_000)}"}` }],
])('a connection %s is refused', async (_name, { key, origin, firstWords }) => {
  const ping = vi.fn()
  channel.serve('AppInfo', { ping, getHomeDir: () => '' })
  const { host, hash, origin: own } = new URL(server.address)
  const options = { headers: { origin: origin ?? own } } as unknown as string[]
  const refused = Promise.withResolvers<void>()
  const page = createChannelClient({
    open() {
      const socket = new WebSocket(`ws://${host}`, options)
      // Added before the client gets the socket, so these words go out ahead of its own greeting.
      if (firstWords) socket.addEventListener('open', () => socket.send(firstWords))
      socket.addEventListener('close', () => refused.resolve())
      return socket
    },
    // `??` keeps the empty key of the second case, where `||` would put the right one in its
    // place.
    getKey: () => key ?? hash.slice('#key='.length),
  })
  clients.push(page)
  page.send('AppInfo.ping')
  await refused.promise
  expect(ping).not.toHaveBeenCalled()
})

test('whoever listens in place of the host learns nothing but a random number', async () => {
  const heard: string[] = []
  const impostor = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  await once(impostor, 'listening')
  impostor.on('connection', (socket) => {
    socket.on('message', (data) => {
      heard.push(String(data))
      // The impostor does not know the key, so all it can do is send the page's own words back.
      socket.send(JSON.stringify({ ...JSON.parse(String(data)), proof: '' }))
    })
  })
  const { port } = impostor.address() as AddressInfo
  const key = 'the-key-of-the-window'
  const page = createChannelClient({ open: () => new WebSocket(`ws://127.0.0.1:${port}`), getKey: () => key })
  clients.push(page)
  page.send('SecretStore.set', { owner: 'provider', field: 'apiKey', value: 'secret' })
  // The page tries again after each refusal, so more than two messages cover several connections.
  await vi.waitFor(() => expect(heard.length).toBeGreaterThan(2), SOON)
  // `toEqual` allows no further field, so a proof or the secret itself would fail here. A nonce of
  // 24 random bytes has 32 characters in base64.
  for (const words of heard) expect(JSON.parse(words)).toEqual({ nonce: expect.stringMatching(/^.{32}$/) })
  impostor.close()
})

test('the page server answers its own files alone', async () => {
  const page = await fetch(server.origin)
  expect(await page.text()).toBe('<title>page</title>')
  expect(page.headers.get('content-security-policy')).toContain("script-src 'self'")
  // Without this header, any page on the web could tell that the application runs.
  expect(page.headers.get('cross-origin-resource-policy')).toBe('same-origin')
  // `/%` is a broken escape that cannot be decoded, and has to end in a 404 like a file that does
  // not exist.
  for (const path of ['/../../etc/passwd', '/%2e%2e/%2e%2e/etc/passwd', '/missing.js', '/%']) {
    expect((await fetch(server.origin + path)).status, path).toBe(404)
  }
})

// Linux lists the open files of a process under `/proc/self/fd`. The server runs in the process of
// the test, so its files appear there.
test.runIf(process.platform === 'linux')(
  'a page that hangs up before or in the middle of a file leaves it closed',
  async () => {
    const path = join(directory, 'large.js')
    // Large enough that the file is still being read when the answer begins, which the first check
    // of `isOpen` relies on.
    await writeFile(path, Buffer.alloc(50_000_000))
    const answer = await fetch(`${server.origin}/large.js`)
    const isOpen = () =>
      readdirSync('/proc/self/fd').some((id) => {
        // `readdirSync` also lists the descriptor that it has opened itself, which is closed by now.
        const name = `/proc/self/fd/${id}`
        return existsSync(name) && readlinkSync(name) === path
      })
    expect(isOpen()).toBe(true)
    await answer.body?.cancel()
    await expect.poll(isOpen, SOON).toBe(false)

    const { host, hostname, port } = new URL(server.origin)
    // The moment of hanging up varies from one connection to the next, so a hundred of them are
    // likely to meet the server both before and after it opens the file.
    for (let count = 0; count < 100; count++) {
      const socket = createConnection(Number(port), hostname)
      socket.write(`GET /large.js HTTP/1.1\r\nHost: ${host}\r\n\r\n`, () => socket.destroy())
      await once(socket, 'close')
    }
    await expect.poll(isOpen, SOON).toBe(false)
  },
)
