/*
 * Connects servers that are bound to fail, through the real service calls, and checks which
 * sentence the failure is explained with. The causes are made locally: a program that prints an
 * error and ends, a small web server that refuses, and addresses that cannot be used.
 */
import { createServer } from 'node:http'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Failed } from '#shared/answers.ts'
import type { McpServerConfig } from '#shared/services/mcp.ts'
import type { Application } from '#tests/support/application.ts'
import { listen, type OpenServer } from '#tests/support/listen.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

let app: Application
let web: OpenServer
beforeAll(async () => {
  app = await startApplicationForPage()
  // This server knows nothing but `POST /mcp`, and refuses that.
  web = await listen(
    createServer(({ method, url }, response) =>
      response.writeHead(method === 'POST' && url === '/mcp' ? 400 : 404).end('No'),
    ),
  )
})
afterAll(async () => {
  await web.close()
  await app.close()
})

/**
 * Runs Node itself as the server's program, so nothing has to be installed. The text is put
 * between single quotes in the script and must not contain any.
 */
const printing = (text: string): Partial<McpServerConfig> => ({
  command: process.execPath,
  args: ['-e', `console.error('${text}'); process.exitCode = 1`],
})

// The settings are functions because `web.address` exists only after `beforeAll`, while this table
// is built earlier. An empty kind means that no sentence is expected, as for the status 400 at the
// right path.
test.each<[string, () => Partial<McpServerConfig>]>([
  ['packageMissing', () => printing('npm error code E404')],
  ['packageMissing', () => printing('Because fetchh was not found in the package registry')],
  ['wrongPath', () => ({ transport: 'streamable-http', url: web.address })],
  ['wrongPath', () => ({ transport: 'sse', url: web.address })],
  ['', () => ({ transport: 'streamable-http', url: `${web.address}/mcp` })],
  ['badAddress', () => ({ transport: 'sse', url: 'localhost:1/sse' })],
  ['unreachable', () => ({ transport: 'sse', url: 'http://localhost:1/sse' })],
])('%s', async (kind, describe) => {
  const { explainServerFailure } = await import('./explain-server-failure.ts')
  const { texts } = await import('../../../locales/texts.ts')
  const server = { id: 'a', name: 'A', enabled: true, transport: 'stdio', createdAt: 1 } as const
  // The settings of the case come last, so their transport replaces `stdio`.
  await app.invoke('McpService.addServer', { ...server, ...describe() })
  const failed = (await app.invoke('McpService.connectServer', 'a')) as Failed
  // Every case uses the id `a`, so it is removed before the checks, which could end the test
  // early.
  await app.invoke('McpService.removeServer', 'a')
  const { sentence } = explainServerFailure(failed)
  const expected = texts.t(`mcp.failure.${kind as 'refused'}`, { ns: 'settings' })
  expect(sentence).toBe(kind ? expected : undefined)
})
