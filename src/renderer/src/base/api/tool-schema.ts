import type { JsonSchema } from './provider.ts'
import { listOf, objectOf } from './wire-json.ts'

/**
 * The servers want an object with `properties` at the root of a tool's schema, and no choice between several
 * there. Of a choice they get everything that any of its variants allows; the tool itself checks the rest.
 */
export function normalizeToolSchema(schema: JsonSchema): JsonSchema {
  if ('properties' in schema) return schema
  const variants = [schema.oneOf, schema.anyOf].flatMap(listOf).map(objectOf)
  const properties: JsonSchema = {}
  for (const variant of variants) {
    for (const [name, definition] of Object.entries(objectOf(variant.properties)))
      properties[name] ??= definition
  }
  const [first = [], ...others] = variants.map((variant) => listOf(variant.required))
  const required = first.filter((name) => others.every((names) => names.includes(name)))
  return {
    type: 'object',
    properties,
    additionalProperties: false,
    ...(required.length && { required }),
  }
}
