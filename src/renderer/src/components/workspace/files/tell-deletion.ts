/** What goes with a file or folder, for whoever is about to delete it: there is no bin from which it could come back. */
import type { DirEntry } from '#shared/services/file-operations.ts'
import { type SessionPlace, sessionFiles } from '../../../base/ipc/session-files.ts'
import { texts } from '../../../locales/texts.ts'

/** The question does not wait for a number. */
const LIMIT_MS = 1000

export async function tellDeletion(place: SessionPlace, { type, path, name }: DirEntry): Promise<string> {
  const t = texts.getFixedT(null, 'tavrin', 'fileTree.gone')
  if (type !== 'directory') return t('file')
  const files = sessionFiles(place)
  const parent = path.slice(0, path.length - name.length - 1)
  const [own, around] = await Promise.all([files('realPath', { path }), files('realPath', { path: parent })])
  // Some systems give a name back with other capitals, or its accents apart.
  const plain = (text: string) => text.normalize().toLowerCase()
  const isKnown = own.error === undefined && around.error === undefined
  if (isKnown && plain(own.path.slice(around.path.length + 1)) !== plain(name)) return t('link')
  const find = (pattern: string) => files('globFiles', { path, pattern, limitMs: LIMIT_MS })
  const [all, folders] = await Promise.all([find('**/*'), find('**/*/')])
  if (all.error !== undefined || folders.error !== undefined) return t('all')
  const count = all.paths.length - folders.paths.length
  // A search passes over what programs have put there, such as packages.
  if (all.notSearched.length) return count ? t('more', { count }) : t('all')
  return count ? t('files', { count }) : t('file')
}
