/**
 * What a folder shows comes and goes in a moment of its own, while the rows below make room. Only then: scrolling and
 * listing again move nothing.
 */
import { useRef, useState } from 'react'
import type { EntryRow } from './file-tree.ts'
import type { DrawnRow } from './use-tree-rows.ts'

const FOLDING_MS = 200

export function useFolding(shown: DrawnRow[]) {
  /** Those of a folder that has just been closed, by its path. */
  const [folding, setFolding] = useState<{ path: string; leaving: DrawnRow[] }>()
  const turns = useRef(0)

  return {
    isFolding: folding !== undefined,
    /** In their old order: a row that changes its place in the document would not move but jump. */
    drawn: shown.flatMap((drawn) =>
      drawn.row.entry && drawn.row.path === folding?.path ? [drawn, ...folding.leaving] : [drawn],
    ),

    async fold(folder: EntryRow, toggle: () => Promise<void>) {
      const turn = ++turns.current
      setFolding({ path: folder.path, leaving: folder.isOpen ? rowsIn(folder, shown) : [] })
      await toggle()
      setTimeout(() => turn === turns.current && setFolding(undefined), FOLDING_MS)
    },
  }
}

function rowsIn({ path, depth }: EntryRow, shown: DrawnRow[]): DrawnRow[] {
  const start = shown.findIndex(({ row }) => row.entry && row.path === path) + 1
  const end = shown.findIndex(({ row }, index) => index >= start && row.depth <= depth)
  // No row of the list any more: neither keys nor clicks find them.
  return shown.slice(start, end < 0 ? undefined : end).map((drawn) => ({ ...drawn, index: -1 }))
}
