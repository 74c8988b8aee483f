/*
 * Draws the row of page links with the total and the current page. Each link has an address that
 * keeps the search and the owner, so it works without scripts, while a plain click goes to `open`
 * instead.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import type { SkillPage } from '#site/lib/catalogue.ts'
import { pageAddress, type SkillQuery } from '#site/lib/catalogue-addresses.ts'
import { pageNumbers } from './page-numbers.ts'
import { onPlainClick } from './plain-click.ts'

interface PagingProps {
  list: SkillPage
  query: SkillQuery
  open: (page: number) => void
}

export function Paging({ list: { page, total, totalPages }, query, open }: PagingProps) {
  // A target outside 1 to `totalPages` becomes a span that cannot be followed and is hidden from
  // screen readers. On page 1, 'Previous' aims at 0 and so stays visible but dead.
  const link = (to: number, content: ReactNode, title?: string) =>
    to >= 1 && to <= totalPages ? (
      <a
        key={title ?? to}
        className="ui-button"
        data-variant="ghost"
        title={title}
        aria-label={title}
        aria-current={to === page ? 'page' : undefined}
        href={pageAddress({ ...query, page: to })}
        onClick={onPlainClick(() => open(to))}
      >
        {content}
      </a>
    ) : (
      <span className="ui-button" data-variant="ghost" aria-hidden aria-disabled="true">
        {content}
      </span>
    )
  return (
    <nav className="skill-paging" aria-label="Pages">
      <span>
        {total.toLocaleString('en')} skills · Page {page} of {totalPages}
      </span>
      {link(page - 1, <ChevronLeft aria-hidden />, 'Previous')}
      {pageNumbers(page, totalPages).map((number) => link(number, number))}
      {link(page + 1, <ChevronRight aria-hidden />, 'Next')}
    </nav>
  )
}
