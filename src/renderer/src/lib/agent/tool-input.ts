/** Reads the input of a tool call while the model is still writing it, so that its card can show it. */
import { Allow, parse } from 'partial-json'
import type { JsonSchema, ToolDefinition } from '../../base/api/provider.ts'
import { normalizeToolSchema } from '../../base/api/tool-schema.ts'
import { isObject, type JsonObject, objectOf, parseObject } from '../../base/api/wire-json.ts'

/** One that is not offered has no schema. */
type CalledTool = Pick<ToolDefinition, 'name'> & Partial<ToolDefinition>

/** What a cut text holds so far; undefined before the first whole key. */
export function parseToolInputSnapshot(text: string, tool: CalledTool): JsonObject | undefined {
  const input = fitInput(parsePartial(text), text, tool)
  return Object.keys(input).length && !isNestedDeeper(input, DEEPEST) ? input : undefined
}

/** A model that got into a loop opens bracket after bracket. Written back as JSON, that fails at some depth. */
const DEEPEST = 200

function isNestedDeeper(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null) return false
  return !levels || Object.values(value).some((inner) => isNestedDeeper(inner, levels - 1))
}

/**
 * The input to run a call with: undefined when the text ended before it was whole, since half a file must not
 * be written, and when nobody could use it.
 */
export function completeToolInput(text: string, tool: CalledTool): JsonObject | undefined {
  const input = NO_INPUT.test(text) ? {} : parseObject(text)
  return input && !isNestedDeeper(input, DEEPEST) ? fitInput(input, text, tool) : undefined
}

const NO_INPUT = /^\s*(null|\[\s*\])?\s*$/

/** As the tool asks for it, where the model has meant the same. */
function fitInput(input: JsonObject, text: string, { name, inputSchema }: CalledTool): JsonObject {
  const fields = inputSchema && normalizeToolSchema(inputSchema)
  const [key, ...others] = Object.keys(input)
  // Some models put the whole input into a field of its own.
  const isWrapped = key === 'args' && !others.length && isObject(input.args) && !hasField(fields, 'args')
  const loose = name === 'Write' ? parseWriteInputLoosely(text) : {}
  return { ...loose, ...objectOf(fitValue(isWrapped ? input.args : input, fields)) }
}

const hasField = (schema: JsonSchema | undefined, name: string) =>
  Object.hasOwn(objectOf(schema?.properties), name)

function fitValue(given: unknown, schema: unknown): unknown {
  const { type, properties, items } = objectOf(schema)
  const value = typeof given === 'string' ? unquote(given, type) : given
  if (isObject(value) && isObject(properties)) {
    const fitted = Object.entries(value).map(([given, inner]) => {
      const name = Object.hasOwn(properties, given) ? given : findMeant(given, value, properties)
      return [name, fitValue(inner, properties[name])]
    })
    return Object.fromEntries(fitted)
  }
  return Array.isArray(value) && isObject(items) ? value.map((inner) => fitValue(inner, items)) : value
}

/** Models mix up how tools write their fields, such as `taskId` and `task_id`, and some call every file a path. */
function findMeant(given: string, input: JsonObject, properties: JsonObject): string {
  const bare = (name: string) => name.replaceAll('_', '').toLowerCase()
  const wanted = given === 'path' ? 'filepath' : bare(given)
  const isMeant = (name: string) => bare(name) === wanted && !Object.hasOwn(input, name)
  return Object.keys(properties).find(isMeant) ?? given
}

const TYPES: Record<string, (value: unknown) => boolean> = {
  boolean: (value) => typeof value === 'boolean',
  number: Number.isFinite,
  integer: Number.isInteger,
  object: isObject,
  array: Array.isArray,
}

/**
 * Some models put quotes around what is no text. A tool would take "false" for a yes, and find nothing in a list or an
 * object, however often the model sends it again.
 */
function unquote(text: string, type: unknown): unknown {
  const isMeant = TYPES[String(type)]
  if (!isMeant) return text
  try {
    const value: unknown = JSON.parse(type === 'boolean' ? text.toLowerCase() : text)
    return isMeant(value) && !isNestedDeeper(value, DEEPEST) ? value : text
  } catch {
    return text
  }
}

function parsePartial(text: string): JsonObject {
  try {
    return objectOf(parse(text, Allow.ALL))
  } catch {
    return {}
  }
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
