/*
 * Feeds raw bytes to `decodeText` and checks the text, the encoding it names and whether the text
 * may be saved. Where an encoding is named, `encodeText` has to return the very same bytes.
 */
import { expect, test } from 'vitest'
import { decodeText } from './decode-text.ts'
import { encodeText } from './encode-text.ts'

test.each([
  ['UTF-8, with its mark', '\ufeffMüller 你好', Buffer.from('\ufeffMüller 你好'), undefined],
  ['UTF-16', 'Müller 你好 😀', Buffer.from('\ufeffMüller 你好 😀', 'utf16le'), 'utf-16le'],
  [
    'UTF-16 the other way round',
    'Müller 你好',
    Buffer.from('\ufeffMüller 你好', 'utf16le').swap16(),
    'utf-16be',
  ],
  ['Chinese of 1995', '你好, a\n世界', Buffer.from('c4e3bac32c20610acac0bde7', 'hex'), 'gbk'],
  // Names have characters that the encoding got later, whose second byte may be that of an ASCII letter.
  ['Chinese of 2000', '姓名\n张喆\n李玥', Buffer.from('d0d5c3fb0ad5c586b40ac0eeab68', 'hex'), 'gbk'],
  // Excel writes "€" as the byte 80, and programs that know the newer encoding write two bytes.
  ['Chinese with "€"', '价格 €12 元', Buffer.from('bcdbb8f12080313220d4aa', 'hex'), 'gbk'],
  ['newer Chinese with "€"', '价格 €12', Buffer.from('bcdbb8f120a2e33132', 'hex'), 'gb18030'],
  [
    'names with rare signs',
    '李㛃, 赵𠮷, 张伟',
    Buffer.from('c0ee8230b7312c20d5d49534b2352c20d5c5ceb0', 'hex'),
    'gb18030',
  ],
  ['German with "€"', 'Größe 5 €', Buffer.from('4772f6df6520352080', 'hex'), 'windows-1252'],
  ['German of 1995', 'Grüße aus Köln', Buffer.from('Grüße aus Köln', 'latin1'), 'windows-1252'],
])('%s is read, and written back as it was', (_name, text, bytes, encoding) => {
  // `Uint8Array.from` copies first, since a small `Buffer` may be a view into a larger pool, whose
  // `buffer` holds other bytes too.
  expect(decodeText(Uint8Array.from(bytes).buffer)).toEqual({ text, isReadOnly: false, encoding })
  if (encoding) expect(Buffer.from(encodeText(text, encoding) ?? [])).toEqual(bytes)
})

// After the mark ff fe, 61 00 is "a" and the lone 62 becomes U+FFFD. Written back, that makes six
// bytes instead of five, so the text stays read-only.
test.each([
  ['UTF-8 that no editor can keep', 'a\0b', Buffer.from('a\0b')],
  ['UTF-16 that breaks off', 'a\ufffd', Buffer.from('fffe610062', 'hex')],
])('%s can only be read', (_name, text, bytes) => {
  expect(decodeText(Uint8Array.from(bytes).buffer)).toEqual({ text, isReadOnly: true })
})

test('a picture or a program is no text, and a long text takes no more than a moment', () => {
  // ff is invalid in UTF-8, ff 00 is no byte order mark, and the zero byte rules out the rest.
  expect(decodeText(Uint8Array.of(0xff, 0, 0x61).buffer)).toBe(undefined)
  const log = new Uint8Array(20_000_000).fill(0x61)
  // One byte that breaks UTF-8 is enough to need another encoding. The size is above
  // `LONGEST_ENCODED`, so writing back is not tried.
  log[9] = 0xe9
  expect(decodeText(log.buffer)?.text.slice(8, 11)).toBe('aéa')
})

test('a sign that the encoding lacks is not written as another one', () => {
  // "😀" lies above U+FFFF, past the end of the table for gbk.
  expect([encodeText('你', 'windows-1252'), encodeText('😀', 'gbk')]).toEqual([undefined, undefined])
})
