'use client'
import { Search } from 'lucide-react'
import { useRouter } from 'next/navigation'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { SearchResults } from './SearchResults.tsx'
import { useSearch } from './use-search.ts'
import './search.css'

/** Finds places in the documentation while one writes. Arrows choose one, Enter opens it. */
export function SearchDialog({ onClose }: { onClose: () => void }) {
  const dialog = useRef<HTMLDialogElement>(null)
  const [text, setText] = useState('')
  // An index into `search.results`. The results can change beneath it, which is why it is checked
  // wherever a result is read.
  const [chosen, setChosen] = useState(0)
  const search = useSearch(text)
  const field = useRef<HTMLInputElement>(null)
  const router = useRouter()

  // Only `showModal` makes the dialog modal, with the rest of the page out of reach and Esc to
  // close it. It needs the element, hence an effect after the first render.
  useEffect(() => dialog.current?.showModal(), [])

  // Closing fires the dialog's close event, which calls `onClose`. Enter and a click on a result
  // both come through here.
  const open = (url: string) => {
    dialog.current?.close()
    router.push(url)
  }
  // The retry button belongs to the failure note and vanishes with it once an answer arrives.
  // Moving the focus to the field first keeps it from being lost.
  const retry = () => {
    field.current?.focus()
    search.retry()
  }
  const choose = (event: KeyboardEvent) => {
    // The Enter that ends a Chinese word chooses nothing.
    if (event.nativeEvent.isComposing) return
    const last = search.results.length - 1
    // The choice stops at both ends instead of going round: with three results `last` is 2, and
    // another arrow down at 2 stays there.
    if (event.key === 'ArrowDown') setChosen(Math.min(chosen + 1, last))
    else if (event.key === 'ArrowUp') setChosen(Math.max(chosen - 1, 0))
    else if (event.key === 'Enter' && search.results[chosen]) open(search.results[chosen].url)
    else return
    // Only keys that were used get here, so typing is untouched. Without this, the arrows would
    // also move the cursor in the field.
    event.preventDefault()
  }

  return (
    <dialog
      ref={dialog}
      className="search-dialog"
      aria-label="搜索文档"
      onClose={onClose}
      onClick={(event) => event.target === dialog.current && dialog.current.close()}
      onKeyDown={choose}
    >
      <label className="search-field">
        <Search aria-hidden />
        <input
          ref={field}
          value={text}
          placeholder="搜索文档"
          aria-label="搜索文档"
          aria-controls="search-results"
          aria-activedescendant={search.results[chosen] && `search-result-${chosen}`}
          role="combobox"
          aria-expanded={search.results.length > 0}
          onChange={(event) => {
            setText(event.target.value)
            // A new text brings other results, so the choice goes back to the first.
            setChosen(0)
          }}
        />
        <kbd>Esc</kbd>
      </label>
      <SearchResults search={search} chosen={chosen} onOpen={open} onRetry={retry} />
    </dialog>
  )
}
