import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { ComponentProps } from 'react'

/** Taken from the application twice as fine as it shows, and once more in the dark. */
export function Picture({ src, alt, width, height }: ComponentProps<'img'>) {
  if (typeof src !== 'string') return null
  const dark = src.replace('.webp', '-dark.webp')
  const hasDark = existsSync(join(process.cwd(), 'public', dark))
  const size = { width: Number(width) / 2, height: Number(height) / 2 }
  return (
    <span className="docs-picture" style={{ maxWidth: size.width + 2 }}>
      <img {...size} src={src} alt={alt} loading="lazy" className={hasDark ? 'light-only' : undefined} />
      {hasDark && <img {...size} src={dark} alt={alt} loading="lazy" className="dark-only" />}
    </span>
  )
}
