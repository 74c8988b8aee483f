/**
 * Brings the input schema of a server's tool into a form that every model's service takes. Some refuse names of properties
 * that servers like to use, such as "$filter", and with them each request, whatever it is about.
 */
import type { JsonSchema } from '../../base/api/provider.ts'
import { normalizeToolSchema } from '../../base/api/tool-schema.ts'
import { isObject, type JsonObject } from '../../base/api/wire-json.ts'

const TAKEN_NAME = /^[\w.-]{1,64}$/

export interface SendableSchema {
  schema: JsonSchema
  /** Gives the input its original names back, which the server knows. */
  restore(input: JsonObject): JsonObject
}

export function toSendableSchema(given: JsonSchema): SendableSchema {
  const { properties, required, $defs, definitions } = given
  const hasChoice = !properties && (given.oneOf || given.anyOf)
  const root = hasChoice
    ? normalizeToolSchema(given)
    : { properties: properties ?? {}, required: required ?? [] }
  // Keeps only these fields, and the definitions to which properties may refer.
  const whole = {
    type: 'object',
    ...root,
    ...($defs !== undefined && { $defs }),
    ...(definitions !== undefined && { definitions }),
  }
  const names = nameProperties(whole)
  const originals = new Map([...names].map(([original, name]) => [name, original]))
  return {
    schema: adapt(whole, names) as JsonSchema,
    restore: (input) => (originals.size ? (rename(input, originals) as JsonObject) : input),
  }
}

/** New names for properties that need one. Each is unique in the whole schema, so that it leads back everywhere. */
function nameProperties(schema: JsonSchema): Map<string, string> {
  const all = new Set(listProperties(schema))
  const names = new Map<string, string>()
  for (const original of all) {
    if (TAKEN_NAME.test(original)) continue
    const base = original.replace(/[^\w.-]/g, '_').slice(0, 60) || '_'
    let name = base
    for (let count = 2; all.has(name); count++) name = `${base}_${count}`
    all.add(name)
    names.set(original, name)
  }
  return names
}

function listProperties(schema: unknown): string[] {
  if (Array.isArray(schema)) return schema.flatMap(listProperties)
  if (!isObject(schema)) return []
  const own = isObject(schema.properties) ? Object.keys(schema.properties) : []
  return [...own, ...Object.values(schema).flatMap(listProperties)]
}

function adapt(schema: unknown, names: Map<string, string>): unknown {
  if (Array.isArray(schema)) return schema.map((entry) => adapt(entry, names))
  if (!isObject(schema)) return schema
  const adapted = Object.fromEntries(
    Object.entries(schema).map(([key, value]) => {
      if (key === 'properties' && isObject(value)) return [key, adaptProperties(value, names)]
      if (key === 'required' && Array.isArray(value))
        return [key, value.map((name) => names.get(name) ?? name)]
      return [key, adapt(value, names)]
    }),
  )
  // Some model services refuse a list that does not say what it holds, so `items` is added.
  return [schema.type].flat().includes('array') && !('items' in schema) ? { ...adapted, items: {} } : adapted
}

const adaptProperties = (properties: JsonObject, names: Map<string, string>) =>
  Object.fromEntries(
    Object.entries(properties).map(([name, schema]) => [names.get(name) ?? name, adapt(schema, names)]),
  )

function rename(value: unknown, names: Map<string, string>): unknown {
  if (Array.isArray(value)) return value.map((entry) => rename(entry, names))
  if (!isObject(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, entry]) => [names.get(name) ?? name, rename(entry, names)]),
  )
}
