import { ArrowUp, Square } from 'lucide-react'
import { type DragEvent, type KeyboardEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { getFilePath } from '../../lib/ipc/file-path.ts'
import { IconButton } from '../ui/Button.tsx'
import { Textarea } from '../ui/Textarea.tsx'
import { isSubmitKey } from '../ui/typing-keys.ts'

interface ComposerProps {
  isStreaming: boolean
  /** Answers false when nothing was sent; the text then stays. */
  onSend(text: string): Promise<boolean>
  onStop(): void
}

/** Without this the browser would not hand the files over. */
const acceptFiles = (event: DragEvent) => {
  if (event.dataTransfer.types.includes('Files')) event.preventDefault()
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
  /** The model is told where the files are. */
  const insertPaths = async (event: DragEvent) => {
    if (!event.dataTransfer.files.length) return
    event.preventDefault()
    const paths = await Promise.all([...event.dataTransfer.files].map(getFilePath))
    const known = paths.filter((path) => path !== null).join('\n')
    if (known) setText((old) => (old && !old.endsWith('\n') ? `${old}\n${known}` : old + known))
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: paths can be typed as well
    <div className="px-6 pb-5" onDragOver={acceptFiles} onDrop={insertPaths}>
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
