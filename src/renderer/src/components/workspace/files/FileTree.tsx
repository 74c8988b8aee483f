/** The rows of the working folder, with their keys and their menu. */
import { type KeyboardEvent, type MouseEvent, useMemo, useRef, useState } from 'react'
import { toast } from 'sonner'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { addTyped, findByTyping } from '../../dialogs/folder-entries.ts'
import { ContextMenu } from '../../ui/Menu.tsx'
import { isComposing } from '../../ui/typing-keys.ts'
import { type Edit, fieldOf, fileEdits } from './file-edits.ts'
import { type FileActions, fileMenu } from './file-menu.tsx'
import { type EntryRow, listRows, rootRow, type TreeRow } from './file-tree.ts'
import { InlineInput } from './InlineInput.tsx'
import { TreeItem } from './TreeItem.tsx'
import { neighbourOf, walkTree } from './tree-keys.ts'
import { useCopyPath } from './use-copy-path.ts'
import type { useFileTree } from './use-file-tree.ts'
import { useFolding } from './use-folding.ts'
import { findIndex, rowKey, useTreeRows } from './use-tree-rows.ts'

interface FileTreeProps {
  label: string
  root: string
  files: ReturnType<typeof useFileTree>
  /** The path of the entry that was chosen last, where it is shown. */
  current?: string | undefined
  onChoose?(entry: DirEntry): void
  /** Opens a file. Absent beside a conversation, where files open in the preview panel. */
  onOpenFile?: ((entry: DirEntry) => void) | undefined
  moreActions?: FileActions['more']
}

/**
 * Data runs one way: listRows turns the tree into flat rows, useTreeRows picks those to draw, and
 * each becomes a TreeItem. Events come back the other way. They bubble to one handler for the
 * whole tree, which turns the target into an index in `rows`, so an index is good only for the
 * rows of the same draw.
 */
