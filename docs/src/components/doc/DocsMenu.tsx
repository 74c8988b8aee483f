'use client'
import { ChevronRight } from 'lucide-react'
import Link from 'next/link'
import { usePathname } from 'next/navigation'
import { useEffect, useRef } from 'react'
import type { MenuEntry, MenuPage } from '#site/lib/menu.ts'
import { MenuLinks } from '../bar/MenuLinks.tsx'

/** The menu stands beside the page. On a phone it opens in front of the page, from the button in the bar. */
export function DocsMenu({ id, menu }: { id: string; menu: MenuEntry[] }) {
  const path = usePathname()
  const element = useRef<HTMLElement>(null)

  // Closes the menu once a page has been chosen.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever another page shows
  useEffect(() => {
    if (element.current?.matches(':popover-open')) element.current.hidePopover()
  }, [path])

  return (
    <nav ref={element} id={id} popover="auto" className="docs-menu" aria-label="文档目录">
      <MenuLinks />
      {menu.map((entry) =>
        'url' in entry ? (
          <PageLink key={entry.url} page={entry} path={path} />
        ) : (
          <details key={entry.title} open={entry.pages.some(({ url }) => url === path) || undefined}>
            <summary>
              {entry.title}
              <ChevronRight aria-hidden />
            </summary>
            <div>
              {entry.pages.map((page) => (
                <PageLink key={page.url} page={page} path={path} />
              ))}
            </div>
          </details>
        ),
      )}
    </nav>
  )
}

function PageLink({ page: { title, url }, path }: { page: MenuPage; path: string }) {
  return (
    <Link href={url} prefetch={false} aria-current={url === path ? 'page' : undefined}>
      {title}
    </Link>
  )
}
