/** Reads the input of a tool call while the model is still writing it, so that its card can show it. */
import { Allow, parse } from 'partial-json'
import type { JsonSchema, ToolDefinition } from '../../base/api/provider.ts'
import { normalizeToolSchema } from '../../base/api/tool-schema.ts'
import { isObject, type JsonObject, objectOf, parseObject } from '../../base/api/wire-json.ts'
import { DEEPEST, fitToSchema, isEndless } from './fit-to-schema.ts'

/** A tool that is not offered has no schema. */
type CalledTool = Pick<ToolDefinition, 'name'> & Partial<ToolDefinition>

/** Reads the beginning of an input that is still being written; undefined before the first whole key. */
export function parseToolInputSnapshot(text: string, tool: CalledTool): JsonObject | undefined {
  const input = fitInput(parsePartial(text), text, tool)
  return Object.keys(input).length && !isEndless(input) ? input : undefined
}

/**
 * The input to run a call with: undefined when the text ended before it was whole, since half a file must not
 * be written, and when nobody could use it.
 */
export function completeToolInput(text: string, tool: CalledTool): JsonObject | undefined {
  const input = NO_INPUT.test(text) ? {} : (parseObject(text) ?? parseObject(mendJson(text)))
  return input && !isEndless(input) ? fitInput(input, text, tool) : undefined
}

/** Why an input that has come to its end cannot be parsed; undefined for one that was cut off. */
export function findFault(text: string): string | undefined {
  if (!text.trimEnd().endsWith('}')) return undefined
  try {
    JSON.parse(mendJson(text))
    return undefined
  } catch (error) {
    return error instanceof Error ? error.message : String(error)
  }
}

/**
 * Mends what some models write wrongly, where it can be meant in one way only: line breaks and tabs as they are, a backslash
 * before an apostrophe, a comma behind the last value, and the whole input written twice.
 */
function mendJson(given: string): string {
  const text = given.trim()
  const half = text.slice(0, text.length / 2).trimEnd()
  const once = half.endsWith('}') && text.slice(Math.ceil(text.length / 2)).trimStart() === half ? half : text
  return once.replace(/"[^"\\]*(?:\\.[^"\\]*)*(?:"|\\?$)|,(?=\s*[}\]])/gs, (part) =>
    part === ',' ? '' : part.replace(/\\.|\p{Cc}/gsu, (sign) => MENDED[sign] ?? sign),
  )
}

const MENDED: Record<string, string> = { '\n': '\\n', '\r': '\\r', '\t': '\\t', "\\'": "'" }

const NO_INPUT = /^\s*(null|\[\s*\])?\s*$/

/** Brings the input into the form that the tool asks for, where the model has meant the same. */
function fitInput(input: JsonObject, text: string, { name, inputSchema }: CalledTool): JsonObject {
  const fields = inputSchema && normalizeToolSchema(inputSchema)
  const [key, ...others] = Object.keys(input)
  // Some models put the whole input into a field of its own.
  const isWrapped = key === 'args' && !others.length && isObject(input.args) && !hasField(fields, 'args')
  const loose = name === 'Write' ? parseWriteInputLoosely(text) : {}
  return { ...loose, ...objectOf(fitToSchema(isWrapped ? input.args : input, fields)) }
}

const hasField = (schema: JsonSchema | undefined, name: string) =>
  Object.hasOwn(objectOf(schema?.properties), name)

function parsePartial(text: string): JsonObject {
  if (opensEndlessly(text)) return {}
  try {
    return objectOf(parse(text, Allow.ALL))
  } catch {
    return {}
  }
}

/** Each open bracket makes half a text slower to read: a model that opens them in a loop would freeze the window. */
function opensEndlessly(text: string): boolean {
  let depth = 0
  let isQuoted = false
  for (let place = 0; place < text.length && depth <= DEEPEST; place++) {
    const character = text.charAt(place)
    if (character === '\\') place++
    else if (character === '"') isQuoted = !isQuoted
    else if (isQuoted) continue
    else if ('[{'.includes(character)) depth++
    else if (']}'.includes(character)) depth--
  }
  return depth > DEEPEST
}

/** Models escape a file's content wrongly now and then; the card shows it all the same. */
function parseWriteInputLoosely(text: string): JsonObject {
  const path = readLooseJsonStringField(text, 'file_path') ?? readLooseJsonStringField(text, 'path')
  const content = readLooseJsonStringField(text, 'content')
  return { ...(path !== undefined && { file_path: path }), ...(content !== undefined && { content }) }
}

const ESCAPES: Record<string, string> = { n: '\n', r: '\r', t: '\t' }

function readLooseJsonStringField(text: string, key: string): string | undefined {
  const field = new RegExp(`"${key}"\\s*:\\s*"([^"\\\\]*(?:\\\\.[^"\\\\]*)*\\\\?)`, 's')
  const [, value] = text.match(field) ?? []
  return value?.replace(/\\(.)/gs, (_escape, character) => ESCAPES[character] ?? character)
}
