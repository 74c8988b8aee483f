'use client'
import type { TOCItemType } from 'fumadocs-core/toc'
import { ChevronRight } from 'lucide-react'
import { useEffect, useState } from 'react'

/** The headings of the page: beside it, or folded above its text where there is no room. */
export function Contents({ toc, isFolded }: { toc: TOCItemType[]; isFolded?: boolean }) {
  const current = useCurrentHeading(toc)
  // This comes after the hook because React needs the same hooks in each render. A list of fewer
  // than two headings gives a reader nothing to choose from.
  if (toc.length < 2) return null
  const links = toc.map(({ url, title, depth }) => (
    <a key={url} href={url} data-depth={depth} aria-current={url === current || undefined}>
      {title}
    </a>
  ))
  if (!isFolded) {
    return (
      <nav className="docs-contents" aria-label="本页内容">
        <b>本页内容</b>
        {links}
      </nav>
    )
  }
  return (
    <details className="docs-contents-line">
      <summary>
        本页内容
        <ChevronRight aria-hidden />
      </summary>
      {links}
    </details>
  )
}

/** The last heading that the reader has reached. */
function useCurrentHeading(toc: TOCItemType[]) {
  const [current, setCurrent] = useState(toc[0]?.url)
  useEffect(() => {
    // `slice(1)` turns "#setup" into the id "setup". A heading that is not in the page gives an
    // empty array, which `flatMap` drops.
    const headings = toc.flatMap(({ url }) => document.getElementById(url.slice(1)) ?? [])
    const find = () => {
      // With tops at -300, 90 and 500 the second heading is the current one: it is the last above
      // 140.
      const reached = headings.filter((heading) => heading.getBoundingClientRect().top < 140).at(-1)
      // Above the first heading none has been reached yet, so the first is marked.
      setCurrent(`#${(reached ?? headings[0])?.id}`)
    }
    // The observer only tells when to measure: its area begins 140 pixels down, the same line that
    // `find` compares with, so both numbers must change together.
    const observer = new IntersectionObserver(find, { rootMargin: '-140px 0px 0px' })
    for (const heading of headings) observer.observe(heading)
    return () => observer.disconnect()
  }, [toc])
  return current
}
