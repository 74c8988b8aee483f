'use client'
import { type ComponentProps, useRef } from 'react'
import { useCopy } from '../use-copy.ts'
import { CopyIcon } from './CopyIcon.tsx'

/** A block of code under its title or its language. */
export function CodePlate({
  title,
  children,
  ...rest
}: ComponentProps<'pre'> & { 'data-language'?: string }) {
  const code = useRef<HTMLPreElement>(null)
  const { copy, outcome } = useCopy(() => code.current?.textContent ?? '')
  return (
    <figure className="ui-plate" data-kind="code">
      <header>
        {/* A title is often the name of a file, in which capital letters count. */}
        <span className="ui-plate-title" data-given={title !== undefined || undefined}>
          {title ?? rest['data-language']}
        </span>
        <span className="ui-plate-actions">
          <button
            type="button"
            className="ui-button needs-scripts"
            data-variant="ghost"
            data-size="sm"
            onClick={copy}
          >
            <CopyIcon outcome={outcome} />
            <span aria-live="polite">{outcome === 'failed' ? '复制失败' : '复制'}</span>
          </button>
        </span>
      </header>
      <pre ref={code}>{children}</pre>
    </figure>
  )
}
