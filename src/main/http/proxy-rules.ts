/** Which proxy an address takes, and how the systems write down their settings for it. */
import { BlockList, isIP } from 'node:net'

export interface ProxySettings {
  /** Proxies by the scheme of the address; `socks` serves the schemes that have none of their own. */
  http?: string
  https?: string
  socks?: string
  /** Hosts reached without a proxy: names or addresses with `*`, ranges such as `10.0.0.0/8`, `<local>`. */
  bypass: string[]
}

export function proxyFor(address: URL, settings: ProxySettings): string | undefined {
  const proxy = (address.protocol === 'https:' ? settings.https : settings.http) ?? settings.socks
  const host = address.hostname.replace(/^\[|\]$|\.$/g, '').toLowerCase()
  const port = address.port || (address.protocol === 'https:' ? '443' : '80')
  // A proxy is somewhere else, and "localhost" would mean that other machine there.
  if (!proxy || /^(.+\.)?localhost$|^127\.|^::1$/.test(host)) return undefined
  return settings.bypass.some((pattern) => matches(pattern.toLowerCase(), host, port)) ? undefined : proxy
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
    // Here a name stands for everything below it as well.
    .flatMap((entry) => {
      const name = entry.replace(/^\*?\./, '')
      return isIP(name) || name.includes('/') || name === '*' ? [name] : [name, `*.${name}`]
    })
  return { http: http && withScheme(http), https: https && withScheme(https), bypass }
}

/** The output of `scutil --proxy`. */
export function readMacSettings(output: string): ProxySettings {
  const values = Object.fromEntries(
    [...output.matchAll(/^\s*(\w+) : (.*)$/gm)].map(([, key, value]) => [key, value?.trim()]),
  )
  const proxy = (kind: string, scheme: string) =>
    values[`${kind}Enable`] === '1' && values[`${kind}Proxy`]
      ? `${scheme}://${values[`${kind}Proxy`]}:${values[`${kind}Port`]}`
      : undefined
  const exceptions = output.match(/ExceptionsList : <array> \{([^}]*)\}/)?.[1] ?? ''
  const bypass = [...exceptions.matchAll(/^\s*\d+ : (.*)$/gm)].map(([, entry = '']) => entry.trim())
  if (values.ExcludeSimpleHostnames === '1') bypass.push('<local>')
  return {
    http: proxy('HTTP', 'http'),
    https: proxy('HTTPS', 'http'),
    socks: proxy('SOCKS', 'socks5'),
    bypass,
  }
}

/** The output of `reg query` for the user's Internet Settings. */
export function readWindowsSettings(output: string): ProxySettings {
  const value = (name: string) =>
    output.match(new RegExp(`^\\s+${name}\\s+REG_\\w+\\s+(.*)$`, 'm'))?.[1]?.trim()
  const server = value('ProxyServer')
  if (Number(value('ProxyEnable')) !== 1 || !server) return { bypass: [] }
  const bypass = (value('ProxyOverride') ?? '').split(';').filter(Boolean)
  if (!server.includes('=')) return { http: withScheme(server), https: withScheme(server), bypass }
  const servers = Object.fromEntries(server.split(';').map((entry) => entry.trim().split('=')))
  return {
    http: servers.http && withScheme(servers.http),
    https: servers.https && withScheme(servers.https),
    socks: servers.socks && withScheme(servers.socks, 'socks5'),
    bypass,
  }
}

/** The output of `gsettings list-recursively org.gnome.system.proxy`. */
export function readGnomeSettings(output: string): ProxySettings {
  const value = (name: string) =>
    output.match(new RegExp(`^org\\.gnome\\.system\\.proxy${name} (.*)$`, 'm'))?.[1]?.replace(/^'|'$/g, '')
  if (value(' mode') !== 'manual') return { bypass: [] }
  const proxy = (kind: string, scheme: string) =>
    value(`.${kind} host`) && Number(value(`.${kind} port`))
      ? `${scheme}://${value(`.${kind} host`)}:${value(`.${kind} port`)}`
      : undefined
  return {
    http: proxy('http', 'http'),
    https: proxy('https', 'http'),
    socks: proxy('socks', 'socks5'),
    bypass: [...(value(' ignore-hosts') ?? '').matchAll(/'([^']+)'/g)].map(([, entry = '']) => entry),
  }
}

function withScheme(proxy: string, scheme = 'http'): string {
  // The "h" leaves it to the proxy to look names up, which it does here in any case.
  return /^\w+:\/\//.test(proxy) ? proxy.replace(/^socks5h:/, 'socks5:') : `${scheme}://${proxy}`
}
