import type { ClipboardEvent, KeyboardEvent, Ref } from 'react'
import { useTranslation } from 'react-i18next'
import { useUIStore } from '../../../stores/ui-store.ts'
import { isComposing, isSubmitKey } from '../../ui/typing-keys.ts'
import { COMPOSER_FIELD, COMPOSER_NOTICES } from './composer-field.ts'
import { isPicture } from './image-attachments.ts'
import { LONGEST_IN_FIELD } from './long-text.ts'

const placeholderKeys = { chat: 'placeholder', tavrin: 'placeholderTavrin', code: 'placeholderCode' } as const

interface MessageFieldProps {
  ref: Ref<HTMLTextAreaElement>
  value: string
  onValueChange(value: string): void
  onSend(): void
  /** Answers whether there was an earlier or later message to show. */
  onShowSent(direction: 'up' | 'down'): boolean
  onImages(files: File[]): void
  onLongText(text: string): void
}

export function MessageField({
  ref,
  value,
  onValueChange,
  onSend,
  onShowSent,
  onImages,
  onLongText,
}: MessageFieldProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'input' })
  const placeholder = t(placeholderKeys[useUIStore((state) => state.mode)])

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const direction = findDirection(event)
    if (direction ? !onShowSent(direction) : !isSubmitKey(event)) return
    event.preventDefault()
    // A held Enter was meant for a button that has gone, such as Stop.
    if (!direction && !event.repeat) onSend()
  }
  const onPaste = (event: ClipboardEvent) => {
    const { clipboardData } = event
    const pictures = [...clipboardData.files].filter(isPicture)
    const text = clipboardData.getData('text/plain')
    // Copied table cells come with a picture of themselves, but also as HTML. A copied picture file comes without HTML: its
    // only text is its name.
    const isWriting = text && clipboardData.getData('text/html')
    if (pictures.length && !isWriting) onImages(pictures)
    else if (text.length > LONGEST_IN_FIELD) onLongText(text)
    else return
    event.preventDefault()
  }

  return (
    <textarea
      ref={ref}
      name={COMPOSER_FIELD}
      className="composer-text"
      aria-label={placeholder}
      aria-describedby={COMPOSER_NOTICES}
      placeholder={placeholder}
      value={value}
      onChange={(event) => onValueChange(event.target.value)}
      onKeyDown={onKeyDown}
      onPaste={onPaste}
    />
  )
}

/** The arrow keys leave the text only where they could not move within it. */
function findDirection(event: KeyboardEvent<HTMLTextAreaElement>): 'up' | 'down' | undefined {
  const { selectionStart, selectionEnd, value } = event.currentTarget
  const isPlain = !event.altKey && !event.ctrlKey && !event.metaKey && !event.shiftKey && !isComposing(event)
  if (!isPlain || selectionStart !== selectionEnd) return undefined
  if (event.key === 'ArrowUp' && selectionStart === 0) return 'up'
  if (event.key === 'ArrowDown' && selectionEnd === value.length) return 'down'
  return undefined
}
