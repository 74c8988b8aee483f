import { existsSync } from 'node:fs'
import { join } from 'node:path'
import Image from 'next/image'
import type { ComponentProps } from 'react'

/**
 * A picture of the application, which is taken twice as fine as it shows. There may be a second one, taken in the dark
 * theme.
 */
export function Picture({ src, alt = '', width, height }: ComponentProps<'img'>) {
  if (typeof src !== 'string') return null
  const dark = src.replace('.webp', '-dark.webp')
  const hasDark = existsSync(join(process.cwd(), 'public', dark))
  const size = { width: Number(width) / 2, height: Number(height) / 2 }
  return (
    <span className="docs-picture" style={{ maxWidth: size.width + 2 }}>
      <Image {...size} src={src} alt={alt} unoptimized className={hasDark ? 'light-only' : undefined} />
      {hasDark && <Image {...size} src={dark} alt={alt} unoptimized className="dark-only" />}
    </span>
  )
}
