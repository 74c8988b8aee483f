/** How the systems write down which proxy is to be taken. */
import { isIPv6 } from 'node:net'
import { type ProxySettings, withScheme, withSubdomains } from './proxy-rules.ts'

/** The output of `scutil --proxy`. */
export function readMacSettings(output: string): ProxySettings {
  // Each "Key : value" line becomes a field, so `HTTPEnable : 1` is read as the text "1", not a
  // number.
  const values = Object.fromEntries(
    [...output.matchAll(/^\s*(\w+) : (.*)$/gm)].map(([, key, value]) => [key, value?.trim()]),
  )
  const proxy = (kind: string, scheme: string) =>
    values[`${kind}Enable`] === '1' && values[`${kind}Proxy`]
      ? `${scheme}://${values[`${kind}Proxy`]}:${values[`${kind}Port`]}`
      : undefined
  const isScripted = values.ProxyAutoConfigEnable === '1' || values.ProxyAutoDiscoveryEnable === '1'
  // The list runs over several lines up to its closing brace; without one, the empty text leaves
  // `bypass` empty.
  const exceptions = output.match(/ExceptionsList : <array> \{([^}]*)\}/)?.[1] ?? ''
  const bypass = [...exceptions.matchAll(/^\s*\d+ : (.*)$/gm)].map(([, entry = '']) => entry.trim())
  if (values.ExcludeSimpleHostnames === '1') bypass.push('<local>')
  return {
    http: proxy('HTTP', 'http'),
    https: proxy('HTTPS', 'http'),
    socks: proxy('SOCKS', 'socks5'),
    bypass,
    ...(isScripted && { isScripted }),
  }
}

/** The output of `reg query` for the user's Internet Settings. */
export function readWindowsSettings(output: string): ProxySettings {
  // A line holds name, type and data, as in `ProxyEnable  REG_DWORD  0x1`, and only the data is
  // returned.
  const value = (name: string) =>
    output.match(new RegExp(`^\\s+${name}\\s+REG_\\w+\\s+(.*)$`, 'm'))?.[1]?.trim()
  const server = value('ProxyServer')
  const script = value('AutoConfigURL') ? { isScripted: true } : {}
  // `Number` understands the hexadecimal `0x1`, and a missing value becomes NaN, which counts as
  // switched off. A script is still reported then.
  if (Number(value('ProxyEnable')) !== 1 || !server) return { bypass: [], ...script }
  // Splitting an empty text gives one empty entry, which the filter drops.
  const bypass = (value('ProxyOverride') ?? '').split(';').filter(Boolean)
  if (!server.includes('=')) return { http: withScheme(server), https: withScheme(server), bypass, ...script }
  // One server for each protocol: `http=a:80;https=b:81` becomes `{ http: 'a:80', https: 'b:81'
  // }`.
  const servers = Object.fromEntries(server.split(';').map((entry) => entry.trim().split('=')))
  return {
    http: servers.http && withScheme(servers.http),
    https: servers.https && withScheme(servers.https),
    socks: servers.socks && withScheme(servers.socks, 'socks5'),
    bypass,
    ...script,
  }
}

/** The output of `gsettings list-recursively org.gnome.system.proxy`. */
export function readGnomeSettings(output: string): ProxySettings {
  // The name carries its own separator: " mode" is a key of the schema itself, ".http host" one of
  // a schema below it.
  const value = (name: string) =>
    output.match(new RegExp(`^org\\.gnome\\.system\\.proxy${name} (.*)$`, 'm'))?.[1]?.replace(/^'|'$/g, '')
  if (value(' mode') === 'auto') return { bypass: [], isScripted: true }
  if (value(' mode') !== 'manual') return { bypass: [] }
  // Encoded, since an "@" or ":" in the password would otherwise be taken for the end of a part:
  // `p@ss` becomes `p%40ss`.
  const login =
    value('.http use-authentication') === 'true'
      ? `${encodeURIComponent(value('.http authentication-user') ?? '')}:${encodeURIComponent(value('.http authentication-password') ?? '')}@`
      : ''
  const proxy = (kind: string, scheme: string, login = '') => {
    // An empty host, or a port that is 0 or missing, means that no proxy is set.
    const [host = '', port] = [value(`.${kind} host`), Number(value(`.${kind} port`))]
    return host && port ? `${scheme}://${login}${isIPv6(host) ? `[${host}]` : host}:${port}` : undefined
  }
  const http = proxy('http', 'http', login)
  return {
    http,
    // Whoever fills in only the field for http means both.
    https: proxy('https', 'http') ?? http,
    socks: proxy('socks', 'socks5'),
    bypass: [...(value(' ignore-hosts') ?? '').matchAll(/'([^']+)'/g)].flatMap(([, entry = '']) =>
      withSubdomains(entry),
    ),
  }
}

/** The file `kioslaverc` of KDE. */
export function readKdeSettings(file: string): ProxySettings {
  // The split takes away the opening bracket, hence the name without it. Keys of the same name in
  // other sections stay out.
  const section = file.split(/^\[/m).find((part) => part.startsWith('Proxy Settings]')) ?? ''
  // An empty field counts as missing.
  const value = (name: string) => section.match(new RegExp(`^${name}=(.*)$`, 'm'))?.[1]?.trim() || undefined
  const type = value('ProxyType')
  if (type === '2' || type === '3') return { bypass: [], isScripted: true }
  if (type !== '1') return { bypass: [] }
  // KDE writes a space before the port.
  const proxy = (name: string, scheme?: string) => {
    const address = value(name)?.replace(/ +(?=\d+$)/, ':')
    return address && withScheme(address, scheme)
  }
  const bypass = (value('NoProxyFor') ?? '').split(',').filter(Boolean).flatMap(withSubdomains)
  return {
    http: proxy('httpProxy'),
    https: proxy('httpsProxy'),
    socks: proxy('socksProxy', 'socks5')?.replace(/^socks:/, 'socks5:'),
    bypass,
    ...(value('ReversedException') === 'true' && { isReversed: true }),
  }
}
