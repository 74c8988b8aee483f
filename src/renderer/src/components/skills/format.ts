/**
 * Turns a byte count, or the sum over a list of files, into a short label; an empty list gives 0
 * B.
 */
const UNITS = ['B', 'KB', 'MB']

/** 1023 B, 1.5 KB, 12.0 MB. */
export function formatSize(bytes: number): string {
  const unit = bytes < 1024 ? 0 : bytes < 1024 * 1024 ? 1 : 2
  return `${(bytes / 1024 ** unit).toFixed(unit ? 1 : 0)} ${UNITS[unit]}`
}

export const sizeOfAll = (files: { size: number }[]): string =>
  formatSize(files.reduce((sum, { size }) => sum + size, 0))
