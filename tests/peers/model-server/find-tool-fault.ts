/**
 * Finds what the strictest services refuse about the tools that a model is offered. They refuse the whole request, whatever
 * it is about.
 */

type Json = Record<string, unknown>

/**
 * Serves for the ids of tool calls too. It has no dot, unlike `PROPERTY`: a tool called `odd.name`
 * is refused, a property of that name is not.
 */
export const NAME = /^[\w-]{1,128}$/
const PROPERTY = /^[\w.-]{1,64}$/
const MOST_TOOLS = 128

/**
 * The number is checked first, so 129 tools are refused whatever they look like. Otherwise the
 * first tool with a fault decides.
 */
export function findToolFault(tools: Json[]): string | undefined {
  if (tools.length > MOST_TOOLS)
    return `Invalid 'tools': array too long. Expected an array with maximum length ${MOST_TOOLS}, but got an array with length ${tools.length} instead.`
  return tools.map(findFault).find(Boolean)
}

function findFault(tool: Json, index: number): string | undefined {
  // The formats wrap a tool differently: under `function` or flat, with the schema in `parameters`
  // or `input_schema`. A missing schema becomes an empty one and fails the check for an object
  // below.
  const { name, parameters, input_schema } = (tool.function ?? tool) as Json
  const schema = (parameters ?? input_schema ?? {}) as Json
  if (!NAME.test(String(name))) return `tools: the name "${name}" does not match ${NAME}`
  if (schema.type !== 'object' || !schema.properties)
    return `tools.${name}: an object with properties is required`
  // Only the keys of the schema itself count; the same words deeper inside are allowed.
  const choice = ['oneOf', 'anyOf', 'allOf', 'not'].find((key) => key in schema)
  if (choice) return `tools.${name}: ${choice} is not supported at the top level`
  for (const { key, value } of listProperties(schema)) {
    if (!PROPERTY.test(key))
      return `tools.${index}.custom.input_schema.properties: Property keys should match pattern '^[a-zA-Z0-9_.-]{1,64}$'`
    if (value.type === 'array' && !value.items)
      return `Invalid schema for function '${name}': In context=('properties', '${key}'), array schema missing items.`
  }
  return undefined
}

/** All properties of a schema, at any depth. */
function listProperties(schema: unknown): { key: string; value: Json }[] {
  if (typeof schema !== 'object' || !schema) return []
  // `properties` is taken out because its keys are names, not keywords. The rest is searched by
  // value, which reaches `items` or the entries of `anyOf`: an array `a` whose items have a
  // property `b` gives `a`, then `b`.
  const { properties, ...rest } = schema as Json
  const own = Object.entries((properties ?? {}) as Record<string, Json>)
  return [
    ...own.flatMap(([key, value]) => [{ key, value }, ...listProperties(value)]),
    ...Object.values(rest).flatMap(listProperties),
  ]
}
