import './site.css'
import type { Metadata, Viewport } from 'next'
import type { ReactNode } from 'react'
import { DESCRIPTION, previewLink } from '#site/lib/link-preview.ts'
import { SITE_URL } from '#site/lib/settings.ts'
import icon from '../../../resources/icon.png'

export const metadata: Metadata = {
  ...(SITE_URL && { metadataBase: new URL(SITE_URL) }),
  title: { default: 'Zenthari', template: '%s · Zenthari' },
  description: DESCRIPTION,
  openGraph: previewLink('Zenthari'),
  icons: { icon: icon.src },
}

export const viewport: Viewport = { colorScheme: 'light dark' }

// Sets a chosen theme before the first paint, so that the page never flashes in the other one. Where the browser keeps
// nothing, this script ends with an error in the console, and the page follows the system.
const THEME = `{const t=localStorage.getItem('zenthari-theme');if(t==='light'||t==='dark')document.documentElement.classList.add(t)}`

// The font is loaded ahead: found only in the styles, it would hold up every text on a phone by two seconds.
const FONT = new URL('../../../src/renderer/src/styles/fonts/schibsted-grotesk.woff2', import.meta.url)

export default function RootLayout({ children }: { children: ReactNode }) {
  return (
    <html lang="zh-CN" suppressHydrationWarning>
      <head>
        <link rel="preload" as="font" type="font/woff2" crossOrigin="anonymous" href={String(FONT)} />
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: a text of this file */}
        <script dangerouslySetInnerHTML={{ __html: THEME }} />
      </head>
      <body>{children}</body>
    </html>
  )
}
