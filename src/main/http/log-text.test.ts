import { expect, test } from 'vitest'
import { createRedactor } from './log-text.ts'

const key = 'sk/live+"0123"=='

test.each([
  ['as it is', (text: string) => text],
  ['within JSON', (text: string) => JSON.stringify({ message: text })],
  ['within JSON that escapes slashes', (text: string) => JSON.stringify(text).replaceAll('/', '\\/')],
  ['within an address', encodeURIComponent],
])('a key that its server repeats %s is hidden', (_name, write) => {
  const requests: [url: string, headers: Record<string, string>][] = [
    ['https://server/v1', { Authorization: `Bearer ${key}` }],
    [`https://server/v1?key=${encodeURIComponent(key)}`, {}],
    ['', { DB_PASSWORD: key }],
  ]
  for (const [url, headers] of requests) {
    expect(createRedactor({ url, headers })(`Wrong key ${write(key)}.`)).not.toMatch(/live|0123/)
  }
})
