import { expect, test } from 'vitest'
import { openTunnel } from './tunnel.ts'

test.each(['http', 'socks5'])('a proxy that is switched off is named as the reason: %s', async (scheme) => {
  const target = { host: 'model.test', port: 443 }
  await expect(openTunnel(`${scheme}://127.0.0.1:1`, target, AbortSignal.timeout(5000))).rejects.toThrow(
    'The proxy 127.0.0.1:1 does not connect to model.test:443: connect ECONNREFUSED',
  )
})
