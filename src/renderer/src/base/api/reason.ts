import { readRelayed } from './wire-json.ts'

const LONGEST_REASON = 300

/** Why a service has refused something, in its own words and in one line. */
export function readReason(answer: string): string {
  const body = answer.trim()
  // A web page gives no reason that would fit into one line.
  if (body.startsWith('<')) return ''
  return (readMessage(body) ?? body).replace(/\s+/g, ' ').slice(0, LONGEST_REASON)
}

/** Each service has its own field for the reason, and some put a list around the answer. */
function readMessage(body: string): string | undefined {
  try {
    const [answer] = [JSON.parse(body)].flat()
    const { error, message, detail, error_description, msg } = Object(answer)
    const relayed = readRelayed(error)
    if (relayed) return readReason(relayed)
    return [error?.message, message, error_description, msg, error, detail?.error, detail].find(
      (text) => typeof text === 'string',
    )
  } catch {
    return undefined
  }
}
