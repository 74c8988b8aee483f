import { toast } from 'sonner'
import { texts } from '../../locales/texts.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { reportUnreadable } from '../session-export/export-session.ts'
import { offerDownload } from '../session-export/offer-download.ts'
import { readWholeSession } from '../session-export/whole-session.ts'
import { tellWhileWorking } from '../tell-while-working.ts'

/**
 * So many conversations are read at a time. All together can be larger than a text may be, and one by one takes a minute.
 */
const AT_ONCE = 10

/** Saves every conversation in one file of JSON. When one cannot be read, the user is told which, and there is no file. */
export async function backUpSessions(): Promise<void> {
  // Right after the start, only the latest conversations are in the list.
  await useChatStore.getState().loadFromDb()
  if (!useChatStore.getState().sessions.length) {
    toast.error(texts.t('layout.noSessionsToBackup', { ns: 'layout' }))
    return
  }
  const backup = await tellWhileWorking(texts.t('layout.backingUpSessions', { ns: 'layout' }), writeBackup)
  if (!backup) return
  const day = new Date().toISOString().slice(0, 10)
  await offerDownload(`Zenthari-backup-${day}.json`, 'application/json', backup.parts)
  toast.success(texts.t('layout.backedUpSessions', { ns: 'layout', count: backup.count }))
}

async function writeBackup(): Promise<{ parts: BlobPart[]; count: number } | undefined> {
  const asked = new Set<string>()
  const list: Blob[] = []
  let count = 0
  for (let ids = findNext(asked); ids.length; ids = findNext(asked)) {
    for (const id of ids) asked.add(id)
    const records = await Promise.all(ids.map(readRecord))
    if (records.includes(null)) return undefined
    list.push(new Blob(records.flatMap((record) => (record ? [count++ ? ',\n  ' : '[\n  ', record] : []))))
  }
  return { parts: [...list, '\n]'], count }
}

/** Finds the next conversations to read. New ones may come while the others are read. */
function findNext(asked: Set<string>): string[] {
  const { sessions } = useChatStore.getState()
  const next = sessions.filter(({ id }) => !asked.has(id)).slice(0, AT_ONCE)
  return next.map(({ id }) => id)
}

/** Null when the conversation cannot be read, undefined when it was deleted meanwhile. */
async function readRecord(id: string): Promise<string | null | undefined> {
  try {
    return JSON.stringify(await readWholeSession(id), null, 2)?.replaceAll('\n', '\n  ')
  } catch (error) {
    reportUnreadable(id, error)
    return null
  }
}
