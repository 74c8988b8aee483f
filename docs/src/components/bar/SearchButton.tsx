'use client'
import { Search } from 'lucide-react'
import { useEffect, useState } from 'react'
import { SearchDialog } from '../search/SearchDialog.tsx'

/** The search comes with the page: on a bad line, too, it opens at once and can say what is wrong. */
export function SearchButton({ label }: { label: string }) {
  const [isOpen, setOpen] = useState(false)

  useEffect(() => {
    const open = (event: KeyboardEvent) => {
      if (event.key.toLowerCase() !== 'k' || !(event.ctrlKey || event.metaKey)) return
      event.preventDefault()
      setOpen(true)
    }
    addEventListener('keydown', open)
    return () => removeEventListener('keydown', open)
  }, [])

  return (
    <>
      <button
        type="button"
        className="site-search needs-scripts"
        aria-label={label}
        onClick={() => setOpen(true)}
      >
        <Search aria-hidden />
        <span>{label}</span>
        <kbd>Ctrl K</kbd>
      </button>
      {isOpen && <SearchDialog onClose={() => setOpen(false)} />}
    </>
  )
}
