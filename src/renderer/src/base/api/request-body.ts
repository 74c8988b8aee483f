/**
 * The bodies of requests. Within a run each of them repeats the conversation so far, hundreds of kilobytes after some
 * rounds, and the first ones of all runs have most of the prompt and the tools in common. So what has not changed since the
 * one before is neither written nor sent to the host again.
 */
import { countBytes } from '#shared/count-bytes.ts'
import { KEPT_BODY, type StreamRequest } from '#shared/services/api-proxy.ts'
import { cutIntoPieces } from '#shared/text-pieces.ts'
import type { JsonObject } from './wire-json.ts'
import { writeJson } from './write-json.ts'

export interface RequestBody {
  value: JsonObject
  /** What the host still needs of the body, in pieces of which none holds up the page. The last one completes it. */
  write(requestId: string): Iterable<BodyPiece>
  /** Called when the host has the whole body, so that the next one can build on it. */
  arrived(): void
}

export interface ModelRequest extends Omit<StreamRequest, 'requestId' | 'body' | 'follows'> {
  body: RequestBody
}

export type BodyPiece = Pick<StreamRequest, 'requestId' | 'follows' | 'isFollowed'> & { body: Uint8Array }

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

/** Sending a longer text at once would hold up the window noticeably, above all while the browser copies it. */
const LONGEST_PIECE = 200_000

/** A run with its last body, until another body builds on that: the host lets only one do so. */
interface Run {
  known?: Sent
}

let latest: Run = {}

export function createBodyWriter(): (value: JsonObject) => RequestBody {
  const run: Run = {}
  let hasWritten = false
  return (value) => {
    let sent: Sent | undefined
    // A request without tools gets the only answer of its run, so none follows it.
    const isFollowed = value.tools !== undefined
    return {
      value,
      *write(requestId) {
        const before = hasWritten || !isFollowed ? run : latest
        hasWritten = true
        const base = takeBase(before)
        const old = base?.parts ?? []
        const parts = splitBody(value)
        const start = countSame(old, parts)
        const end = countSame(old.slice(start).reverse(), parts.slice(start).reverse())
        const added = parts.slice(start, parts.length - end)
        const [kept, rest] = [old.slice(0, start), old.slice(old.length - end)]
        const texts = added.map(writePart)
        const written = added.map((part, index) => ({ ...part, bytes: countBytes(texts[index] ?? '') }))
        sent = { requestId, at: performance.now(), parts: [...kept, ...written, ...rest] }

        let follows = base && { requestId: base.requestId, start: size(kept), end: size(rest) }
        const pieces = [...cutIntoPieces(texts.join(''), LONGEST_PIECE)]
        for (const [index, piece] of pieces.entries()) {
          const body = encoder.encode(piece)
          const id = index === pieces.length - 1 ? requestId : `${requestId}.${index}`
          yield { requestId: id, body, ...(follows && { follows }), isFollowed }
          follows = { requestId: id, start: (follows?.start ?? 0) + body.length, end: follows?.end ?? 0 }
        }
      },
      arrived() {
        if (!sent || !isFollowed || size(sent.parts) > KEPT_BODY.bytes) return
        run.known = sent
        latest = run
      },
    }
  }
}

function takeBase(run: Run): Sent | undefined {
  const { known } = run
  delete run.known
  return known && performance.now() - known.at < KEPT_BODY.ms / 2 ? known : undefined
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
    } else before += writeJson(value)
  }
  return [...parts, { before: `${before}}` }]
}

const writePart = ({ before, entry }: Part) => (entry === undefined ? before : before + writeJson(entry))

const size = (parts: WrittenPart[]) => parts.reduce((sum, { bytes }) => sum + bytes, 0)

function countSame(old: WrittenPart[], parts: Part[]): number {
  const other = parts.findIndex(
    ({ before, entry }, index) => before !== old[index]?.before || !isSame(entry, old[index].entry),
  )
  return other < 0 ? parts.length : other
}

/** Mostly compares texts that are the very same in memory, so it looks at few letters. */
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
