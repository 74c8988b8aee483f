import Link from 'next/link'
import { ThemeButton } from './ThemeButton.tsx'

/** On a phone, what the bar has no room for stands at the top of its menu. */
export function MenuLinks() {
  return (
    <div className="site-menu-links">
      <Link href="/docs">文档</Link>
      <Link href="/skills">Skills</Link>
      <ThemeButton label="切换明暗" />
    </div>
  )
}
