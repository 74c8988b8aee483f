import { findNeighbour } from 'fumadocs-core/page-tree'
import Link from 'next/link'
import { type DocPage, source } from '#site/lib/source.ts'

/** The pages before and after this one, in the order of the menu. */
export function Neighbours({ page }: { page: DocPage }) {
  const { previous, next } = findNeighbour(source.getPageTree(), page.url)
  return (
    <nav className="docs-neighbours" aria-label="前后页">
      {previous && (
        <Link href={previous.url} rel="prev">
          <small>上一页</small>
          {previous.name}
        </Link>
      )}
      {next && (
        <Link href={next.url} rel="next">
          <small>下一页</small>
          {next.name}
        </Link>
      )}
    </nav>
  )
}
