/*
 * Lists the messages that wait for the running agent and lets the user change or remove them. They
 * live outside React, in the pending messages the panel subscribes to; the one open edit is kept
 * apart and written back only on saving. Of a long message only the first part from splitLongText
 * is edited, and the rest is joined on again when saving. As the agent can take a message at any
 * moment, an effect watches for the edited one leaving the queue.
 */
import { Check, Pencil, X } from 'lucide-react'
import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useSyncExternalStore } from 'react'
import { useTranslation } from 'react-i18next'
import { useKeptState } from '../../../hooks/use-kept-state.ts'
import {
  getPendingSessionMessages,
  type PendingSessionMessage,
  removePendingSessionMessage,
  subscribePendingSessionMessages,
  updatePendingSessionMessageText,
} from '../../../lib/agent/pending-messages.ts'
import { formatNumber } from '../../../locales/combine.ts'
import { announce } from '../../ui/announce.ts'
import { IconButton } from '../../ui/Button.tsx'
import { Picture } from '../../ui/picture/Picture.tsx'
import { Textarea } from '../../ui/Textarea.tsx'
import { isComposing, isSubmitKey } from '../../ui/typing-keys.ts'
import { focusAtEnd } from './focus-at-end.ts'
import { goOnInList } from './go-on-in-list.ts'
import { splitLongText } from './long-text.ts'

interface QueuePanelProps {
  sessionId: string
  /** Called when the button or field that had the focus is gone, so that the focus can be moved. */
  onDone(): void
  /** The agent has taken a message while the user was changing it: gives what they had written. */
  onOvertaken(text: string): void
}

