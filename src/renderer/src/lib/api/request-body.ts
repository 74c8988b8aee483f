/**
 * The bodies of a run's requests. Each of them repeats the conversation so far, hundreds of kilobytes after some rounds,
 * so what has not changed since the one before is neither written nor sent to the host again.
 */
import { KEPT_BODY, type StreamRequest } from '#shared/services/api-proxy.ts'
import type { JsonObject } from './wire-json.ts'

export interface RequestBody {
  /** What the host needs of it. */
  write(requestId: string): Pick<StreamRequest, 'follows'> & { body: Uint8Array }
  /** The host has it whole, and the next one can build on it. */
  arrived(): void
  toString(): string
}

/** An entry of a list, such as a message or a tool, with what stands before it; the last part has no entry. */
interface Part {
  before: string
  entry?: unknown
}

type WrittenPart = Part & { bytes: number }

interface Sent {
  requestId: string
  at: number
  parts: WrittenPart[]
}

const encoder = new TextEncoder()

export function createBodyWriter(): (value: JsonObject) => RequestBody {
  let known: Sent | undefined
  return (value) => {
    let sent: Sent | undefined
    return {
      write(requestId) {
        const isKept = known && performance.now() - known.at < KEPT_BODY.ms / 2
        const old = isKept && known ? known.parts : []
        const parts = splitBody(value)
        const start = countSame(old, parts)
        const end = countSame(old.slice(start).reverse(), parts.slice(start).reverse())
        const texts = parts.slice(start, parts.length - end).map(writePart)
        const written = texts.map((text, index) => ({
          ...(parts[start + index] as Part),
          bytes: encoder.encode(text).byteLength,
        }))
        const [kept, rest] = [old.slice(0, start), old.slice(old.length - end)]
        sent = { requestId, at: performance.now(), parts: [...kept, ...written, ...rest] }
        const follows = isKept && known && { requestId: known.requestId, start: size(kept), end: size(rest) }
        known = undefined
        return { body: encoder.encode(texts.join('')), ...(follows && { follows }) }
      },
      arrived() {
        if (sent && size(sent.parts) <= KEPT_BODY.bytes) known = sent
      },
      toString: () => JSON.stringify(value),
    }
  }
}

function splitBody(body: JsonObject): Part[] {
  const parts: Part[] = []
  let before = '{'
  for (const [name, value] of Object.entries(body)) {
    if (value === undefined) continue
    before += `${before === '{' ? '' : ','}${JSON.stringify(name)}:`
    if (Array.isArray(value) && value.length) {
      for (const [index, entry] of value.entries()) parts.push({ before: index ? ',' : `${before}[`, entry })
      before = ']'
    } else before += JSON.stringify(value)
  }
  return [...parts, { before: `${before}}` }]
}

const writePart = ({ before, entry }: Part) => (entry === undefined ? before : before + JSON.stringify(entry))

const size = (parts: WrittenPart[]) => parts.reduce((sum, { bytes }) => sum + bytes, 0)

function countSame(old: WrittenPart[], parts: Part[]): number {
  const other = parts.findIndex(
    ({ before, entry }, index) => before !== old[index]?.before || !isSame(entry, old[index].entry),
  )
  return other < 0 ? parts.length : other
}

/** Most texts in it are the very same ones, so this looks at few letters. */
function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) return false
  const names = Object.keys(one)
  return (
    Array.isArray(one) === Array.isArray(other) &&
    names.length === Object.keys(other).length &&
    names.every((name) => isSame(one[name as never], other[name as never]))
  )
}
