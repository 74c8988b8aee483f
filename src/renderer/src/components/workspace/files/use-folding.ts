/**
 * When a folder opens or closes, its rows fade in or out while those below make room. Nothing else moves rows: neither
 * scrolling nor listing again.
 */
import { useRef, useState } from 'react'
import type { EntryRow } from './file-tree.ts'
import type { DrawnRow } from './use-tree-rows.ts'

const FOLDING_MS = 200

export function useFolding(shown: DrawnRow[]) {
  /** The folder that was just opened or closed, with the rows that leave. */
  const [folding, setFolding] = useState<{ path: string; leaving: DrawnRow[] }>()
  const turns = useRef(0)

  return {
    isFolding: folding !== undefined,
    /** Leaving rows stay behind their folder: a row that changes its place in the document would jump instead of moving. */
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
  // Leaving rows have the index -1, since they are no longer in the list: neither keys nor clicks find them.
  return shown.slice(start, end < 0 ? undefined : end).map((drawn) => ({ ...drawn, index: -1 }))
}
