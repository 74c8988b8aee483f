/** The blocks of a stored message. A message that is a plain text has none. */
export function parseBlocks(content: string): Record<string, unknown>[] {
  try {
    const blocks = JSON.parse(content)
    return Array.isArray(blocks) ? blocks : []
  } catch {
    return []
  }
}
