/** Whether an address is on this machine or in the user's own network. */
import { type LookupAddress, lookup as lookUp } from 'node:dns'
import { lookup } from 'node:dns/promises'
import { BlockList, isIP, isIPv6, type LookupFunction } from 'node:net'

const INTERNAL = new BlockList()
for (const range of [
  ...['0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12'],
  ...['192.168.0.0/16', '::/127', 'fc00::/7', 'fe80::/10'],
]) {
  const [address = '', bits] = range.split('/')
  INTERNAL.addSubnet(address, Number(bits), isIPv6(address) ? 'ipv6' : 'ipv4')
}

/** Names that only a proxy can resolve count as outside. */
export async function isInternal({ hostname }: URL): Promise<boolean> {
  const found = await lookup(hostname.replace(/^\[|\]$/g, ''), { all: true }).catch(() => [])
  return found.some(isInside)
}

/** Endings that nobody outside can own: those of RFC 6761 and 6762, and of RFC 8375. */
const OWN_ENDING = /(^|\.)(localhost|local|intranet|internal|private|corp|home|lan|home\.arpa)$/

/**
 * Whether a name shows to whoever reads it that it may lie in his own network: it is a number, has no dot, or an ending for
 * such networks. What any other name means is up to its owner.
 */
export function isOwnName({ hostname }: URL): boolean {
  const name = hostname.replace(/\.$/, '')
  return isIP(name) > 0 || !name.includes('.') || OWN_ENDING.test(name)
}

const isInside = ({ address, family }: LookupAddress) =>
  INTERNAL.check(address, family === 6 ? 'ipv6' : 'ipv4')

/**
 * Fails for a name that leads inside. Checked with each connection, since whoever owns a name may let it mean another
 * address each time that it is looked up.
 */
export const lookUpOutside: LookupFunction = (hostname, options, answer) =>
  lookUp(hostname, { ...options, all: true }, (error, found) => {
    const [first] = found ?? []
    if (error || !first) answer(error, '')
    else if (found.some(isInside)) answer(new Error(`${hostname} lies within the own network.`), '')
    else if (options.all) answer(null, found)
    else answer(null, first.address, first.family)
  })
