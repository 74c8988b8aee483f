import type { EntryRow, TreeRow } from './file-tree.ts'

/** Where a key leads from a row, as trees have it everywhere; "toggle" opens or closes the folder. */
export function walkTree(
  rows: TreeRow[],
  index: number,
  key: string,
  page: number,
): number | 'toggle' | undefined {
  const row = rows[index]
  const last = rows.length - 1
  switch (key) {
    case 'ArrowDown':
      return Math.min(index + 1, last)
    case 'ArrowUp':
      return Math.max(index - 1, 0)
    case 'PageDown':
      return Math.min(index + page, last)
    case 'PageUp':
      return Math.max(index - page, 0)
    case 'Home':
      return 0
    case 'End':
      return last
    case 'ArrowRight':
      if (row?.entry?.type !== 'directory' || row.isIgnored) return index
      if (!row.isOpen) return 'toggle'
      return rows[index + 1]?.parent === row.path ? index + 1 : index
    case 'ArrowLeft': {
      if (row?.isOpen) return 'toggle'
      const parent = rows.findIndex(({ entry, path }) => entry && path === row?.parent)
      return parent < 0 ? index : parent
    }
    default:
      return undefined
  }
}

/** Where the keyboard goes on when the row has gone, with all that is in it. */
export function neighbourOf(rows: TreeRow[], { path, depth }: EntryRow): TreeRow | undefined {
  const index = rows.findIndex((row) => row.entry && row.path === path)
  const isOutside = (row: TreeRow) => row.depth <= depth
  return rows.slice(index + 1).find(isOutside) ?? rows.slice(0, index).findLast(isOutside)
}
