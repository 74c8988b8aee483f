/*
 * Tells visitors that an address leads nowhere, and offers the search in the bar and a link to the
 * documentation. The bar and the menu belong together through the id `SITE_MENU`.
 */
import type { Metadata } from 'next'
import Link from 'next/link'
import { SiteBar } from '#site/components/bar/SiteBar.tsx'
import { SITE_MENU, SiteMenu } from '#site/components/bar/SiteMenu.tsx'

export const metadata: Metadata = { title: '找不到这一页' }

export default function NotFound() {
  return (
    <>
      <SiteBar menuId={SITE_MENU} />
      <SiteMenu />
      <main className="site-message">
        <h1>找不到这一页</h1>
        <p>地址可能不完整，或者这一页换了地方。可以搜索它，或从文档的首页找起。</p>
        <Link className="ui-button" data-variant="primary" href="/docs">
          阅读文档
        </Link>
      </main>
    </>
  )
}
