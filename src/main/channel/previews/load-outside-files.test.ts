/*
 * Checks that a name leading into the own network is loaded from only when a certificate vouches
 * for it. Two local servers, one plain and one with TLS, record each request in `visits`, while
 * the mocked lookups send every name to 127.0.0.1. One load has to succeed and three to fail, and
 * the recorded visits then tell which of them got as far as a request.
 */
import dns from 'node:dns'
import dnsPromises from 'node:dns/promises'
import { readFileSync } from 'node:fs'
import { createServer, type RequestListener } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import { syncBuiltinESMExports } from 'node:module'
import type { AddressInfo } from 'node:net'
import tls from 'node:tls'
import { expect, onTestFinished, test, vi } from 'vitest'
import { loadOutsideFiles } from './load-outside-files.ts'

test('a name from outside leads into the own network only where a certificate proves it', async () => {
  const pem = readFileSync(new URL('../../../../tests/peers/proxy/model.test.pem', import.meta.url), 'utf8')
  const visits: string[] = []
  const answer: RequestListener = ({ headers, url }, response) => {
    visits.push(`${headers.host?.split(':')[0]}${url}`)
    if (url === '/away') response.writeHead(302, { Location: `http://127.0.0.1:${port}/router` })
    response.end()
  }
  const servers = [createServer(answer), createSecureServer({ key: pem, cert: pem }, answer)]
  // Port 0 lets the system pick free ports. `answer` reads `port` only once a request arrives,
  // when it has been set.
  const [port, securePort] = await Promise.all(
    servers.map(async (server) => {
      await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
      return (server.address() as AddressInfo).port
    }),
  )
  // Every host name leads to this machine here, as the owner of a name or a company's name server could arrange it.
  const here = { address: '127.0.0.1', family: 4 }
  vi.spyOn(dnsPromises, 'lookup').mockResolvedValue([here] as never)
  // Callers that pass `all` expect a list, others the address and its family as separate
  // arguments.
  const lookUp = (_name: string, { all }: dns.LookupOptions, found: (...answer: unknown[]) => void) =>
    all ? found(null, [here]) : found(null, here.address, here.family)
  vi.spyOn(dns, 'lookup').mockImplementation(lookUp as never)
  // Carries the mocks over to modules that import `lookup` by name, which would otherwise keep the
  // real function.
  syncBuiltinESMExports()
  const trusted = tls.getCACertificates('default')
  tls.setDefaultCACertificates([...trusted, pem])
  onTestFinished(() => {
    vi.restoreAllMocks()
    syncBuiltinESMExports()
    tls.setDefaultCACertificates(trusted)
    for (const server of servers) server.close()
  })

  const load = (address: string) => loadOutsideFiles([address], new AbortController().signal)
  await load(`https://model.test:${securePort}/style.css`)
  for (const address of [
    `https://other.test:${securePort}/style.css`,
    `http://model.test:${port}/reboot`,
    `https://model.test:${securePort}/away`,
  ])
    await expect(load(address)).rejects.toThrow()
  // Neither other.test nor plain http gets as far as a request, and /away is asked for once, but
  // its redirect to /router is not followed.
  expect(visits).toEqual(['model.test/style.css', 'model.test/away'])
})
