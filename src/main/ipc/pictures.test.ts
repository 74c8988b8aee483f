import { createServer } from 'node:http'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ForwardProxy, startProxy } from '#tests/peers/proxy/proxy.ts'
import { type Application, startApplication } from '#tests/support/application.ts'
import { listen, type OpenServer } from '#tests/support/listen.ts'

/**
 * Twelve bytes are as many as the application looks at when an answer does not tell its type.
 */
const BYTES = new Uint8Array([137, 80, 78, 71, 13, 10, 26, 10, 0, 0, 0, 13])
let server: OpenServer
let proxy: ForwardProxy
let app: Application

beforeAll(async () => {
  server = await listen(
    createServer((request, response) => {
      const path = decodeURI(request.url?.replace(/^http:\/\/[^/]*/, '') ?? '')
      if (['/picture', '/图片'].includes(path))
        response.writeHead(200, { 'Content-Type': 'IMAGE/png; x=y' }).end(BYTES)
      else if (path === '/untold') response.end(BYTES)
      else if (path === '/program')
        response.writeHead(200, { 'Content-Type': 'binary/octet-stream' }).end('MZ')
      else if (path === '/page') response.writeHead(200, { 'Content-Type': 'text/html' }).end('<script>')
      // Some servers redirect to an address whose letters are not encoded.
      else if (path === '/moved')
        response.writeHead(302, { Location: Buffer.from('/图片').toString('latin1') }).end()
      else if (path === '/inwards') response.writeHead(302, { Location: `${server.address}/picture` }).end()
      else if (path === '/round') response.writeHead(302, { Location: '/round' }).end()
      else if (path === '/file') response.writeHead(302, { Location: 'file:///etc/passwd' }).end()
      else if (path === '/large') {
        response.writeHead(200, { 'Content-Type': 'image/png' })
        // One megabyte above the limit of 20 MB.
        response.end(Buffer.alloc(21 * 1024 * 1024))
      } else response.writeHead(404).end()
    }),
  )
  proxy = await startProxy({})
  app = await startApplication({ env: { http_proxy: proxy.address, no_proxy: '127.0.0.1' } })
})
afterAll(() => Promise.all([app.close(), proxy.close(), server.close()]))

// The program and the page fail at different points: `binary/octet-stream` counts as an untold
// type, so its bytes are fetched and decide, while `text/html` is refused by its type.
test.each([
  ['a picture', '/picture', { data: BYTES, mediaType: 'image/png' }],
  ['a picture that has moved', '/moved', { data: BYTES, mediaType: 'image/png' }],
  ['a picture without a type', '/untold', { data: BYTES, mediaType: 'image/png' }],
  ['a program', '/program', { error: 'There is no picture at this address.' }],
  ['a page', '/page', { error: 'There is no picture at this address.' }],
  ['nothing', '/nothing', { error: 'The server answered with status 404.' }],
  ['a circle', '/round', { error: expect.stringContaining('without an end') }],
  ['a way to a file', '/file', { error: expect.stringContaining('http and https') }],
  ['a flood', '/large', { error: 'The answer is larger than 20 MB.' }],
])('%s', async (_name, path, answer) => {
  expect(await app.invoke('PictureService.fetchPicture', { url: server.address + path })).toEqual(answer)
})

test('a server outside gives its own pictures, and no way into the network of the user', async () => {
  // Only the host's name changes and the port stays, so the same paths answer.
  const outside = server.address.replace('127.0.0.1', 'pictures.test')
  const fetchPicture = (path: string) => app.invoke('PictureService.fetchPicture', { url: outside + path })
  expect(await fetchPicture('/moved')).toEqual({ data: BYTES, mediaType: 'image/png' })
  // The redirect leads to 127.0.0.1. The tests above may fetch from there because the user's
  // address names it, but a server outside may not send the application there.
  expect(await fetchPicture('/inwards')).toEqual({ error: expect.stringContaining('your own network') })
})
