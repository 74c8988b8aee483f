/*
 * Holds the typed text and turns typing, keys and buttons into calls of `onFind`; the searching
 * itself happens in the terminal's widget, whose result comes back as `found`. Closing is left to
 * the parent, which ends the search and removes this field, so the text is empty when it opens
 * again.
 */
import { ChevronDown, ChevronUp, X } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../ui/Button.tsx'
import { Input } from '../../ui/Input.tsx'
import { isComposing } from '../../ui/typing-keys.ts'
import type { TerminalFind } from './terminal-widget.ts'

interface TerminalSearchProps {
  found: TerminalFind
  /** `way` is undefined while the text is being typed. */
  onFind(text: string, way?: 'next' | 'previous'): void
  onClose(): void
}

/** The field for searching in the terminal's output, as far back as the terminal still holds it. */
export function TerminalSearch({ found: { at, count }, onFind, onClose }: TerminalSearchProps) {
  // The first namespace is the default, so only the label from `common` needs its prefix.
  const { t } = useTranslation(['ssh', 'common'])
  const [text, setText] = useState('')
  return (
    <search className="ui-popup terminal-search">
      <Input
        autoFocus
        aria-label={t('terminal.search')}
        placeholder={t('terminal.search')}
        spellCheck={false}
        value={text}
        onChange={({ target }) => {
          setText(target.value)
          // Passes the event's value, because `text` still holds the previous one until the next
          // render.
          onFind(target.value)
        }}
        onKeyDown={(event) => {
          // While an input method is composing, Enter and Escape belong to it and must neither
          // search nor close.
          if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return
          event.preventDefault()
          // Keeps handlers further up the page from acting on the same Enter or Escape.
          event.stopPropagation()
          if (event.key === 'Escape') onClose()
          // The newest lines stand at the end: one looks upwards.
          else onFind(text, event.shiftKey ? 'next' : 'previous')
        }}
      />
      <output className="facts">{text && `${at}/${count}`}</output>
      <IconButton
        size="sm"
        label={t('terminal.findPrevious')}
        icon={<ChevronUp />}
        onClick={() => onFind(text, 'previous')}
      />
      <IconButton
        size="sm"
        label={t('terminal.findNext')}
        icon={<ChevronDown />}
        onClick={() => onFind(text, 'next')}
      />
      <IconButton size="sm" label={t('common:action.close')} icon={<X />} onClick={onClose} />
    </search>
  )
}
