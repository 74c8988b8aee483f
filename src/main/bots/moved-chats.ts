/**
 * Some platforms give a chat that grows another id. Here it keeps its first one, by which its conversation, its files and its
 * jobs are known: what is sent there, the platform still brings to the right place.
 */
import { join } from 'node:path'
import { chatOfKey, keyOfChat } from '#shared/bot-chats.ts'
import { getDataDir } from '../data-directory.ts'
import { findSessionByChat } from '../db/sessions.ts'
import type { Host } from '../host.ts'
import { openJsonFile } from '../json-file.ts'

export function openMovedChats(host: Pick<Host, 'whenStopping'>) {
  /** By the key of its next id, that of the first. */
  const file = openJsonFile<Record<string, unknown>>(host, join(getDataDir(), 'moved-chats.json'), {
    empty: {},
    parse: (value) => (Object(value) === value && !Array.isArray(value) ? Object(value) : undefined),
  })

  return {
    /** A chat that has begun anew under its next id goes on there. */
    async note(botId: string, { from, to }: { from: string; to: string }): Promise<void> {
      const [first, next] = [keyOfChat(botId, from), keyOfChat(botId, to)]
      if (findSessionByChat(next)) return
      await file.change((moved) => ({ ...moved, [next]: moved[first] ?? first }))
    },
    async findFirstId(botId: string, chatId: string): Promise<string> {
      const first = (await file.read())[keyOfChat(botId, chatId)]
      return typeof first === 'string' ? chatOfKey(botId, first) : chatId
    },
  }
}

export type MovedChats = ReturnType<typeof openMovedChats>
