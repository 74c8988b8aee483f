import { isIPv6 } from 'node:net'
import type { NetworkInterfaceInfo } from 'node:os'
import { expect, test } from 'vitest'
import { findPublic } from './public-address.ts'

const toAddress = (address: string) => ({ address, family: isIPv6(address) ? 6 : 4 })
const interfaces = {
  lan: ['93.184.216.5/24', '2003:e5:1::5/64'].map((cidr) => ({ cidr }) as NetworkInterfaceInfo),
  tunnel: [{ cidr: '198.18.0.1/16' } as NetworkInterfaceInfo],
}

/** Whether a host is open when its name leads to these addresses, and every other name to `other`. */
const isOpen = (addresses: string[], other = '23.192.228.80', host = 'files.example') =>
  findPublic(host, {
    resolve: async (name) => (name === host ? addresses : [other]).map(toAddress),
    interfaces,
  }).then(Boolean)

test.each([
  [
    'what is given out to anybody',
    ['8.8.8.8', '2606:4700::1111', '64:ff9b::808:808', '::ffff:8.8.8.8'],
    true,
  ],
  [
    'what has another purpose',
    [
      ...['0.0.0.0', '10.1.2.3', '100.64.0.1', '127.0.0.1', '169.254.169.254', '172.31.0.1', '192.0.0.8'],
      ...['192.0.2.2', '192.168.0.1', '198.51.100.1', '203.0.113.1', '224.0.0.251', '255.255.255.255'],
      ...[
        '::',
        '::1',
        '::7f00:1',
        'fc00::1',
        'fe80::1',
        'fec0::1',
        'ff02::1',
        '100::1',
        '2001::1',
        '2001:db8::1',
      ],
    ],
    false,
  ],
  [
    'the same in another form',
    ['::ffff:10.0.0.1', '64:ff9b::7f00:1', '64:ff9b::c0a8:1', '64:ff9b:1::a00:1', '2002:7f00:1::'],
    false,
  ],
  ['the networks of this machine', ['93.184.216.99', '64:ff9b::5db8:d863', '2003:e5:1::1'], false],
])('%s: open to the people of a chat is %j', async (_, addresses, expected) => {
  const found = await Promise.all(addresses.map(async (address) => [address, await isOpen([address])]))
  expect(found).toEqual(addresses.map((address) => [address, expected]))
})

test('addresses that a proxy or VPN makes up are taken where it answers so for every name', async () => {
  const madeUp = '198.18.3.4'
  expect(await isOpen([madeUp], '198.18.0.9')).toBe(true)
  expect(await isOpen([madeUp])).toBe(false)
  expect(await isOpen([madeUp, '10.0.0.1'], '198.18.0.9')).toBe(false)
  expect(await isOpen([madeUp], '198.18.0.9', madeUp)).toBe(false)
})
