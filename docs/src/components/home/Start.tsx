/*
 * Draws the pair of large buttons that invites a visitor to begin. The first leads to the download
 * section if there is a Windows set-up file, and otherwise to the installation page.
 */
import { Download } from 'lucide-react'
import Link from 'next/link'
import type { ReactNode } from 'react'
import { windowsSetup } from '#site/lib/release.ts'

/**
 * Shared with `Downloads`, so that both send visitors to the same page.
 */
export const INSTALLATION = '/docs/getting-started/installation'

/** A button for the next step, and beside it `children`, or else one for the documentation. */
export function Start({ children }: { children?: ReactNode }) {
  // "#download" is an id within the page, so `Downloads` has to stand on the same page. The
  // documentation button appears only if `children` is null or undefined.
  return (
    <div className="actions">
      {windowsSetup ? (
        <a className="ui-button" data-variant="primary" data-size="lg" href="#download">
          <Download aria-hidden />
          下载应用
        </a>
      ) : (
        <Link
          className="ui-button"
          data-variant="primary"
          data-size="lg"
          href={INSTALLATION}
          prefetch={false}
        >
          开始使用
        </Link>
      )}
      {children ?? (
        <Link className="ui-button" data-variant="secondary" data-size="lg" href="/docs" prefetch={false}>
          阅读文档
        </Link>
      )}
    </div>
  )
}
