import { toast } from 'sonner'
import { texts } from '../../locales/texts.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { reportUnreadable } from '../session-export/export-session.ts'
import { offerDownload } from '../session-export/offer-download.ts'
import { readWholeSession } from '../session-export/whole-session.ts'

/** Every conversation in one file of JSON. When one cannot be read, the user is told which and there is no file. */
export async function backUpSessions(): Promise<void> {
  if (!useChatStore.getState().sessions.length) {
    toast.error(texts.t('layout.noSessionsToBackup', { ns: 'layout' }))
    return
  }
  const records = new Map<string, Blob>()
  // One by one, since together they can be larger than a text may be; new ones may come while the others are read.
  for (let id = findNext(records); id; id = findNext(records)) {
    try {
      const record = JSON.stringify(await readWholeSession(id), null, 2) ?? ''
      records.set(id, new Blob([record.replaceAll('\n', '\n  ')]))
    } catch (error) {
      reportUnreadable(id, error)
      return
    }
  }
  const kept = useChatStore.getState().sessions.flatMap(({ id }) => records.get(id) ?? [])
  const list = kept.flatMap((record, index) => [index ? ',\n  ' : '[\n  ', record])
  const day = new Date().toISOString().slice(0, 10)
  await offerDownload(`Zenthari-backup-${day}.json`, 'application/json', [...list, '\n]'])
  toast.success(texts.t('layout.backedUpSessions', { ns: 'layout', count: kept.length }))
}

function findNext(records: Map<string, Blob>): string | undefined {
  return useChatStore.getState().sessions.find(({ id }) => !records.has(id))?.id
}
