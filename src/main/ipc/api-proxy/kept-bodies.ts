/** Each request of a run repeats the conversation so far, and the page sends only what is new in it. */
import { KEPT_BODY, type StreamRequest } from '#shared/services/api-proxy.ts'

const kept = new Map<string, Buffer>()

/** The whole body. Without the one that it follows it fails, and the page sends all of it with its next attempt. */
export function completeBody({ requestId, body = '', follows }: StreamRequest): Buffer {
  const before = follows && kept.get(follows.requestId)
  if (follows && !before) throw new Error('The earlier request that this one follows is not known any more')
  const added = typeof body === 'string' ? Buffer.from(body) : body
  const whole = before
    ? Buffer.concat([before.subarray(0, follows.start), added, before.subarray(before.length - follows.end)])
    : Buffer.from(added.buffer, added.byteOffset, added.byteLength)
  if (follows) kept.delete(follows.requestId)
  if (whole.length <= KEPT_BODY.bytes) {
    kept.set(requestId, whole)
    setTimeout(() => kept.delete(requestId), KEPT_BODY.ms).unref()
  }
  return whole
}
