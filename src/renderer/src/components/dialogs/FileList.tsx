/*
 * Shows a folder's entries as a listbox that keeps the focus on its outer box and names the
 * current row through `aria-activedescendant`. The caller owns the selection: keys and clicks
 * report an entry through `onSelect`, and the new `selected` name comes back as a prop, is turned
 * into an index and scrolled into sight. Rows outside the visible range are not drawn; the inner
 * box keeps their height, so row numbers and scroll positions can be computed from each other.
 */
import { File, Folder } from 'lucide-react'
import { type KeyboardEvent, type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { useRowsInSight } from '../ui/rows-in-sight.ts'
import { isComposing } from '../ui/typing-keys.ts'
import { addTyped, findByTyping } from './folder-entries.ts'

/**
 * Height of one row in pixels. The drawn rows must have this height, as the padding above them,
 * the scroll positions and the page size are all multiples of it.
 */
const ROW = 26
/** The space above the first row and below the last one. */
const PADDING = 6

export interface FileListHandle {
  focus(): void
}

export interface FileListProps {
  ref?: Ref<FileListHandle>
  /** Whether the list takes the focus when it appears. */
  takesFocus: boolean
  label: string
  entries: DirEntry[]
  selected: string | undefined
  onSelect(entry: DirEntry): void
  /** Called on Enter and on a double click. */
  onOpen(entry: DirEntry): void
  onUp(): void
}

/** Draws only the rows in sight: a folder of 10,000 files scrolls like one of ten. */
export function FileList({
  ref,
  takesFocus,
  label,
  entries,
  selected,
  onSelect,
  onOpen,
  onUp,
}: FileListProps) {
  const box = useRef<HTMLDivElement>(null)
  // A ref will do, since `addTyped` changes the object in place and nothing drawn depends on it.
  const typed = useRef({ text: '', at: 0 })
  const { firstRow, lastRow } = useRowsInSight(box, entries.length, ROW)
  // Is -1 when nothing is selected or the selected name is not among the entries shown; the code
  // below relies on that.
  const current = entries.findIndex(({ name }) => name === selected)
  useImperativeHandle(ref, () => ({ focus: () => box.current?.focus() }), [])

  useLayoutEffect(() => {
    if (takesFocus) box.current?.focus()
  }, [takesFocus])

  // The selected row comes into sight; a folder without one begins at its top.
  useLayoutEffect(() => {
    const element = box.current
    if (!element) return
    const top = entries[current] ? current * ROW : 0
    // The smallest scroll position that shows the whole row and the padding below it. For row 20
    // in a box 260 high, `top` is 520 and `lowest` is 520 + 26 + 12 - 260 = 298.
    const lowest = top + ROW + 2 * PADDING - element.clientHeight
    if (!entries[current] || top < element.scrollTop) element.scrollTop = top
    else if (lowest > element.scrollTop) element.scrollTop = lowest
  }, [entries, current])

  const keyDown = (event: KeyboardEvent) => {
    if (isComposing(event) || event.ctrlKey || event.metaKey) return
    const entry = entries[current]
    // Two rows less than fit, so that a page overlaps the last one: 260 / 26 gives 10, hence 8. At
    // least 1, so that the keys still move in a very low box.
    const page = Math.max(1, Math.ceil((box.current?.clientHeight ?? 0) / ROW) - 2)
    const targets: Record<string, number> = {
      ArrowDown: current + 1,
      ArrowUp: current < 0 ? entries.length - 1 : current - 1,
      PageDown: current + page,
      PageUp: current - page,
      Home: 0,
      End: entries.length - 1,
    }
    // With Alt held no target counts, which leaves Alt+ArrowUp free to reach `onUp` below.
    const target = event.altKey ? undefined : targets[event.key]
    if (target !== undefined) select(Math.max(0, Math.min(target, entries.length - 1)))
    else if (event.key === 'Enter' && entry) onOpen(entry)
    else if (event.key === 'Backspace' || (event.altKey && event.key === 'ArrowUp')) onUp()
    else if (event.key.length === 1 && !event.altKey && !(event.key === ' ' && !typed.current.text)) {
      select(findByTyping(entries, addTyped(typed.current, event), current))
    } else return
    event.preventDefault()
  }
  const select = (index: number) => {
    // Finds nothing in an empty list, or for the -1 that a search without a match returns when no
    // row was selected.
    const entry = entries[index]
    if (entry) onSelect(entry)
  }

  return (
    <div
      ref={box}
      role="listbox"
      tabIndex={0}
      aria-label={label}
      aria-activedescendant={current < 0 ? undefined : `file-${current}`}
      data-takes-focus={takesFocus || undefined}
      onKeyDown={keyDown}
    >
      <div style={{ height: entries.length * ROW, paddingTop: firstRow * ROW }}>
        {entries.slice(firstRow, lastRow + 1).map((entry, offset) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the list takes the keys for all
          <div
            key={entry.name}
            id={`file-${firstRow + offset}`}
            role="option"
            aria-selected={entry.name === selected}
            aria-setsize={entries.length}
            aria-posinset={firstRow + offset + 1}
            title={entry.name}
            className="ui-file"
            onClick={() => onSelect(entry)}
            onDoubleClick={() => onOpen(entry)}
          >
            {entry.type === 'directory' ? <Folder aria-hidden data-folder /> : <File aria-hidden />}
            <span className="truncate">{entry.name}</span>
          </div>
        ))}
      </div>
    </div>
  )
}
