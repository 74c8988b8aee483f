import { Check, Pencil, X } from 'lucide-react'
import { type KeyboardEvent, useState, useSyncExternalStore } from 'react'
import { useTranslation } from 'react-i18next'
import {
  getPendingSessionMessages,
  type PendingSessionMessage,
  removePendingSessionMessage,
  subscribePendingSessionMessages,
  updatePendingSessionMessageText,
} from '../../../lib/agent/pending-messages.ts'
import { IconButton } from '../../ui/Button.tsx'
import { Textarea } from '../../ui/Textarea.tsx'
import { isComposing, isSubmitKey } from '../../ui/typing-keys.ts'
import { focusAtEnd } from './focus-at-end.ts'

interface QueuePanelProps {
  sessionId: string
  /** The button or field that had the focus is gone. */
  onDone(): void
}

/** What the user has written while the agent works. */
export function QueuePanel({ sessionId, onDone }: QueuePanelProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'composer' })
  const messages = useSyncExternalStore(subscribePendingSessionMessages, () =>
    getPendingSessionMessages(sessionId),
  )
  const [editedId, setEditedId] = useState<string | null>(null)
  if (!messages.length) return null

  const endEditing = () => {
    setEditedId(null)
    onDone()
  }
  const remove = ({ id }: PendingSessionMessage) => {
    removePendingSessionMessage(sessionId, id)
    onDone()
  }
  const save = (message: PendingSessionMessage, text: string) => {
    if (text || message.images.length) updatePendingSessionMessageText(sessionId, message.id, text)
    else remove(message)
    endEditing()
  }
  return (
    <section className="composer-queue" aria-label={t('queueTitle')}>
      <header>
        <span>
          {t('queueTitle')} · {messages.length}
        </span>
        <span>{t('queueHint')}</span>
      </header>
      <ol>
        {messages.map((message) => (
          <li key={message.id}>
            {message.id === editedId ? (
              <QueuedMessageEditor
                text={message.text}
                onSave={(text) => save(message, text)}
                onCancel={endEditing}
              />
            ) : (
              <QueuedMessage
                message={message}
                onEdit={() => setEditedId(message.id)}
                onRemove={() => remove(message)}
              />
            )}
          </li>
        ))}
      </ol>
    </section>
  )
}

interface QueuedMessageProps {
  message: PendingSessionMessage
  onEdit(): void
  onRemove(): void
}

/** More than its lines can hold: laying out a pasted megabyte would take seconds. */
const SHOWN_LENGTH = 2000

function QueuedMessage({ message: { text, images }, onEdit, onRemove }: QueuedMessageProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'composer' })
  return (
    <>
      {images.map(({ id, dataUrl }, index) => (
        <img key={id} src={dataUrl} alt={t('picture', { number: index + 1 })} />
      ))}
      <p>{text.slice(0, SHOWN_LENGTH)}</p>
      <IconButton size="sm" label={t('editQueued')} icon={<Pencil />} onClick={onEdit} />
      <IconButton size="sm" label={t('removeQueued')} icon={<X />} onClick={onRemove} />
    </>
  )
}

interface QueuedMessageEditorProps {
  text: string
  onSave(text: string): void
  onCancel(): void
}

function QueuedMessageEditor({ text: before, onSave, onCancel }: QueuedMessageEditorProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'composer' })
  const { t: common } = useTranslation('common')
  const [text, setText] = useState(before)
  const onKeyDown = (event: KeyboardEvent) => {
    const cancels = event.key === 'Escape' && !isComposing(event)
    if (!cancels && !isSubmitKey(event)) return
    // Beyond this field, Escape stops the run.
    event.preventDefault()
    if (cancels) onCancel()
    else onSave(text.trim())
  }
  return (
    <>
      <Textarea
        ref={focusAtEnd}
        minRows={1}
        maxRows={6}
        aria-label={t('editQueued')}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <IconButton
        size="sm"
        label={common('action.save')}
        icon={<Check />}
        onClick={() => onSave(text.trim())}
      />
      <IconButton size="sm" label={common('action.cancel')} icon={<X />} onClick={onCancel} />
    </>
  )
}
