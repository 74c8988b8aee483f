/** Turns whatever went wrong into a bounded piece of plain data, without the credentials in it. */

const MAX_DEPTH = 4
const MAX_OBJECT_KEYS = 80
const MAX_ARRAY_ITEMS = 50
const MAX_PAYLOAD_CHARS = 20_000

const CREDENTIAL =
  /api[-_ ]?key|access[-_ ]?key|private[-_ ]?key|secret|passw|passphrase|tokens?$|authorization|cookie|credential/i

export function normalizeUnknown(value: unknown, depth = 0): unknown {
  if (depth > MAX_DEPTH) return '[max-depth-exceeded]'
  switch (typeof value) {
    case 'undefined':
    case 'string':
    case 'number':
    case 'boolean':
      return value
    case 'object':
      return value === null ? null : normalizeObject(value, depth)
    case 'bigint':
    case 'function':
    case 'symbol':
      return String(value)
  }
}

function normalizeObject(value: object, depth: number): unknown {
  if (value instanceof Error) {
    const { name, message, stack, cause } = value
    return { name, message, stack, ...(cause ? { cause: normalizeUnknown(cause, depth + 1) } : {}) }
  }
  if (Array.isArray(value)) {
    return value.slice(0, MAX_ARRAY_ITEMS).map((item) => normalizeUnknown(item, depth + 1))
  }
  const entries = Object.entries(value).slice(0, MAX_OBJECT_KEYS)
  return Object.fromEntries(
    entries.map(([key, field]) => [
      key,
      isCredential(key, field) ? '[masked]' : normalizeUnknown(field, depth + 1),
    ]),
  )
}

/** Only texts and objects are hidden: a number or a flag gives nothing away, and `maxTokens` is worth reading. */
function isCredential(key: string, value: unknown): boolean {
  return CREDENTIAL.test(key) && (typeof value === 'string' || (typeof value === 'object' && value !== null))
}

export function truncatePayload(payload: unknown): unknown {
  const text = JSON.stringify(payload) ?? ''
  if (text.length <= MAX_PAYLOAD_CHARS) return payload
  return { truncated: true, totalChars: text.length, preview: text.slice(0, MAX_PAYLOAD_CHARS) }
}
