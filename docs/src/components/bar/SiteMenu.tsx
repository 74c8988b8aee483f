import { MenuLinks } from './MenuLinks.tsx'

export const SITE_MENU = 'site-menu'

/** The menu of pages that have no other one. On a phone it holds what the bar has no room for. */
export const SiteMenu = () => (
  <nav id={SITE_MENU} popover="auto" className="site-menu" aria-label="菜单">
    <MenuLinks />
  </nav>
)
