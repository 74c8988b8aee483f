/**
 * Some servers write each field that an answer could have, with nothing in it. The library refuses such a message, and whoever
 * has asked would wait for an hour.
 */
import { type JSONRPCMessage, JSONRPCMessageSchema } from '@modelcontextprotocol/sdk/types.js'
import { parseForeignJson } from '../foreign-json.ts'

/** Fails for what is no message at all. */
export function fitMessage(given: unknown): JSONRPCMessage {
  try {
    return JSONRPCMessageSchema.parse(given)
  } catch (refusal) {
    const { id, result, error } = Object(given)
    if (id === undefined || id === null || (!error && result === undefined)) throw refusal
    if (!error) return { jsonrpc: '2.0', id, result: Object(result) }
    const { code, message } = Object(error)
    return {
      jsonrpc: '2.0',
      id,
      error: { code: Number(code) || -32000, message: String(message ?? JSON.stringify(error)) },
    }
  }
}

/**
 * Mends the messages of an answer over HTTP, which may hold several. Most answers contain neither "error" nor null, and stay
 * as they are.
 */
export function fitAnswer(answer: Buffer): Buffer {
  if (!answer.includes('"error"') && !answer.includes('null')) return answer
  return Buffer.from(
    answer.toString().replace(MESSAGE, (_, field: string, text: string) => field + fitText(text)),
  )
}

/** A message that fills the whole text, or a line of a stream. */
const MESSAGE = /^(data: ?|)([{[][^\r\n]*)$/gm

function fitText(text: string): string {
  try {
    const given = parseForeignJson(text)
    return JSON.stringify(Array.isArray(given) ? given.map(fitMessage) : fitMessage(given))
  } catch {
    // A text that cannot be read stays as it is: the library says what is wrong with it.
    return text
  }
}
