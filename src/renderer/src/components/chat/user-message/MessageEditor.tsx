import { Check, X } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { formatNumber } from '../../../locales/combine.ts'
import { Button } from '../../ui/Button.tsx'
import { Textarea } from '../../ui/Textarea.tsx'
import { isComposing, isSubmitKey } from '../../ui/typing-keys.ts'
import { focusAtEnd } from '../composer/focus-at-end.ts'

export interface MessageEditorProps {
  text: string
  /** How many characters of the message are not shown. They are sent unchanged. */
  hiddenCount: number
  onTextChange(text: string): void
  onSave(): void
  onCancel(): void
}

const MOST_ROWS = 8

export function MessageEditor({ text, hiddenCount, onTextChange, onSave, onCancel }: MessageEditorProps) {
  const { t } = useTranslation(['chat', 'common'])
  const onKeyDown = (event: KeyboardEvent) => {
    if (isSubmitKey(event)) {
      event.preventDefault()
      onSave()
    } else if (event.key === 'Escape' && !isComposing(event)) {
      // Escape closes the editor and does nothing else.
      event.stopPropagation()
      onCancel()
    }
  }
  return (
    <div className="message-editor">
      <Textarea
        ref={takeFreeFocus}
        aria-label={t('userMessage.edit')}
        minRows={Math.min(MOST_ROWS, text.split('\n').length + 1)}
        maxRows={MOST_ROWS}
        value={text}
        onChange={(event) => onTextChange(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {hiddenCount > 0 && (
        <p className="mt-1 text-xs text-ink-faint">
          {t('userMessage.restStays', { count: formatNumber(hiddenCount) })}
        </p>
      )}
      <div>
        <Button size="sm" icon={<Check aria-hidden />} onClick={onSave}>
          {t('userMessage.saveAndResend')}
        </Button>
        <Button size="sm" variant="ghost" icon={<X aria-hidden />} onClick={onCancel}>
          {t('common:action.cancel')}
        </Button>
      </div>
    </div>
  )
}

/**
 * Takes the focus only where nobody else has it: an open editor comes back with its conversation, and the user may be
 * writing elsewhere already.
 */
function takeFreeFocus(field: HTMLTextAreaElement | null): void {
  if (document.activeElement === document.body) focusAtEnd(field)
}
