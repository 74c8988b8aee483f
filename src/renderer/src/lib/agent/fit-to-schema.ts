/** Turns input that nearly keeps to the schema of a tool into what the model has meant. */
import { isObject, type JsonObject, objectOf } from '../../base/api/wire-json.ts'

export function fitToSchema(given: unknown, schema: unknown): unknown {
  const { type, properties, items } = objectOf(schema)
  const value = typeof given === 'string' ? unquote(given, type) : given
  if (isObject(value) && isObject(properties)) {
    const fitted = Object.entries(value).map(([given, inner]) => {
      const name = Object.hasOwn(properties, given) ? given : findMeant(given, value, properties)
      return [name, fitToSchema(inner, properties[name])]
    })
    return Object.fromEntries(fitted)
  }
  return Array.isArray(value) && isObject(items) ? value.map((inner) => fitToSchema(inner, items)) : value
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
    return isMeant(value) && !isEndless(value) ? value : text
  } catch {
    return text
  }
}

/** A model that got into a loop opens bracket after bracket. Written back as JSON, that fails at some depth. */
export const DEEPEST = 200

export const isEndless = (value: unknown) => isNestedDeeper(value, DEEPEST)

function isNestedDeeper(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null) return false
  return !levels || Object.values(value).some((inner) => isNestedDeeper(inner, levels - 1))
}
