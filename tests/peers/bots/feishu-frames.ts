/** The frames of Feishu's event connection, which are Protocol Buffers with these fields. */

const [SEQUENCE, LOG_ID, SERVICE, METHOD, HEADERS, PAYLOAD] = [1, 2, 3, 4, 5, 8]
/**
 * The low three bits of a tag say how the value is written, and the field's number stands above
 * them: METHOD gives (4 << 3) | 0 = 32, PAYLOAD gives (8 << 3) | 2 = 66.
 */
const [NUMBER, BYTES] = [0, 2]

export interface Frame {
  /** 0: a ping or pong; 1: an event or its acknowledgement. */
  method: number
  headers: Record<string, string>
  payload: string
}

export function encodeFrame({ method, headers, payload }: Frame): Buffer {
  const numbers = [SEQUENCE, 1, LOG_ID, 1, SERVICE, 1, METHOD, method]
  const fields: Buffer[] = []
  for (let at = 0; at < numbers.length; at += 2)
    fields.push(varint(((numbers[at] ?? 0) << 3) | NUMBER), varint(numbers[at + 1] ?? 0))
  // A header is a message of its own inside the frame, with the key as field 1 and the value as
  // field 2.
  for (const [key, value] of Object.entries(headers))
    fields.push(bytes(HEADERS, Buffer.concat([bytes(1, Buffer.from(key)), bytes(2, Buffer.from(value))])))
  fields.push(bytes(PAYLOAD, Buffer.from(payload)))
  return Buffer.concat(fields)
}

export function decodeFrame(data: Buffer): Frame {
  const frame: Frame = { method: 0, headers: {}, payload: '' }
  for (const { field, number, content } of readFields(data)) {
    if (field === METHOD) frame.method = number
    if (field === PAYLOAD) frame.payload = String(content)
    if (field !== HEADERS) continue
    // The parts are taken by their place and not by their field number, so the key has to come
    // before the value, as `encodeFrame` writes them.
    const [key, value] = [...readFields(content)].map((part) => String(part.content))
    if (key) frame.headers[key] = value ?? ''
  }
  return frame
}

const bytes = (field: number, content: Buffer) =>
  Buffer.concat([varint((field << 3) | BYTES), varint(content.length), content])

/**
 * Writes the lowest seven bits first and adds 128 to a byte that another one follows: 300 becomes
 * 172, 2. Division keeps numbers beyond 32 bits whole, which a shift would not. The value may not
 * be negative.
 */
function varint(value: number): Buffer {
  const digits: number[] = []
  for (let rest = value; ; rest = Math.floor(rest / 128)) {
    if (rest < 128) return Buffer.from([...digits, rest])
    digits.push((rest % 128) | 128)
  }
}

function* readFields(data: Buffer) {
  let at = 0
  // Undoes `varint` and moves `at` on: 172, 2 gives 44 + 2 * 128 = 300. A byte past the end counts
  // as 0, which ends the loop.
  const read = () => {
    let value = 0
    for (let factor = 1; ; factor *= 128) {
      const byte = data[at++] ?? 0
      value += (byte & 127) * factor
      if (byte < 128) return value
    }
  }
  while (at < data.length) {
    const tag = read()
    const number = read()
    const isBytes = (tag & 7) === BYTES
    const content = isBytes ? data.subarray(at, at + number) : Buffer.alloc(0)
    if (isBytes) at += number
    yield { field: tag >> 3, number, content }
  }
}
