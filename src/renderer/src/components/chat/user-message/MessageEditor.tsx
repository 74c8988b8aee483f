import { Check, X } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../ui/Button.tsx'
import { Textarea } from '../../ui/Textarea.tsx'
import { isComposing, isSubmitKey } from '../../ui/typing-keys.ts'
import { focusAtEnd } from '../composer/focus-at-end.ts'

export interface MessageEditorProps {
  text: string
  /** Gets the text without blanks around it. */
  onSave(text: string): void
  onCancel(): void
}

const MOST_ROWS = 8

export function MessageEditor({ text, onSave, onCancel }: MessageEditorProps) {
  const { t } = useTranslation(['chat', 'common'])
  const [edited, setEdited] = useState(text)

  const save = () => onSave(edited.trim())
  const onKeyDown = (event: KeyboardEvent) => {
    if (isSubmitKey(event)) {
      event.preventDefault()
      save()
    } else if (event.key === 'Escape' && !isComposing(event)) {
      // It closes the editor and nothing else.
      event.stopPropagation()
      onCancel()
    }
  }
  return (
    <div className="message-editor">
      <Textarea
        ref={focusAtEnd}
        aria-label={t('userMessage.edit')}
        minRows={Math.min(MOST_ROWS, edited.split('\n').length + 1)}
        maxRows={MOST_ROWS}
        value={edited}
        onChange={(event) => setEdited(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div>
        <Button size="sm" icon={<Check aria-hidden />} onClick={save}>
          {t('userMessage.saveAndResend')}
        </Button>
        <Button size="sm" variant="ghost" icon={<X aria-hidden />} onClick={onCancel}>
          {t('common:action.cancel')}
        </Button>
      </div>
    </div>
  )
}
