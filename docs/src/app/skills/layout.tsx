/*
 * Puts the bar, the menu and the heading around the skills pages. Their content is marked as
 * English, since the root layout declares the document Chinese.
 */
import './skills.css'
import type { ReactNode } from 'react'
import { SiteBar } from '#site/components/bar/SiteBar.tsx'
import { SITE_MENU, SiteMenu } from '#site/components/bar/SiteMenu.tsx'

export default function SkillsLayout({ children }: { children: ReactNode }) {
  return (
    <>
      <SiteBar current="skills" menuId={SITE_MENU} />
      <SiteMenu />
      <main lang="en" className="skills">
        <h1>Skills Market</h1>
        {children}
      </main>
    </>
  )
}
