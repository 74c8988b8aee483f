import { ArrowUp, Square } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../ui/Button.tsx'
import { Textarea } from '../ui/Textarea.tsx'

interface ComposerProps {
  isStreaming: boolean
  /** Answers false when nothing was sent; the text then stays. */
  onSend(text: string): Promise<boolean>
  onStop(): void
}

export function Composer({ isStreaming, onSend, onStop }: ComposerProps) {
  const { t } = useTranslation('chat')
  const [text, setText] = useState('')

  const send = async () => {
    if (text.trim() && !isStreaming && (await onSend(text.trim()))) setText('')
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // The Enter that confirms Chinese or Japanese input belongs to the input method.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    void send()
  }

  return (
    <div className="mx-auto flex w-full max-w-3xl items-end gap-2 px-6 pb-5">
      <Textarea
        autoFocus
        aria-label={t('input.placeholder')}
        placeholder={t('input.placeholder')}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {isStreaming ? (
        <IconButton label={t('input.stopTooltip')} icon={<Square />} onClick={onStop} />
      ) : (
        <IconButton
          variant="primary"
          label={t('input.sendTooltip')}
          icon={<ArrowUp />}
          disabled={!text.trim()}
          onClick={send}
        />
      )}
    </div>
  )
}
