import { toast } from 'sonner'
import { type AllowFolders, chooseFileToImport } from '../../lib/session-backup/import-sessions.ts'
import { texts } from '../../locales/texts.ts'
import { confirm } from '../ui/confirm.ts'

export const importConversations = () =>
  chooseFileToImport(allowFolders, (count) => {
    if (count) toast.success(texts.t('layout.importedSessions', { ns: 'layout', count }))
    else toast.info(texts.t('layout.noNewSessions', { ns: 'layout' }))
  })

/** Imports conversations as `importConversations` does, but tells the result in the words of the settings. */
export const importFromSettings = () =>
  chooseFileToImport(allowFolders, (count) => {
    if (count) toast.success(texts.t('general.data.importSuccess', { ns: 'settings', count }))
    else toast.info(texts.t('general.data.importNone', { ns: 'settings' }))
  })

/**
 * Asks whether imported conversations may keep their folders, since agents write there without asking, and the file may come
 * from anybody.
 */
const allowFolders: AllowFolders = (folders) =>
  confirm({
    title: texts.t('layout.importedFolders.title', { ns: 'layout' }),
    description: texts.t('layout.importedFolders.description', { ns: 'layout', folders: folders.join('\n') }),
    confirmLabel: texts.t('layout.importedFolders.keep', { ns: 'layout' }),
    cancelLabel: texts.t('layout.importedFolders.leaveOut', { ns: 'layout' }),
  })
