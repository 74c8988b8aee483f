import './skills.css'
import type { ReactNode } from 'react'
import { MenuLinks } from '#site/components/bar/MenuLinks.tsx'
import { SiteBar } from '#site/components/bar/SiteBar.tsx'

export default function SkillsLayout({ children }: { children: ReactNode }) {
  return (
    <>
      <SiteBar current="skills" menuId="site-menu" />
      <nav id="site-menu" popover="auto" className="site-menu" aria-label="菜单">
        <MenuLinks />
      </nav>
      <main lang="en" className="skills">
        <h1>Skills Market</h1>
        {children}
      </main>
    </>
  )
}
