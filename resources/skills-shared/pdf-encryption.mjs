/** Many PDF files are encrypted without a password for reading: their makers only want to forbid changes. */
import { createCipheriv, createDecipheriv, createHash } from 'node:crypto'
import { Name } from './pdf-syntax.mjs'

/**
 * These 32 bytes are hashed where a password would stand, so findKey tests the empty password and
 * no other.
 */
const PADDING = Buffer.from('28bf4e5e4e758a4164004e56fffa01082e2e00b6d0683e802f0ca9fe6453697a', 'hex')
const md5 = (...parts) => createHash('md5').update(Buffer.concat(parts)).digest()

/** Answers how to decrypt what belongs to an object, or undefined when a password is needed. */
export function createDecryption(dict, id) {
  const [version, revision] = [dict.get('V') ?? 0, dict.get('R')]
  // Below version 4 there are no named filters and everything is RC4. From version 4 on, StmF and
  // StrF each name an entry of CF, whose CFM is the method. A name without such an entry gives
  // 'None', and decrypt then returns the bytes unchanged.
  const methodOf = (name) => {
    if (version < 4) return 'V2'
    const filter = dict.get('CF')?.get(dict.get(name)?.value)
    return filter?.get('CFM')?.value ?? 'None'
  }
  const key = version === 5 ? findLongKey(dict, revision) : findKey(dict, id, revision, version)
  if (!key) return undefined
  // Up to version 4, each object has a key of its own, mixed from the file's key, the low three
  // bytes of its number and the low two of its generation. Object 300 of generation 0 adds 44, 1,
  // 0, 0, 0, because Buffer.from keeps the low eight bits. A file key of 5 bytes gives 10 bytes
  // here, and one of 16 stays at 16.
  const keyFor = (number, generation, method) => {
    if (version === 5) return key
    const place = Buffer.from([number, number >> 8, number >> 16, generation, generation >> 8])
    const salt = method === 'AESV2' ? Buffer.from('sAlT') : Buffer.alloc(0)
    return md5(key, place, salt).subarray(0, Math.min(16, key.length + 5))
  }
  const decrypt = (bytes, number, generation, method) => {
    if (method === 'None') return bytes
    const own = keyFor(number, generation, method)
    return method === 'V2' ? rc4(own, bytes) : decryptAes(own, bytes)
  }
  const [streams, texts] = [methodOf('StmF'), methodOf('StrF')]
  return {
    text: (bytes, number, generation) => decrypt(bytes, number, generation, texts),
    stream: (bytes, number, generation) => decrypt(bytes, number, generation, streams),
  }
}

function findKey(dict, id, revision, version) {
  // Length counts bits, so 128 becomes 16 bytes.
  const length = version === 1 ? 5 : (dict.get('Length') ?? (version === 4 ? 128 : 40)) / 8
  const rights = Buffer.alloc(4)
  // Some files write P as an unsigned number. `| 0` turns 4294967292 into -4, which writeInt32LE
  // accepts; it would throw on the large one.
  rights.writeInt32LE(dict.get('P') | 0)
  const open = revision >= 4 && dict.get('EncryptMetadata') === false ? Buffer.alloc(4, 255) : Buffer.alloc(0)
  let key = md5(PADDING, dict.get('O').subarray(0, 32), rights, id, open)
  if (revision >= 3) for (let round = 0; round < 50; round += 1) key = md5(key.subarray(0, length))
  key = key.subarray(0, length)
  // The key is proved by making U again: RC4 over a known text, from revision 3 on twenty times,
  // each time with the key's bytes XORed with the round. Only as many bytes as `check` has are
  // compared, which is 16 from revision 3 on and 32 before.
  let check = revision >= 3 ? md5(PADDING, id) : PADDING
  const rounds = revision >= 3 ? 20 : 1
  for (let round = 0; round < rounds; round += 1)
    check = rc4(
      key.map((byte) => byte ^ round),
      check,
    )
  return check.equals(dict.get('U').subarray(0, check.length)) ? key : undefined
}

/**
 * U holds a hash of 32 bytes, then 8 bytes of salt for testing the password and 8 for the key that
 * unlocks UE. UE holds the file's key in exactly two AES blocks, so padding is off.
 */
function findLongKey(dict, revision) {
  const user = dict.get('U')
  const hash = revision === 5 ? (salt) => createHash('sha256').update(salt).digest() : hashLong
  if (!hash(user.subarray(32, 40)).equals(user.subarray(0, 32))) return undefined
  const decipher = createDecipheriv(
    'aes-256-cbc',
    hash(user.subarray(40, 48)),
    Buffer.alloc(16),
  ).setAutoPadding(false)
  return Buffer.concat([decipher.update(dict.get('UE').subarray(0, 32)), decipher.final()])
}

/** The hash of an empty password, as revision 6 makes it. */
function hashLong(salt) {
  let key = createHash('sha256').update(salt).digest()
  // At least 64 rounds run, then more until the last byte is small enough. After round 64 a last
  // byte of 32 ends the loop and 33 goes on. As a byte is at most 255, it ends by 287.
  for (let round = 0, last = 0; round < 64 || last > round - 32; round += 1) {
    const block = Buffer.concat(Array(64).fill(key))
    const cipher = createCipheriv('aes-128-cbc', key.subarray(0, 16), key.subarray(16, 32)).setAutoPadding(
      false,
    )
    const packed = cipher.update(block)
    // Adding the bytes gives the same remainder as dividing the whole 16-byte number by 3, because
    // 256 leaves 1.
    const rest = packed.subarray(0, 16).reduce((sum, byte) => sum + byte, 0) % 3
    key = createHash(['sha256', 'sha384', 'sha512'][rest]).update(packed).digest()
    last = packed.at(-1)
  }
  return key.subarray(0, 32)
}

function decryptAes(key, bytes) {
  if (bytes.length < 32) return Buffer.alloc(0)
  const decipher = createDecipheriv(`aes-${key.length * 8}-cbc`, key, bytes.subarray(0, 16)).setAutoPadding(
    false,
  )
  // A partial last block would make final() throw, so it is cut off: of 50 bytes, 16 are the
  // starting vector and 32 are decrypted.
  const whole = bytes.subarray(16, bytes.length - (bytes.length % 16))
  const plain = Buffer.concat([decipher.update(whole), decipher.final()])
  // The padding is removed by hand, because automatic removal throws when it is malformed. A last
  // byte outside 1 to 16 leaves the text whole.
  const padding = plain.at(-1)
  return padding >= 1 && padding <= 16 ? plain.subarray(0, -padding) : plain
}

/**
 * RC4 is its own inverse, so findKey encrypts with it and createDecryption decrypts. The state is
 * built anew for each call, as every text starts its own key stream.
 */
function rc4(key, bytes) {
  const state = Uint8Array.from({ length: 256 }, (_, index) => index)
  for (let index = 0, other = 0; index < 256; index += 1) {
    other = (other + state[index] + key[index % key.length]) & 255
    ;[state[index], state[other]] = [state[other], state[index]]
  }
  let [one, two] = [0, 0]
  return Buffer.from(bytes).map((byte) => {
    one = (one + 1) & 255
    two = (two + state[one]) & 255
    ;[state[one], state[two]] = [state[two], state[one]]
    return byte ^ state[(state[one] + state[two]) & 255]
  })
}

/**
 * Other handlers make their keys in ways not known here, and readPdf refuses their files.
 */
export const isStandard = (dict) =>
  dict.get('Filter') instanceof Name && dict.get('Filter').value === 'Standard'
