/*
 * Draws the bar at the top of the site, with links, search, theme and the button for the menu. It
 * keeps no state: search and theme are components of their own, and the browser opens the menu
 * through `popoverTarget`. Whoever uses the bar must therefore also draw a popover with the id
 * `menuId`. The link to the repository is left out when no address for it is set.
 */
import { GitFork, Menu } from 'lucide-react'
import Image from 'next/image'
import Link from 'next/link'
import { repositoryUrl } from '#site/lib/settings.ts'
import icon from '../../../../resources/icon.png'
import { SearchButton } from './SearchButton.tsx'
import { ThemeButton } from './ThemeButton.tsx'

interface SiteBarProps {
  /**
   * Marks the link to the skills as the current page, and also switches the bar to English.
   */
  current?: 'skills'
  /** The id of the menu that the bar's button opens on a phone. */
  menuId: string
}

/**
 * Labels and tooltips of the bar. Both languages need the same keys, because the bar reads them
 * without a fallback.
 */
const WORDS = {
  zh: { search: '搜索文档', theme: '切换明暗', repository: '源代码', menu: '菜单' },
  en: { search: 'Search', theme: 'Theme', repository: 'Repository', menu: 'Menu' },
}

export function SiteBar({ current, menuId }: SiteBarProps) {
  const words = WORDS[current === 'skills' ? 'en' : 'zh']
  return (
    <header className="site-bar">
      {/* The front page is not loaded ahead: its large picture would be fetched along with every page. */}
      <Link className="site-brand" href="/" prefetch={false}>
        <Image src={icon} alt="" width={22} height={22} unoptimized />
        Zenthari
      </Link>
      <nav>
        <Link href="/skills" prefetch={false} aria-current={current === 'skills' ? 'page' : undefined}>
          Skills
        </Link>
      </nav>
      <SearchButton label={words.search} />
      <ThemeButton label={words.theme} />
      {repositoryUrl && (
        <a
          className="ui-button"
          data-variant="ghost"
          data-icon-only
          href={repositoryUrl}
          title={words.repository}
        >
          <GitFork aria-label={words.repository} />
        </a>
      )}
      <button
        type="button"
        className="ui-button site-menu-button"
        data-variant="ghost"
        data-icon-only
        popoverTarget={menuId}
        title={words.menu}
        aria-label={words.menu}
      >
        <Menu aria-hidden />
      </button>
    </header>
  )
}
