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
  /** The key of a chat's first id, by the key of each later one. */
  const file = openJsonFile<Record<string, unknown>>(host, join(getDataDir(), 'moved-chats.json'), {
    empty: {},
    parse: (value) => (Object(value) === value && !Array.isArray(value) ? Object(value) : undefined),
  })

  return {
    /** Notes the chat's new id, unless another conversation has begun under it already. */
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
