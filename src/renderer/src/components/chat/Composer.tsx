import { ArrowUp, Square } from 'lucide-react'
import { type DragEvent, type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { getFilePath } from '../../lib/ipc/file-path.ts'
import { IconButton } from '../ui/Button.tsx'
import { Textarea } from '../ui/Textarea.tsx'
import { isSubmitKey } from '../ui/typing-keys.ts'
import { COMPOSER_FIELD } from './composer-field.ts'

interface ComposerProps {
  sessionId: string | null
  isStreaming: boolean
  /** Answers false when nothing was sent; the text then stays. */
  onSend(text: string): Promise<boolean>
  onStop(): void
}

/** Without this the browser would not hand the files over. */
const acceptFiles = (event: DragEvent) => {
  if (event.dataTransfer.types.includes('Files')) event.preventDefault()
}

export function Composer({ sessionId, isStreaming, onSend, onStop }: ComposerProps) {
  const { t } = useTranslation('chat')
  /** By conversation. What is written before one is open stands under '' and goes to the first that opens. */
  const [drafts, setDrafts] = useState<Record<string, string>>({})
  const id = sessionId ?? ''
  const text = drafts[id] ?? drafts[''] ?? ''
  const setText = (change: (old: string) => string) =>
    setDrafts(({ '': early = '', ...old }) => ({ ...old, [id]: change(old[id] ?? early) }))
  const field = useRef<HTMLTextAreaElement>(null)

  // Whoever opens a conversation goes on by writing.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the field is the same for all of them
  useEffect(() => field.current?.focus(), [sessionId])

  const send = async () => {
    if (!text.trim() || isStreaming) return
    // The button is about to change or to be disabled, and would lose the focus.
    field.current?.focus()
    // What was typed while it was being sent belongs to the next message.
    if (await onSend(text.trim())) setText((now) => (now.startsWith(text) ? now.slice(text.length) : now))
  }
  const stop = (event: MouseEvent) => {
    // "Stop" takes the place of "Send": the second half of a double click there means neither.
    if (event.detail > 1) return
    field.current?.focus()
    onStop()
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
    <div className="ui-column pb-5" onDragOver={acceptFiles} onDrop={insertPaths}>
      <div className="relative">
        <Textarea
          ref={field}
          name={COMPOSER_FIELD}
          className="pr-11"
          aria-label={t('input.placeholder')}
          placeholder={t('input.placeholder')}
          value={text}
          onChange={(event) => setText(() => event.target.value)}
          onKeyDown={onKeyDown}
        />
        {isStreaming ? (
          <IconButton
            className="absolute right-2 bottom-2"
            label={t('input.stopTooltip')}
            icon={<Square />}
            onClick={stop}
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
