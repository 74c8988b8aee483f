/** What the host has to tell the user, or a conversation. */
import { nanoid } from 'nanoid'
import type { SessionNotice, Toast } from '#shared/services/notify.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { whenSessionRests } from '../../lib/agent/runs.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { readNoticeType, useNotifyStore } from '../../stores/notify-store.ts'

export function showHostNotices(): () => void {
  return ipcClient.on('NotifyService.toast', ({ title, body, type, ...options }: Toast) => {
    useNotifyStore.getState().push(title, body, { ...options, type: readNoticeType(type) })
  })
}

/**
 * Between an answer and the results of its tool calls a notice would tear the two apart, so it waits until the run of
 * its conversation has ended.
 */
export function addSessionNotices(): () => void {
  return ipcClient.on('NotifyService.sessionMessage', (notice) =>
    whenSessionRests(notice.sessionId, () => void addNotice(notice)),
  )
}

async function addNotice({ sessionId, title, body }: SessionNotice) {
  const chat = useChatStore.getState()
  // Right after the start only the latest conversations are loaded, so this one may have to be fetched.
  if (!findSession(chat, sessionId)) await chat.loadSessionRow(sessionId)
  if (!findSession(useChatStore.getState(), sessionId)) return
  const content = `<system-reminder>\n**${title}**\n</system-reminder>\n\n${body}`
  chat.addMessage(sessionId, { id: nanoid(), role: 'assistant', content, createdAt: Date.now() })
}
