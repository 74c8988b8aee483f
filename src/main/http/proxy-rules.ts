/** Which proxy an address takes, and how the systems write down their settings for it. */
import { BlockList, isIP } from 'node:net'

export interface ProxySettings {
  /** Proxies by the scheme of the address; `socks` serves the schemes that have none of their own. */
  http?: string
  https?: string
  socks?: string
  /** Hosts reached without a proxy: names or addresses with `*`, ranges such as `10.0.0.0/8`, `<local>`. */
  bypass: string[]
  /** The proxy is only for the hosts in `bypass`. */
  isReversed?: boolean
  /** The proxy is chosen by a script, which is not run here. */
  isScripted?: boolean
}

export function proxyFor(address: URL, settings: ProxySettings): string | undefined {
  const proxy = (address.protocol === 'https:' ? settings.https : settings.http) ?? settings.socks
  const host = address.hostname.replace(/^\[|\]$|\.$/g, '').toLowerCase()
  const port = address.port || (address.protocol === 'https:' ? '443' : '80')
  // A proxy is somewhere else, and "localhost" would mean that other machine there.
  if (!proxy || /^(.+\.)?localhost$|^127\.|^::1$/.test(host)) return undefined
  const isNamed = settings.bypass.some((pattern) => matches(pattern.toLowerCase(), host, port))
  return isNamed === Boolean(settings.isReversed) ? proxy : undefined
}

function matches(pattern: string, host: string, port: string): boolean {
  if (pattern === '<local>') return !host.includes('.') && !isIP(host)
  const range = pattern.match(/^([\d.]+|[\da-f:]+)\/(\d+)$/)
  if (range) return isInRange(host, range[1] ?? '', Number(range[2]))
  const [, name = pattern, only = port] = pattern.match(/^(\[.+\]|[^:]+):(\d+)$/) ?? []
  const expression = name
    .replace(/^\[|\]$/g, '')
    .split('*')
    .map(RegExp.escape)
    .join('.*')
  return only === port && new RegExp(`^${expression}$`).test(host)
}

function isInRange(host: string, network: string, bits: number): boolean {
  const family = isIP(host) === 6 ? 'ipv6' : 'ipv4'
  // macOS shortens 169.254.0.0/16 to 169.254/16.
  const start = network.includes(':') ? network : [...network.split('.'), '0', '0', '0'].slice(0, 4).join('.')
  if (!isIP(host) || isIP(start) !== isIP(host) || bits > (family === 'ipv6' ? 128 : 32)) return false
  const range = new BlockList()
  range.addSubnet(start, bits, family)
  return range.check(host, family)
}

/** Undefined when the environment names no proxy: then the desktop's own settings hold. */
export function readEnvironment(env: NodeJS.ProcessEnv): ProxySettings | undefined {
  const read = (name: string) => env[name] || env[name.toUpperCase()] || undefined
  const all = read('all_proxy')
  const http = read('http_proxy') ?? all
  const https = read('https_proxy') ?? all
  if (!http && !https) return undefined
  const bypass = (read('no_proxy') ?? '')
    .split(/[\s,]+/)
    .filter(Boolean)
    .flatMap(withSubdomains)
  return { http: http && withScheme(http), https: https && withScheme(https), bypass }
}

/** For settings where a name stands for everything below it as well, with a dot or a star in front of it or without. */
export function withSubdomains(entry: string): string[] {
  const name = entry.replace(/^\*?\./, '')
  return isIP(name) || name.includes('/') || name.includes('*') ? [name] : [name, `*.${name}`]
}

export function withScheme(proxy: string, scheme = 'http'): string {
  // The "h" of `socks5h` leaves it to the proxy to look names up, which it does here in any case.
  return /^\w+:\/\//.test(proxy) ? proxy.replace(/^socks5h:/, 'socks5:') : `${scheme}://${proxy}`
}
