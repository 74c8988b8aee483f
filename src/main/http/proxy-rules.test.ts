import { expect, test } from 'vitest'
import { readGnomeSettings, readKdeSettings, readMacSettings, readWindowsSettings } from './desktop-proxy.ts'
import { type ProxySettings, proxyFor, readEnvironment } from './proxy-rules.ts'

const mac = `<dictionary> {
  ExceptionsList : <array> {
    0 : *.local
    1 : 169.254/16
  }
  ExcludeSimpleHostnames : 1
  FTPPassive : 1
  HTTPEnable : 0
  HTTPPort : 8080
  HTTPProxy : old.test
  HTTPSEnable : 1
  HTTPSPort : 7890
  HTTPSProxy : 127.0.0.1
  SOCKSEnable : 1
  SOCKSPort : 7891
  SOCKSProxy : 127.0.0.1
}
`
const windows = (server: string, enabled = '0x1') =>
  `
HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings
    ProxyEnable    REG_DWORD    ${enabled}
    ProxyServer    REG_SZ    ${server}
    ProxyOverride    REG_SZ    10.*;*.corp.test;<local>
`.replaceAll('\n', '\r\n')

const gnome = (mode: string, host = 'proxy.test') => `org.gnome.system.proxy autoconfig-url ''
org.gnome.system.proxy ignore-hosts ['localhost', '10.0.0.0/8', 'fd00::/8', '.corp.test']
org.gnome.system.proxy mode '${mode}'
org.gnome.system.proxy.http authentication-password 'p@ss'
org.gnome.system.proxy.http authentication-user 'ada'
org.gnome.system.proxy.http host '${host}'
org.gnome.system.proxy.http port 3128
org.gnome.system.proxy.http use-authentication ${host !== 'proxy.test'}
org.gnome.system.proxy.https host ''
org.gnome.system.proxy.https port 0
org.gnome.system.proxy.socks host 'socks.test'
org.gnome.system.proxy.socks port 1080
`

const kde = (type: number) => `[Other]
ProxyType=0

[Proxy Settings]
NoProxyFor=.corp.test
ProxyType=${type}
ReversedException=false
httpProxy=http://proxy.test 3128
httpsProxy=http://proxy.test:3129
socksProxy=
`

test.each<[string, ProxySettings | undefined, ProxySettings | undefined]>([
  [
    'macOS',
    readMacSettings(mac),
    {
      http: undefined,
      https: 'http://127.0.0.1:7890',
      socks: 'socks5://127.0.0.1:7891',
      bypass: ['*.local', '169.254/16', '<local>'],
    },
  ],
  ['macOS without a proxy', readMacSettings('<dictionary> {\n  FTPPassive : 1\n}\n'), { bypass: [] }],
  [
    'Windows, one proxy for all',
    readWindowsSettings(windows('proxy.test:8080')),
    {
      http: 'http://proxy.test:8080',
      https: 'http://proxy.test:8080',
      bypass: ['10.*', '*.corp.test', '<local>'],
    },
  ],
  [
    'Windows, one for each scheme',
    readWindowsSettings(windows('http=a.test:1;socks=b.test:2')),
    { http: 'http://a.test:1', socks: 'socks5://b.test:2', bypass: ['10.*', '*.corp.test', '<local>'] },
  ],
  ['Windows, switched off', readWindowsSettings(windows('proxy.test:8080', '0x0')), { bypass: [] }],
  [
    'GNOME',
    readGnomeSettings(gnome('manual')),
    {
      http: 'http://proxy.test:3128',
      https: 'http://proxy.test:3128',
      socks: 'socks5://socks.test:1080',
      bypass: ['localhost', '*.localhost', '10.0.0.0/8', 'fd00::/8', 'corp.test', '*.corp.test'],
    },
  ],
  [
    'GNOME, with a login',
    readGnomeSettings(gnome('manual', '::1')),
    expect.objectContaining({ https: 'http://ada:p%40ss@[::1]:3128' }),
  ],
  ['GNOME, by a script', readGnomeSettings(gnome('auto')), { bypass: [], isScripted: true }],
  [
    'Windows, by a script',
    readWindowsSettings(windows('', '0x0\n    AutoConfigURL    REG_SZ    http://a.test/pac')),
    { bypass: [], isScripted: true },
  ],
  [
    'KDE',
    readKdeSettings(kde(1)),
    {
      http: 'http://proxy.test:3128',
      https: 'http://proxy.test:3129',
      bypass: ['corp.test', '*.corp.test'],
    },
  ],
  ['KDE, by a script', readKdeSettings(kde(2)), { bypass: [], isScripted: true }],
  ['KDE without a proxy', readKdeSettings('[Other]\nProxyType=1\n'), { bypass: [] }],
  ['GNOME without a proxy', readGnomeSettings(gnome('none')), { bypass: [] }],
  [
    'the environment',
    readEnvironment({ HTTPS_PROXY: 'proxy.test:1', no_proxy: '.corp.test, 10.0.0.0/8 *' }),
    { https: 'http://proxy.test:1', bypass: ['corp.test', '*.corp.test', '10.0.0.0/8', '*'] },
  ],
  [
    'an environment with one proxy for all',
    readEnvironment({ ALL_PROXY: 'socks5h://proxy.test:1' }),
    { http: 'socks5://proxy.test:1', https: 'socks5://proxy.test:1', bypass: [] },
  ],
  ['an environment without a proxy', readEnvironment({ HTTP_PROXY: '', NO_PROXY: 'a.test' }), undefined],
])('settings of %s', (_name, settings, expected) => expect(settings).toEqual(expected))

const bypass = ['a.test', '*.b.test', 'c.test:8443', '10.*', '192.168/16', 'fd00::/8', '<local>']

test.each([
  ['https://model.test/', 'http://secure'],
  ['http://model.test/', 'socks5://any'],
  ['https://a.test/', undefined],
  ['https://A.test./', undefined],
  ['https://sub.a.test/', 'http://secure'],
  ['https://sub.b.test/', undefined],
  ['https://c.test/', 'http://secure'],
  ['https://c.test:8443/', undefined],
  ['https://10.1.2.3/', undefined],
  ['https://192.168.4.5/', undefined],
  ['https://192.169.4.5/', 'http://secure'],
  ['https://[fd00::1]/', undefined],
  ['https://intranet/', undefined],
  ['http://localhost:11434/', undefined],
  ['http://127.0.0.1/', undefined],
  ['http://[::1]/', undefined],
])('%s goes by %s', (address, expected) => {
  expect(proxyFor(new URL(address), { https: 'http://secure', socks: 'socks5://any', bypass })).toBe(expected)
})
