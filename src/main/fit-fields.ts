/**
 * For records that people, programs and damaged disks write into a file: a field of another kind than in the example counts
 * as missing. Fields that the example does not name stay as they are.
 */
export function fitFields<Item extends object>(item: Item, example: object): Partial<Item> {
  const examples = new Map(Object.entries(example))
  const fields = Object.entries(item).map(([name, value]) => [
    name,
    examples.has(name) ? adapt(value, examples.get(name)) : value,
  ])
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
}

function adapt(value: unknown, example: unknown): unknown {
  if (Array.isArray(example)) return Array.isArray(value) ? value.filter(isLike(example[0])) : undefined
  if (!isLike(example)(value)) return undefined
  return typeof example === 'object' ? fitFields(Object(value), Object(example)) : value
}

const isLike = (example: unknown) => (value: unknown) =>
  typeof value === typeof example && value !== null && !Array.isArray(value)
