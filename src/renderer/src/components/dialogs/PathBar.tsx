import { ChevronRight } from 'lucide-react'
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { isComposing, isSubmitKey } from '../ui/typing-keys.ts'
import { crumbsOf } from './local-paths.ts'

export interface PathBarProps {
  path: string
  /** The text being typed, or null while the folders are shown as buttons. */
  draft: string | null
  onDraftChange(draft: string | null): void
  onGo(path: string): void
  /** Called when Enter is pressed in the typed path. */
  onSubmitDraft(draft: string): void
}

export function PathBar({ path, draft, onDraftChange, onGo, onSubmitDraft }: PathBarProps) {
  const { t } = useTranslation('dialogs')
  const crumbs = useRef<HTMLElement>(null)
  // Of a path that is too long for the bar, the end is shown.
  useLayoutEffect(() => {
    if (crumbs.current) crumbs.current.scrollLeft = crumbs.current.scrollWidth
  })

  if (draft !== null) {
    const keyDown = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !isComposing(event)) onDraftChange(null)
      else if (isSubmitKey(event)) onSubmitDraft(draft)
      else return
      event.preventDefault()
      event.stopPropagation()
    }
    return (
      <input
        // biome-ignore lint/a11y/noAutofocus: it takes the place of the bar that was just clicked
        autoFocus
        aria-label={t('file.path')}
        data-takes-escape=""
        className="ui-input flex-1"
        spellCheck={false}
        autoComplete="off"
        value={draft}
        onChange={(event) => onDraftChange(event.target.value)}
        onKeyDown={keyDown}
        // The field selects the path that it opens with, so that typing replaces it. A path that was begun by typing goes
        // on.
        onFocus={({ currentTarget }) => draft === path && currentTarget.select()}
        onBlur={() => onDraftChange(null)}
      />
    )
  }

  return (
    <div className="ui-path-bar">
      <nav ref={crumbs} aria-label={t('file.path')}>
        {crumbsOf(path).map((crumb, index) => (
          <span key={crumb.path}>
            {index > 1 && <ChevronRight aria-hidden />}
            <button
              type="button"
              title={crumb.path}
              aria-current={crumb.path === path ? 'location' : undefined}
              onClick={() => onGo(crumb.path)}
            >
              {crumb.name}
            </button>
          </span>
        ))}
      </nav>
      {/* The rest of the bar, to click into as into a field. */}
      <button type="button" title={t('file.editPath')} onClick={() => onDraftChange(path)} />
    </div>
  )
}
