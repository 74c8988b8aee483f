/**
 * Each request of a run repeats the conversation so far, and the page sends only what is new in it. The bodies stay in
 * their pieces, so that nothing copies hundreds of kilobytes each time.
 */
import { KEPT_BODY, type StreamRequest } from '#shared/services/api-proxy.ts'
import { sizeOf } from '../../http/exchange.ts'

type BodyPiece = Pick<StreamRequest, 'requestId' | 'body' | 'follows' | 'isFollowed'>

/** Bodies by the id of their request, the oldest first. */
const kept = new Map<string, Uint8Array[]>()
const MOST_BYTES = 32 * 2 ** 20

/**
 * The request's whole body. Fails when the earlier body that it repeats is gone, and the page then sends all of it with its
 * next attempt.
 */
export function completeBody(request: BodyPiece): Uint8Array[] {
  const whole = join(request)
  if (request.isFollowed && sizeOf(whole) <= KEPT_BODY.bytes) keep(request.requestId, whole)
  return whole
}

export const keepBody = (piece: BodyPiece) => keep(piece.requestId, join(piece))

function keep(requestId: string, body: Uint8Array[]): void {
  kept.set(requestId, body)
  setTimeout(() => kept.delete(requestId), KEPT_BODY.ms).unref()
  let bytes = 0
  for (const [id, pieces] of [...kept].reverse()) {
    bytes += sizeOf(pieces)
    if (bytes > MOST_BYTES && id !== requestId) kept.delete(id)
  }
}

function join({ body = '', follows }: BodyPiece): Uint8Array[] {
  const added = typeof body === 'string' ? Buffer.from(body) : body
  return follows ? surround(added, follows) : [added]
}

function surround(added: Uint8Array, { requestId, start, end }: NonNullable<StreamRequest['follows']>) {
  const before = kept.get(requestId)
  if (!before) throw new Error('The earlier request that this one follows is not known any more')
  kept.delete(requestId)
  return [...cut(before, 0, start), added, ...cut(before, sizeOf(before) - end, sizeOf(before))]
}

function cut(pieces: Uint8Array[], start: number, end: number): Uint8Array[] {
  let at = 0
  return pieces.flatMap((piece) => {
    const from = at
    at += piece.byteLength
    return at > start && from < end ? [piece.subarray(Math.max(0, start - from), end - from)] : []
  })
}
