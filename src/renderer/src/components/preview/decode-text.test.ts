/*
 * Decodes short byte samples in several encodings and compares both the text and its read-only
 * flag.
 */
import { expect, test } from 'vitest'
import { decodeText } from './decode-text.ts'

test.each([
  ['UTF-8, with its mark', '\ufeffMüller 你好', Buffer.from('\ufeffMüller 你好'), false],
  ['UTF-16', 'Müller 你好', Buffer.from('\ufeffMüller 你好', 'utf16le'), true],
  ['UTF-16 the other way round', 'Müller 你好', Buffer.from('\ufeffMüller 你好', 'utf16le').swap16(), true],
  ['Chinese of 1995', '你好, a\n世界', Buffer.from('c4e3bac32c20610acac0bde7', 'hex'), true],
  ['German of 1995', 'Grüße aus Köln', Buffer.from('Grüße aus Köln', 'latin1'), true],
  ['no text', '\ufffd\0a', Buffer.from('ff0061', 'hex'), true],
  ['UTF-8 that no editor can keep', 'a\0b', Buffer.from('a\0b'), true],
])('%s', (_name, text, bytes, isReadOnly) => {
  // The copy matters: a small Buffer may lie in a pool that Node shares, and its `buffer` would
  // then include bytes of others.
  expect(decodeText(Uint8Array.from(bytes).buffer)).toEqual({ text, isReadOnly })
})
