import { ArrowUp, Square } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../ui/Button.tsx'
import { Textarea } from '../ui/Textarea.tsx'
import { isSubmitKey } from '../ui/typing-keys.ts'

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
    if (!isSubmitKey(event)) return
    event.preventDefault()
    void send()
  }

  return (
    <div className="px-6 pb-5">
      <div className="relative mx-auto max-w-3xl">
        <Textarea
          autoFocus
          className="pr-11"
          aria-label={t('input.placeholder')}
          placeholder={t('input.placeholder')}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={onKeyDown}
        />
        {isStreaming ? (
          <IconButton
            className="absolute right-2 bottom-2"
            label={t('input.stopTooltip')}
            icon={<Square />}
            onClick={onStop}
          />
        ) : (
          <IconButton
            className="absolute right-2 bottom-2"
            variant="primary"
            label={t('input.sendTooltip')}
            icon={<ArrowUp />}
            disabled={!text.trim()}
            onClick={send}
          />
        )}
      </div>
    </div>
  )
}
