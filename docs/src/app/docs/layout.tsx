/*
 * Frames the documentation pages with the bar and the menu. The bar finds the menu by the id
 * `docs-menu`, and the skip link works only if the page inside has an element with the id `page`.
 */
import './docs.css'
import type { ReactNode } from 'react'
import { SiteBar } from '#site/components/bar/SiteBar.tsx'
import { DocsMenu } from '#site/components/doc/DocsMenu.tsx'
import { readMenu } from '#site/lib/menu.ts'

export default function DocsLayout({ children }: { children: ReactNode }) {
  return (
    <div className="docs">
      <a className="docs-skip" href="#page">
        跳到正文
      </a>
      <SiteBar menuId="docs-menu" />
      <div className="docs-grid">
        <DocsMenu id="docs-menu" menu={readMenu()} />
        {children}
      </div>
    </div>
  )
}
