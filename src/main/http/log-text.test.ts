import { expect, test } from 'vitest'
import { createRedactor, loggableUrl } from './log-text.ts'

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

test.each([
  ['https://ada:geheim-123@server/v1?key=geheim-123&team=a', 'https://server/v1?key=***&team=***'],
  ['https://server/mcp/s/MzQ5YTk0ZTctYjI5Zi00/sse', 'https://server/mcp/s/***/sse'],
  ['https://server/3f2a84c1-90be-4d7e-a1b2-c3d4e5f60718/mcp', 'https://server/***/mcp'],
  ['sk-proj-4fKq9ZbT2xLm8RvW/chat/completions', '***/chat/completions'],
  ...[
    'https://server/v1beta/models/gemini-2.5-flash-preview-04-17:streamGenerateContent',
    'https://server/openai/deployments/gpt-4o-mini-2024-07-18/chat/completions',
    'https://server/models/Qwen2.5-Coder-32B-Instruct-AWQ-4bit',
  ].map((address) => [address, address]),
])('of %s the log says %s', (address, logged) => {
  expect(loggableUrl(address)).toBe(logged)
  // A server that refuses the address repeats it.
  if (address !== logged)
    expect(createRedactor({ url: address, headers: {} })(`No ${address}`)).toContain('***')
})
