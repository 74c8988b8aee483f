/**
 * The part of a file that a player or a PDF viewer asks for. Undefined stands for the whole file, which is also a good
 * answer to a header that is not understood here.
 */
export function readRange(
  header: string | undefined,
  size: number,
): { start: number; end: number } | 'outside' | undefined {
  const [, first, last] = header?.match(/^bytes=(\d*)-(\d*)$/) ?? []
  if (!first && !last) return undefined
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  if (start >= size) return 'outside'
  return start <= end ? { start, end } : undefined
}
