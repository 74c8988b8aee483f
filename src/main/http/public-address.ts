/**
 * Finds addresses that everybody reaches, and from anywhere. The people of a bot's chat get nothing from others: through the
 * bot they would see what only its owner's machine and network show.
 */
import type { LookupAddress } from 'node:dns'
import { lookup } from 'node:dns/promises'
import { BlockList, isIP, isIPv6, type LookupFunction } from 'node:net'
import { networkInterfaces } from 'node:os'

/** Addresses with another purpose, by IANA's registries. Those of IPv6 are only the ones within `GIVEN_OUT`. */
const SPECIAL = [
  ...['0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12'],
  ...['192.0.0.0/24', '192.0.2.0/24', '192.88.99.0/24', '192.168.0.0/16', '198.18.0.0/15'],
  ...['198.51.100.0/24', '203.0.113.0/24', '224.0.0.0/3'],
  ...['2001::/23', '2001:db8::/32', '2002::/16', '3fff::/20'],
]
/** In a network that knows IPv6 alone, this stands before each address of IPv4. */
const TRANSLATED = '64:ff9b::'
const GIVEN_OUT = listRanges(['0.0.0.0/0', '2000::/3'])

/** Some proxies and VPNs answer for every name with an address of their own making, and look it up by themselves. */
const MADE_UP = listRanges(['198.18.0.0/15'])
/** A name that lies outside for certain, and belongs to nobody who could want something. */
const KNOWN_OUTSIDE = 'example.com'

/** Lists the translated addresses of IPv4 as well. Those that are only written as IPv6 `BlockList` knows by itself. */
function listRanges(ranges: string[]): BlockList {
  const list = new BlockList()
  for (const range of ranges) {
    const [address = '', bits] = range.split('/')
    list.addSubnet(address, Number(bits), isIPv6(address) ? 'ipv6' : 'ipv4')
    if (!isIPv6(address)) list.addSubnet(TRANSLATED + address, 96 + Number(bits), 'ipv6')
  }
  return list
}

const isIn = (list: BlockList, { address, family }: LookupAddress) =>
  list.check(address, family === 6 ? 'ipv6' : 'ipv4')

/** The addresses of a host; undefined when one of them is not for everybody. */
export async function findPublic(
  host: string,
  { resolve = (name: string) => lookup(name, { all: true }), interfaces = networkInterfaces() } = {},
): Promise<LookupAddress[] | undefined> {
  const found = await resolve(host)
  const own = Object.values(interfaces).flatMap(
    (addresses) => addresses?.flatMap(({ cidr }) => cidr ?? []) ?? [],
  )
  const closed = listRanges([...SPECIAL, ...own])
  const isMadeUp = (address: LookupAddress) => isIn(MADE_UP, address)
  const isPublic = found
    .filter((address) => !isMadeUp(address))
    .every((address) => isIn(GIVEN_OUT, address) && !isIn(closed, address))
  const isMeant = async () => !isIP(host) && (await resolve(KNOWN_OUTSIDE)).some(isMadeUp)
  return isPublic && (!found.some(isMadeUp) || (await isMeant())) ? found : undefined
}

/**
 * Fails for a name that leads inside. Checked with each connection, since whoever owns a name may let it mean another
 * address each time that it is looked up.
 */
export const lookUpPublic: LookupFunction = (host, { all }, answer) => {
  findPublic(host).then(
    (found) => {
      const [first] = found ?? []
      if (!found || !first) answer(new Error(`${host} lies within the own network.`), '')
      else if (all) answer(null, found)
      else answer(null, first.address, first.family)
    },
    (error) => answer(error, ''),
  )
}