/** What the user has written while the agent works. */
export function QueuePanel({ sessionId, onDone, onOvertaken }: QueuePanelProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'composer' })
  // React compares snapshots by identity: getPendingSessionMessages must return the same array
  // until the queue changes, or the panel would render without end.
  const messages = useSyncExternalStore(subscribePendingSessionMessages, () =>
    getPendingSessionMessages(sessionId),
  )
  // Holds the message as it was when editing began, next to the text typed since, so the two can
  // still be compared once the queue no longer has it.
  const [edited, setEdited] = useKeptState<{ message: PendingSessionMessage; text: string } | null>(
    `queued ${sessionId}`,
    null,
  )
  const heading = `${t('queueTitle')} · ${messages.length}`
  const known = useRef({ sessionId, count: messages.length })
  // Tells screen readers of a queued message: it has left the field, and the conversation does not show it yet.
  useEffect(() => {
    const { current } = known
    // Only growth within one session counts: from 1 to 2 is announced, but not from 2 to 1, nor a
    // switch to a session with a longer queue.
    if (current.sessionId === sessionId && messages.length > current.count) announce(heading)
    known.current = { sessionId, count: messages.length }
  }, [sessionId, messages.length, heading])
  // True when the message left the queue while its editor was open. Saving and removing here close
  // the editor themselves.
  const isOvertaken = edited !== null && !messages.some(({ id }) => id === edited.message.id)

  // biome-ignore lint/correctness/useExhaustiveDependencies: told once, when it happens
  useEffect(() => {
    if (!isOvertaken) return
    // Unchanged text needs no rescue, so only the focus moves. Changed text is handed over without
    // the hidden rest, which was part of the message the agent took.
    if (edited.text === splitLongText(edited.message.text)[0]) onDone()
    else onOvertaken(edited.text)
    // Makes isOvertaken false again, so the same text is not handed over twice.
    setEdited(null)
  }, [isOvertaken])
  // Must stay below the hooks: when the agent takes the last message, the effect above still has
  // to hand over what the user wrote.
  if (!messages.length) return null

  const endEditing = () => {
    setEdited(null)
    onDone()
  }
  // The event is absent when `save` removes an emptied message; the focus then goes to onDone.
  const remove = ({ id }: PendingSessionMessage, event?: MouseEvent<HTMLElement>) => {
    const staysInList = event && goOnInList(event)
    // Closed before the message goes, or the user's own removal could look as if the agent had
    // taken it.
    if (id === edited?.message.id) setEdited(null)
    removePendingSessionMessage(sessionId, id)
    if (!staysInList) onDone()
  }
  const save = (message: PendingSessionMessage, start: string) => {
    // The rest comes from the queued message, not from the editor: a start of 20 characters and a
    // rest of 3,000 give 3,020, less any blanks at the ends.
    const text = (start + splitLongText(message.text)[1]).trim()
    // Clearing the text removes the message, unless it has images: those can stand without text.
    if (!text && !message.images.length) return remove(message)
    updatePendingSessionMessageText(sessionId, message.id, text)
    endEditing()
  }
  return (
    <section className="composer-queue" aria-label={t('queueTitle')}>
      <header>
        <span>{heading}</span>
        <span>{t('queueHint')}</span>
      </header>
      <ol>
        {messages.map((message) => (
          <li key={message.id}>
            {message.id === edited?.message.id ? (
              <QueuedMessageEditor
                text={edited.text}
                hiddenCount={splitLongText(message.text)[1].length}
                onTextChange={(text) => setEdited({ ...edited, text })}
                onSave={() => save(message, edited.text.trim())}
                onCancel={endEditing}
              />
            ) : (
              <QueuedMessage
                message={message}
                onEdit={() => setEdited({ message, text: splitLongText(message.text)[0] })}
                onRemove={(event) => remove(message, event)}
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
  onRemove(event: MouseEvent<HTMLElement>): void
}

/** More than the lines of a queued message can hold: laying out a pasted megabyte would take seconds. */
const SHOWN_LENGTH = 2000

function QueuedMessage({ message: { text, images }, onEdit, onRemove }: QueuedMessageProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'composer' })
  return (
    <>
      {images.map(({ id, dataUrl }, index) => (
        <Picture key={id} address={dataUrl} name={t('picture', { number: index + 1 })} />
      ))}
      <p>{text.slice(0, SHOWN_LENGTH)}</p>
      <IconButton size="sm" label={t('editQueued')} icon={<Pencil />} onClick={onEdit} />
      <IconButton size="sm" label={t('removeQueued')} icon={<X />} onClick={onRemove} />
    </>
  )
}

interface QueuedMessageEditorProps {
  text: string
  /** How many characters of the message are not shown. They are sent unchanged. */
  hiddenCount: number
  onTextChange(text: string): void
  onSave(): void
  onCancel(): void
}

/**
 * Keeps no text of its own: each change goes up to the panel, which therefore has the latest words
 * if the agent takes the message in the middle of an edit.
 */
function QueuedMessageEditor({
  text,
  hiddenCount,
  onTextChange,
  onSave,
  onCancel,
}: QueuedMessageEditorProps) {
  const { t } = useTranslation('chat')
  const { t: common } = useTranslation('common')
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Escape belongs to it and must not close the editor.
    const cancels = event.key === 'Escape' && !isComposing(event)
    if (!cancels && !isSubmitKey(event)) return
    // Beyond this field, Escape stops the run.
    event.preventDefault()
    if (cancels) onCancel()
    else onSave()
  }
  return (
    <>
      <div className="min-w-0 flex-1">
        <Textarea
          ref={focusAtEnd}
          minRows={1}
          maxRows={6}
          aria-label={t('composer.editQueued')}
          value={text}
          onChange={(event) => onTextChange(event.target.value)}
          onKeyDown={onKeyDown}
        />
        {hiddenCount > 0 && (
          <small className="text-ink-faint">
            {t('userMessage.restStays', { count: formatNumber(hiddenCount) })}
          </small>
        )}
      </div>
      <IconButton size="sm" label={common('action.save')} icon={<Check />} onClick={onSave} />
      <IconButton size="sm" label={common('action.cancel')} icon={<X />} onClick={onCancel} />
    </>
  )
}
