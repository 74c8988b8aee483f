/**
 * Writes conversations to files or to the clipboard. Each function answers whether that has worked, and tells the user if
 * not.
 */
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { texts } from '../../locales/texts.ts'
import type { Session } from '../../stores/chat/session.ts'
import { shownTitle } from '../../stores/chat/shown-title.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { sessionToMarkdown } from './markdown.ts'
import { fileNameFor, offerDownload } from './offer-download.ts'
import { readWholeSession } from './whole-session.ts'

/** Saves the conversation as a Markdown file. */
export function handleExport(sessionId: string): Promise<boolean> {
  return withWholeSession(sessionId, (session) =>
    offerDownload(`${fileNameFor(session.title, 'conversation')}.md`, 'text/markdown', [
      sessionToMarkdown(session),
    ]),
  )
}

/** Saves each conversation as a Markdown file of its own. */
export async function exportAllSessions(): Promise<boolean> {
  // Right after the start, only the latest conversations are in the list.
  await useChatStore.getState().loadFromDb()
  const written = useChatStore.getState().sessions.filter(({ messageCount }) => messageCount > 0)
  let hasFailed = false
  for (const { id } of written) hasFailed = !(await handleExport(id)) || hasFailed
  return !hasFailed
}

/** Saves the session's record, which an import can read again. */
export function exportAsJson(sessionId: string): Promise<boolean> {
  return withWholeSession(sessionId, (session) =>
    offerDownload(`${fileNameFor(session.title, 'session')}.json`, 'application/json', [
      JSON.stringify(session, null, 2),
    ]),
  )
}

/** Copies the conversation to the clipboard, as Markdown. */
export function copyConversation(sessionId: string): Promise<boolean> {
  return withWholeSession(sessionId, async (session) => {
    try {
      await navigator.clipboard.writeText(sessionToMarkdown(session))
    } catch {
      throw new Error(texts.t('answer.copyFailed', { ns: 'chat' }))
    }
  })
}

async function withWholeSession(
  sessionId: string,
  use: (session: Session) => void | Promise<void>,
): Promise<boolean> {
  try {
    const session = await readWholeSession(sessionId)
    // The session was deleted meanwhile, so nobody waits for it any more.
    if (!session) return false
    await use(session)
    return true
  } catch (error) {
    reportUnreadable(sessionId, error)
    return false
  }
}

export function reportUnreadable(sessionId: string, error: unknown): void {
  const title = shownTitle(findSession(useChatStore.getState(), sessionId)?.title ?? '')
  toast.error(texts.t('sessionFiles.notWritten', { ns: 'layout', title }), {
    description: errorMessage(error),
  })
}
