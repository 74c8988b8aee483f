import { MenuLinks } from './MenuLinks.tsx'

export const SITE_MENU = 'site-menu'

/** On a phone, what the bar has no room for, where no other menu holds it. */
export const SiteMenu = () => (
  <nav id={SITE_MENU} popover="auto" className="site-menu" aria-label="菜单">
    <MenuLinks />
  </nav>
)
