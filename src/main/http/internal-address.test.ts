import { expect, test } from 'vitest'
import { isOwnName } from './internal-address.ts'

test('a name tells whether it may lie in the own network', () => {
  const own = [
    '127.0.0.1',
    '192.168.0.1:8080',
    '[::1]',
    'localhost',
    'a.localhost',
    'nas',
    'nas.',
    'NAS.local',
    'x.home.arpa',
  ]
  const others = [
    'cdn.charts.example',
    'local.example',
    'mylan.dev',
    '127.0.0.1.nip.io',
    'home.arpa.example.',
  ]
  const find = (names: string[]) => names.filter((name) => isOwnName(new URL(`http://${name}/`)))
  expect([find(own), find(others)]).toEqual([own, []])
})
