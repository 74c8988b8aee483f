/**
 * What crosses the channel is JSON text, which loses keys whose value is undefined (many patches clear a
 * field that way), numbers that are not finite, and bytes. Their places are listed beside the text and
 * filled in again on arrival. A message with bytes travels as one binary frame: the length of the text as
 * four bytes, the text, then the bytes. So do long texts: as JSON, a file of control characters would be six times as long.
 */
import { countBytes } from '../count-bytes.ts'

type Place = (string | number)[]
type Restored = 'undefined' | 'NaN' | 'Infinity' | '-Infinity' | { bytes: number; isText?: true }

interface Envelope {
  value: unknown
  restore?: [Place, Restored][]
}

export function encode(value: unknown): string | Uint8Array<ArrayBuffer> {
  const restore: [Place, Restored][] = []
  const chunks: (Uint8Array | string)[] = []
  let size = 0

  const place: Place = []
  const find = (node: unknown, key: string | number): void => {
    place.push(key)
    if (node === undefined) restore.push([[...place], 'undefined'])
    else if (typeof node === 'number') {
      if (!Number.isFinite(node)) restore.push([[...place], String(node) as Restored])
    } else if (node instanceof Uint8Array) {
      restore.push([[...place], { bytes: node.byteLength }])
      chunks.push(node)
      size += node.byteLength
    } else if (isLongText(node)) {
      const bytes = countBytes(node)
      restore.push([[...place], { bytes, isText: true }])
      chunks.push(node)
      size += bytes
    } else if (Array.isArray(node)) {
      for (let index = 0; index < node.length; index++) find(node[index], index)
    } else if (typeof node === 'object' && node !== null) {
      for (const name of Object.keys(node)) find((node as Record<string, unknown>)[name], name)
    }
    place.pop()
  }
  find(value, 'value')

  const envelope: Envelope = restore.length ? { value, restore } : { value }
  if (!chunks.length) return JSON.stringify(envelope)

  const text = JSON.stringify(envelope, (_key, node) => withoutBytes(node))
  const encoder = new TextEncoder()
  const head = encoder.encode(text)
  const frame = new Uint8Array(4 + head.byteLength + size)
  new DataView(frame.buffer).setUint32(0, head.byteLength)
  frame.set(head, 4)
  let offset = 4 + head.byteLength
  for (const chunk of chunks) {
    // Texts are encoded straight into the frame: a copy of the largest would take its memory once more.
    if (typeof chunk === 'string') offset += encoder.encodeInto(chunk, frame.subarray(offset)).written
    else {
      frame.set(chunk, offset)
      offset += chunk.byteLength
    }
  }
  return frame
}

/**
 * Longer texts travel as bytes: that takes a fraction of the time, and a list of them may be longer than a string can be.
 */
const LONG_TEXT = 16 * 1024

/** A text with half a surrogate pair stays in the JSON, since UTF-8 has no bytes for that half. */
const isLongText = (value: unknown): value is string =>
  typeof value === 'string' && value.length > LONG_TEXT && value.isWellFormed()

/**
 * Takes the bytes out of the object or list that holds them. A `Buffer` has to go before `JSON.stringify` comes to it, which
 * first turns it into a list of numbers.
 */
function withoutBytes(node: unknown): unknown {
  if (typeof node !== 'object' || node === null) return node
  const blank = (value: unknown) => (value instanceof Uint8Array || isLongText(value) ? null : value)
  if (Array.isArray(node)) return node.map(blank)
  return Object.fromEntries(Object.entries(node).map(([key, value]) => [key, blank(value)]))
}

export function decode(frame: string | Uint8Array): unknown {
  if (typeof frame === 'string') return fill(JSON.parse(frame) as Envelope, new Uint8Array())
  const length = new DataView(frame.buffer, frame.byteOffset).getUint32(0)
  const text = new TextDecoder().decode(frame.subarray(4, 4 + length))
  return fill(JSON.parse(text) as Envelope, frame.subarray(4 + length))
}

function fill(envelope: Envelope, bytes: Uint8Array): unknown {
  let offset = 0
  for (const [place, kind] of envelope.restore ?? []) {
    let holder = envelope as unknown as Record<string | number, unknown>
    for (const key of place.slice(0, -1)) holder = holder[key] as typeof holder
    let value: unknown
    if (typeof kind === 'object') {
      const end = offset + kind.bytes
      value = kind.isText
        ? new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes.subarray(offset, end))
        : bytes.slice(offset, end)
      offset = end
    } else if (kind !== 'undefined') value = Number(kind)
    // `defineProperty` and no assignment, since a key may be called "__proto__".
    Object.defineProperty(holder, place.at(-1) ?? '', {
      value,
      writable: true,
      enumerable: true,
      configurable: true,
    })
  }
  return envelope.value
}
