/*
 * Shows the state of a search as one of four things: nothing, a failure with a retry button, a
 * note that nothing was found, or the list of results. It keeps no state of its own: the dialog
 * passes in the search and the chosen index, and is told when a result is opened or a retry is
 * wanted. The focus stays in the search field, so the list marks the chosen row and scrolls it
 * into view itself.
 */
import { FileText, Hash, Text } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { excerpt } from './excerpt.ts'
import type { SearchState } from './use-search.ts'

const ICONS = { page: FileText, heading: Hash, text: Text }

interface SearchResultsProps {
  search: SearchState
  chosen: number
  onOpen(url: string): void
  onRetry(): void
}

export function SearchResults({ search, chosen, onOpen, onRetry }: SearchResultsProps) {
  const { results, asked, hasFailed } = search
  const list = useRef<HTMLDivElement>(null)
  // The rows must stay the only children of the list, as `chosen` counts them. While a note shows
  // instead, the ref is empty and nothing happens.
  useEffect(() => list.current?.children[chosen]?.scrollIntoView({ block: 'nearest' }), [chosen])

  // `asked` is empty until the first answer and again once the field is cleared.
  if (!asked) return null
  // This has to come before the test for no results, since a failed search also has an empty list.
  if (hasFailed) {
    return (
      <p className="search-note" role="alert">
        搜索没有得到回答。
        <button type="button" className="ui-button" data-variant="secondary" onClick={onRetry}>
          重试
        </button>
      </p>
    )
  }
  if (!results.length) {
    return (
      <p className="search-note" role="status">
        没有找到“{asked}”。
      </p>
    )
  }
  return (
    <div ref={list} id="search-results" className="search-results" role="listbox" aria-label="搜索结果">
      {results.map(({ id, url, type, content, breadcrumbs }, index) => {
        const Icon = ICONS[type]
        // `asked` is the text that these results belong to. The field may already hold a newer
        // one, which would mark the wrong words.
        const { before, match, after } = excerpt(content, asked)
        return (
          <a
            key={id}
            id={`search-result-${index}`}
            role="option"
            aria-selected={index === chosen}
            tabIndex={-1}
            href={url}
            data-type={type}
            onClick={(event) => {
              // With one of these keys the browser follows `href` itself, for instance into a new
              // tab, and the dialog stays open.
              if (event.ctrlKey || event.metaKey || event.shiftKey) return
              // Otherwise the link would load the whole page anew, where `onOpen` closes the
              // dialog and lets the router change the page.
              event.preventDefault()
              onOpen(url)
            }}
          >
            <Icon aria-hidden />
            <span>
              {before}
              {match && <mark>{match}</mark>}
              {after}
              {/* Several sections begin with a page of the same name, so the section's name stands beside it. */}
              {type === 'page' && breadcrumbs?.[1] && <small>{breadcrumbs[1]}</small>}
            </span>
          </a>
        )
      })}
    </div>
  )
}
