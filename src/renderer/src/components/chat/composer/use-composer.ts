/** What is done with the message that is being written: sent, added to, or replaced by an earlier one. */
import { useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { ImageAttachment } from '../../../lib/agent/pending-messages.ts'
import { drawCalmly } from '../../../stores/calm-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { hasContent, joinDrafts } from './draft.ts'
import { changeDraft, dropSentDraft, getDraft, moveDraft, setDraft, showDraft } from './drafts.ts'
import { focusAtEnd } from './focus-at-end.ts'
import { readImages } from './image-attachments.ts'
import { LONGEST_IN_FIELD } from './long-text.ts'
import { endWalk, noteSent, walkHistory } from './sent-history.ts'

/** What became of a sent message. One that was not accepted stays in the composer, and the user has been told why. */
export type Delivery =
  /** The conversation that the message was meant for, which may be new. */
  | { sessionId: string; isAccepted: boolean }
  /** The message was to begin a conversation, and none has begun. */
  | { sessionId?: undefined; isAccepted: false }

export interface ComposerState {
  isStreaming: boolean
  canSend: boolean
  onSend(text: string, images: ImageAttachment[]): Promise<Delivery>
}

export function useComposer(id: string, { isStreaming, canSend, onSend }: ComposerState) {
  const field = useRef<HTMLTextAreaElement>(null)
  const isSending = useRef(false)
  const insertion = useUIStore((state) => state.pendingInsertText)
  useFocus(field, isStreaming)

  /** Waits for the next frame, in which the new text is drawn. */
  const goToEnd = () => requestAnimationFrame(() => focusAtEnd(field.current))

  useEffect(() => {
    if (!insertion) return
    const { text, longTexts } = getDraft(id)
    if (insertion.length > LONGEST_IN_FIELD) changeDraft(id, { longTexts: [...longTexts, insertion] })
    else changeDraft(id, { text: text && !/[ \n]$/.test(text) ? `${text} ${insertion}` : text + insertion })
    useUIStore.getState().setPendingInsertText(null)
    requestAnimationFrame(() => focusAtEnd(field.current))
  }, [insertion, id])

  return {
    field,

    async send() {
      const draft = getDraft(id)
      // The second half of a double click is not another message.
      if (isSending.current || !canSend || !hasContent(draft)) return
      isSending.current = true
      // The send button is about to be disabled, and would lose the focus.
      field.current?.focus()
      const written = draft.text.trim()
      // The mode "Chat" has no tools, so none that could load a skill.
      const skill = useUIStore.getState().mode === 'chat' ? null : draft.skill
      const text = skill ? `[Skill: ${skill}]\n${written}` : written
      const message = [text, ...draft.longTexts].filter(Boolean).join('\n\n')
      try {
        const delivery = await onSend(message, draft.images)
        if (delivery.isAccepted) {
          noteSent(delivery.sessionId, { ...draft, text, skill: null })
          const leftBefore = endWalk(id)
          drawCalmly(() => {
            dropSentDraft(id, draft)
            if (leftBefore) setDraft(id, joinDrafts(leftBefore, getDraft(id)))
          })
          // Updates the field at once: until the next frame it would still hold the sent text, and what is typed would come
          // behind it.
          if (field.current) field.current.value = getDraft(id).text
        }
        // The rest of the draft goes on in the conversation that has begun.
        moveDraft(id, delivery.sessionId ?? id)
      } finally {
        isSending.current = false
      }
    },

    /** Answers whether there was an earlier or later message to show. */
    showSent(direction: 'up' | 'down'): boolean {
      const next = walkHistory(id, getDraft(id), direction)
      if (!next) return false
      // The message is drawn at once: with the next frame, the caret would jump away from where the user has moved it
      // meanwhile.
      flushSync(() => showDraft(id, next))
      focusAtEnd(field.current)
      return true
    },

    async addImages(files: File[]) {
      const images = await readImages(files)
      if (images.length) changeDraft(id, { images: [...getDraft(id).images, ...images] })
      field.current?.focus()
    },

    insertLines(lines: string[]) {
      changeDraft(id, { text: [getDraft(id).text, ...lines].filter(Boolean).join('\n') })
      goToEnd()
    },
  }
}

/** Puts the caret into the field when the user opens a conversation or an answer ends, so that they can go on writing. */
function useFocus(field: { current: HTMLTextAreaElement | null }, isStreaming: boolean) {
  const wasShown = useRef(false)
  useEffect(() => {
    const isFirst = !wasShown.current
    wasShown.current = true
    const isFree = document.activeElement === document.body
    // The page of a new conversation appears when its first message is already being answered, and the user may go on
    // typing. Later, the focus must not be taken from a reader who scrolls by keyboard, nor from another field.
    if (isStreaming ? isFirst && isFree : isFirst || isFree) focusAtEnd(field.current)
  }, [field, isStreaming])
}
