/**
 * What a server's tool wants to be given, in the form in which every model's service takes it. Some refuse names of
 * properties that others are fond of, such as "$filter", and with them each request, whatever it is about.
 */
import type { JsonSchema } from '../../base/api/provider.ts'
import { normalizeToolSchema } from '../../base/api/tool-schema.ts'
import { isObject, type JsonObject } from '../../base/api/wire-json.ts'

const TAKEN_NAME = /^[\w.-]{1,64}$/

export interface SendableSchema {
  schema: JsonSchema
  /** The input with the names that the server knows. */
  restore(input: JsonObject): JsonObject
}

export function toSendableSchema(given: JsonSchema): SendableSchema {
  const { properties, required, $defs, definitions } = given
  const hasChoice = !properties && (given.oneOf || given.anyOf)
  const root = hasChoice
    ? normalizeToolSchema(given)
    : { properties: properties ?? {}, required: required ?? [] }
  // Of the rest only what the properties may refer to.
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

/** Of those that have to change: each its own one in the whole schema, so that the way back is the same everywhere. */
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
  // Some services want to know what a list holds, be it anything.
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