export function FileTree({ label, root, files, current, onChoose, onOpenFile, moreActions }: FileTreeProps) {
  const { place, tree, toggle, loadMore } = files
  const [edit, setEdit] = useState<Edit>()
  const [menuRow, setMenuRow] = useState<EntryRow>()
  // Set by runLater when a command is picked, then run and emptied once the menu has closed. It is
  // a ref because nothing drawn depends on it.
  const afterMenu = useRef<() => void>(undefined)
  const typed = useRef({ text: '', at: 0 })
  const { copied, copy } = useCopyPath(tree, root, !onOpenFile)

  // The memo below takes this instead of the whole edit, so that beginning a rename, which leaves
  // it undefined, does not list the rows again.
  const newItemParent = edit?.newItemParent
  const [showsAll, isRemote] = [onOpenFile !== undefined, place.sshConnectionId !== undefined]
  const rows = useMemo(
    () => listRows({ tree, root, newItemParent, showsAll, isRemote }),
    [tree, root, newItemParent, showsAll, isRemote],
  )
  const { area, first, height, shown, rowsInSight, focusRow, onFocus } = useTreeRows(rows, current)
  const { isFolding, drawn, fold } = useFolding(shown)
  // Made anew on each draw, so its functions see the edit of that draw. While one of them waits, a
  // later edit may have begun, which is why confirm compares the two before it closes the field.
  const edits = fileEdits({ files, edit, setEdit, focusRow })

  // An ignored folder is reported to onChoose like any other entry, but does not open.
  const choose = (row: EntryRow) => {
    const { entry } = row
    onChoose?.(entry)
    if (entry.type === 'file' && onOpenFile) onOpenFile(entry)
    else if (entry.type === 'file')
      useUIStore.getState().openFilePreview(entry.path, undefined, place.sshConnectionId)
    else if (!row.isIgnored) void fold(row, () => toggle(entry.path))
  }
  // The row that asks for more stands for no entry, so its parent names the folder to go on with.
  const addMore = async ({ parent }: TreeRow) => {
    const problem = await loadMore(parent)
    if (problem) toast.error(problem)
  }
  const remove = (row: EntryRow) => {
    // The dialog that asks about deleting returns the focus to where it was. The row will be gone by then, so the tree takes
    // the focus first.
    area.current?.focus()
    // Looked up while the row is still in the list. It is passed on as a key, since indexes shift
    // once the folder is listed again.
    const next = neighbourOf(rows, row)
    void edits.remove(row, next && rowKey(next))
  }

  const click = ({ target }: MouseEvent) => {
    // An index outside the list, such as -1, gives undefined, and the click then does nothing.
    const row = rows[findIndex(target)]
    if (row?.note === 'more') void addMore(row)
    if (!row?.entry || target instanceof HTMLInputElement) return
    // The copy button has no handler of its own. `closest` also finds it when the click hits the
    // icon inside it.
    if (target instanceof Element && target.closest('button')) void copy(row)
    else choose(row)
  }
  const pressKey = (event: KeyboardEvent) => {
    const index = findIndex(event.target)
    const row = rows[index]
    const isCommand = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey
    // Keys typed in the name field bubble up to here. Without this check, a letter would move the
    // focus to another row, and Delete would ask about deleting the entry.
    if (!row || isCommand || isComposing(event) || event.target instanceof HTMLInputElement) return
    // The last argument is one row less than is in sight, but at least 1: with 20 rows in sight it
    // is 19, with none it is 1.
    const way = walkTree(rows, index, event.key, Math.max(rowsInSight - 1, 1))
    // Tested by type, because index 0 is a valid answer and would count as false.
    if (typeof way === 'number') focusIndex(way)
    else if (row.note === 'more' && event.key === 'Enter') void addMore(row)
    else if (!row.entry) return
    else if (way === 'toggle' || event.key === 'Enter') choose(row)
    else if (event.key === 'F2') edits.rename(row)
    else if (event.key === 'Delete') remove(row)
    else if (event.key.length === 1) {
      // Rows without an entry get an empty name instead of being left out, so that positions in
      // `names` equal those in `rows`.
      const names = rows.map(({ entry }) => ({ name: entry?.name ?? '' }))
      focusIndex(findByTyping(names, addTyped(typed.current, event), index))
    } else return
    // Reached by the keys handled above. The others have returned and keep what the browser does
    // with them.
    event.preventDefault()
  }
  const focusIndex = (index: number) => rows[index] && focusRow(rowKey(rows[index]))

  const openMenu = (event: MouseEvent) => {
    const row = rows[findIndex(event.target)]
    if (event.target instanceof HTMLInputElement) return event.preventDefault()
    // Where no entry was clicked, the menu is about the folder that is listed there.
    const folder = rows.find(({ entry, path }) => entry && path === row?.parent)
    // Right-clicking a note below the open folder /a gives the row of /a. On blank space, or on a
    // note directly below the root, no listed folder matches, and the root's own row is taken.
    setMenuRow((row?.entry && row) || (folder?.entry && folder) || rootRow(root))
  }
  const runLater = (action: () => void) => {
    afterMenu.current = action
  }
  // Compared by key, not by object, since a new listing may hold another row for the same entry.
  const isEdited = (row: TreeRow) =>
    row.entry ? edit?.renaming && rowKey(edit.renaming) === rowKey(row) : row.note === 'field'

  return (
    // One menu for all rows. An action runs once the menu has closed: before that, the menu would take the focus from the
    // field that the action opens.
    <ContextMenu
      entries={() =>
        menuRow ? fileMenu(menuRow, { ...edits, copy, remove, more: moreActions }, runLater) : []
      }
      onCloseAutoFocus={(event) => {
        setMenuRow(undefined)
        // The menu was closed without a choice, so it may hand the focus back in its usual way.
        if (!afterMenu.current) return
        event.preventDefault()
        afterMenu.current()
        // Otherwise closing the next menu without a choice would run this action again.
        afterMenu.current = undefined
      }}
    >
      <div
        ref={area}
        role="tree"
        tabIndex={-1}
        aria-label={label}
        className="file-rows"
        data-folding={isFolding || undefined}
        onClick={click}
        onKeyDown={pressKey}
        onFocus={onFocus}
        onContextMenu={openMenu}
      >
        <div style={{ height }}>
          {drawn.map(({ row, index, top }) => (
            <TreeItem
              key={rowKey(row)}
              row={row}
              index={index}
              top={top}
              isFirst={index === first}
              hasMenu={menuRow !== undefined && rowKey(menuRow) === rowKey(row)}
              isCurrent={row.entry !== undefined && row.path === current}
              isCopied={row.path === copied}
              isNewFolder={edit?.newItemType === 'directory'}
              field={
                edit &&
                isEdited(row) && (
                  <InlineInput {...fieldOf(edit)} onConfirm={edits.confirm} onCancel={edits.cancel} />
                )
              }
            />
          ))}
        </div>
      </div>
    </ContextMenu>
  )
}
