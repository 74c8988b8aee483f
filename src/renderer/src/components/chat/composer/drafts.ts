/**
 * What the user has written and not yet sent, by conversation. It stays when another conversation or page is shown,
 * after a reload and after a refused send, and goes only with the message that was accepted.
 */
import {
  getPendingSessionMessages,
  type PendingSessionMessage,
  subscribePendingSessionMessages,
} from '../../../lib/agent/pending-messages.ts'
import { createCalmStore } from '../../../stores/calm-store.ts'
import { followSessions } from '../../../stores/chat/side-data.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { type Draft, EMPTY_DRAFT, isEmptyDraft, joinDrafts } from './draft.ts'
import { readStoredDrafts, storeDraft } from './draft-storage.ts'
import { LONGEST_IN_FIELD } from './long-text.ts'

/** In place of a session's id, for the conversation that is yet to begin. */
export const NEW_CONVERSATION = 'new'

const useDraftStore = createCalmStore<Record<string, Draft>>(() => ({}))

export const useDraft = (id: string): Draft => useDraftStore((drafts) => drafts[id] ?? EMPTY_DRAFT)

export const getDraft = (id: string): Draft => useDraftStore.getState()[id] ?? EMPTY_DRAFT

export function setDraft(id: string, draft: Draft): void {
  showDraft(id, draft)
  storeDraft(id, draft)
}

/** Shows another draft, such as an earlier message. What the user was writing stays on disk. */
export const showDraft = (id: string, draft: Draft): void => useDraftStore.setState({ [id]: draft })

export function changeDraft(id: string, patch: Partial<Draft>): void {
  setDraft(id, { ...getDraft(id), ...patch })
}

/** Removes what was sent. What was written while the message was on its way belongs to the next one. */
export function dropSentDraft(id: string, sent: Draft): void {
  const { text, longTexts, images, skill } = getDraft(id)
  setDraft(id, {
    text: text.startsWith(sent.text) ? text.slice(sent.text.length) : text,
    longTexts: longTexts.filter((longText) => !sent.longTexts.includes(longText)),
    images: images.filter((image) => !sent.images.includes(image)),
    skill: skill === sent.skill ? null : skill,
  })
}

/** Puts the draft before what is already written in `to`. */
export function moveDraft(from: string, to: string): void {
  const draft = getDraft(from)
  if (from === to || isEmptyDraft(draft)) return
  setDraft(to, joinDrafts(draft, getDraft(to)))
  setDraft(from, EMPTY_DRAFT)
}

/** A start step: brings back what was unsent when the page last closed. */
export function keepDrafts(): () => void {
  let isWanted = true
  readStoredDrafts().then(
    (stored) => {
      if (!isWanted) return
      const { drafts = [], queues = [] } = Object.groupBy(stored, ([id]) =>
        id.startsWith(QUEUED) ? 'queues' : 'drafts',
      )
      for (const [id, draft] of drafts) {
        const early = getDraft(id)
        if (isEmptyDraft(early)) useDraftStore.setState({ [id]: draft })
        else setDraft(id, joinDrafts(draft, early))
      }
      // A queue becomes a draft again, since after a start no agent is at work. It comes first: it was written before the
      // rest.
      for (const [id, draft] of queues) {
        const sessionId = id.slice(QUEUED.length)
        setDraft(sessionId, joinDrafts(draft, getDraft(sessionId)))
        storeDraft(id, EMPTY_DRAFT)
      }
    },
    (error) => console.error('[Composer] Unsent messages could not be read:', error),
  )
  const stopStoring = subscribePendingSessionMessages(storeQueue)
  const stop = followSessions({
    drop(sessionId) {
      // A conversation that was only emptied keeps its draft. That of a deleted one stays in memory, for "Undo".
      const isGone = !useChatStore.getState().sessions.some(({ id }) => id === sessionId)
      if (isGone) storeDraft(sessionId, EMPTY_DRAFT)
    },
    keep: async (sessionId) => () => storeDraft(sessionId, getDraft(sessionId)),
  })
  return () => {
    isWanted = false
    stopStoring()
    stop()
  }
}

/** Stands before a session's id in the key of its queue. */
const QUEUED = 'queued '

function storeQueue(sessionId: string): void {
  const own = getPendingSessionMessages(sessionId).filter(({ source }) => !source)
  storeDraft(QUEUED + sessionId, own.map(toDraft).reduce(joinDrafts, EMPTY_DRAFT))
}

const toDraft = ({ text, images }: PendingSessionMessage): Draft =>
  text.length > LONGEST_IN_FIELD
    ? { ...EMPTY_DRAFT, longTexts: [text], images }
    : { ...EMPTY_DRAFT, text, images }
