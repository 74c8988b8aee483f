/*
 * Checks how pasted text is recognized as the settings of a server: blocks of JSON by `readBlock`,
 * command lines by `splitCommandLine`. Undefined means that the text is not taken apart.
 * `findOddLine` is tested along with them, since it decides whether such text is reported as out
 * of place.
 */
import { expect, test } from 'vitest'
import { readBlock, splitCommandLine } from './pasted-server.ts'
import { findOddLine } from './server-fields.ts'

const memory = { transport: 'stdio', command: 'npx', args: ['-y', '@a/b'] }
/**
 * Has no braces around it, so that the cases can put it into different files or leave it bare.
 */
const block = '"memory": { "command": "npx", "args": ["-y", "@a/b"], "env": { "KEY": "k" } }'

// For `"command": "npx",` the reader drops the last comma, fails to parse the rest, and succeeds
// with braces around it. Two servers give undefined because a block must describe exactly one.
test.each([
  ['a whole file', `{ "mcpServers": { ${block} } }`, { ...memory, env: { KEY: 'k' } }],
  ['that of an editor', `{ "inputs": [], "servers": { ${block}, } }`, { ...memory, env: { KEY: 'k' } }],
  ['a part of it', `${block},`, { ...memory, env: { KEY: 'k' } }],
  ['one line of it', '"command": "npx",', { transport: 'stdio', command: 'npx' }],
  ['its lines alone', '"command": "npx", "args": ["-y", "@a/b"]', memory],
  [
    'a path of Windows, typed as it is',
    '{"command":"npx","args":["C:\\new"]}',
    { ...memory, args: ['C:\\new'] },
  ],
  [
    'an address',
    '{"docs":{"type":"http","url":"https://a.test/mcp","headers":{"X-Key":"k"}}}',
    { transport: 'streamable-http', url: 'https://a.test/mcp', headers: { 'X-Key': 'k' } },
  ],
  ['two servers', '{"a":{"command":"x"},"b":{"command":"y"}}', undefined],
  ['a command line', 'npx -y @a/b', undefined],
])('a block: %s', (_name, text, expected) => {
  expect(readBlock('command', text)).toEqual(expected)
})

test('JSON for the program itself stays an argument, and a block without its end is told', () => {
  // The same text in the field for an address would describe a server; among arguments it needs a
  // command to count as one.
  expect(readBlock('args', '{"url":"https://a.test"}')).toBeUndefined()
  expect(findOddLine('args', '{"url":"https://a.test"}')).toBeUndefined()
  expect(findOddLine('args', '--config {"command":"x"}')).toBeUndefined()
  // Three braces are opened and one is closed. The reader adds brackets in pairs, so it cannot
  // complete this.
  const broken = '{ "mcpServers": { "memory": { "command": "npx" }'
  expect([readBlock('command', broken), findOddLine('command', broken)]).toEqual([undefined, broken])
})

// Each case starts with the argument `more` and the variable `OLD=1` already in the other fields.
// Pasted arguments go before `more`. `OLD` appears in the result only when variables were pasted
// too, as otherwise `env` is left out of the patch.
test.each<[string, object | undefined]>([
  ['npx -y @a/b "/my files"', { command: 'npx', args: ['-y', '@a/b', '/my files', 'more'] }],
  ['env KEY=k npx @a/b', { command: 'npx', args: ['@a/b', 'more'], env: { KEY: 'k', OLD: '1' } }],
  ['KEY=k npx @a/b', { command: 'npx', args: ['@a/b', 'more'], env: { KEY: 'k', OLD: '1' } }],
  [
    '"C:\\Program Files\\node.exe" C:\\a.js',
    { command: 'C:\\Program Files\\node.exe', args: ['C:\\a.js', 'more'] },
  ],
  ['/usr/bin/node /a.js', { command: '/usr/bin/node', args: ['/a.js', 'more'] }],
  ['C:\\Program Files\\node.exe', undefined],
  ['/Applications/My App/run', undefined],
  ['C:\\Users\\ada\\OneDrive - Firm\\serve.exe', undefined],
  ['{ "command": "npx", "args": ["-y"', undefined],
  ['npx', undefined],
  ['', undefined],
])('the command line %s', (command, expected) => {
  expect(splitCommandLine({ command, args: 'more', env: 'OLD=1' })).toEqual(expected)
})
