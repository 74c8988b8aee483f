/** Reads the input of a tool call while the model is still writing it, so that its card can show it. */
import { Allow, parse } from 'partial-json'
import { type JsonObject, objectOf, parseObject } from '../../base/api/wire-json.ts'

/** What a cut text holds so far; undefined before the first whole key. */
export function parseToolInputSnapshot(
  text: string,
  toolName: string,
  parsed = parsePartial(text),
): JsonObject | undefined {
  const loose = toolName === 'Write' ? parseWriteInputLoosely(text) : {}
  const input = { ...loose, ...normalizeParsedToolInput(parsed) }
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
 * be written, and when nobody could use it. An adapter that has read the whole input itself is believed.
 */
export function completeToolInput(
  text: string,
  toolName: string,
  readByAdapter: JsonObject = {},
): JsonObject | undefined {
  const final = normalizeParsedToolInput(readByAdapter)
  const whole = parseObject(text)
  if (isNestedDeeper(final, DEEPEST) || isNestedDeeper(whole, DEEPEST)) return undefined
  if (whole) return { ...parseToolInputSnapshot(text, toolName, whole), ...final }
  return Object.keys(final).length || !text.trim() ? final : undefined
}

/** Some models put the input into a field of its own. */
function normalizeParsedToolInput(input: JsonObject): JsonObject {
  const [key, ...others] = Object.keys(input)
  const inner = objectOf(input.args)
  return key === 'args' && !others.length && inner === input.args ? inner : input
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
