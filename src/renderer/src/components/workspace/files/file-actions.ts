/** Changes of the working folder that the user asks for. They answer failures as texts for the user. */
import type { Done, Failed, OrFailed } from '#shared/answers.ts'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { asFailed } from '../../../base/ipc/or-failed.ts'
import { type SessionPlace, sessionFiles } from '../../../base/ipc/session-files.ts'
import { fileFailure } from '../../../locales/file-failure.ts'
import { texts } from '../../../locales/texts.ts'
import { joinPath, nameProblem } from '../../dialogs/local-paths.ts'

/** The path that the entry has afterwards. */
type Changed = Promise<OrFailed<{ path: string }>>

export async function createEntry(
  place: SessionPlace,
  folder: string,
  name: string,
  type: DirEntry['type'],
): Changed {
  const path = joinPath(folder, name)
  return attempt('Create', { path, name }, () =>
    type === 'directory'
      ? sessionFiles(place)('makeDir', { path, isNew: true })
      : sessionFiles(place)('writeFile', { path, content: '', isNew: true }),
  )
}

export async function renameEntry(place: SessionPlace, entry: DirEntry, name: string): Changed {
  // A path that the host has listed ends with the entry's name.
  const path = entry.path.slice(0, entry.path.length - entry.name.length) + name
  return attempt('Rename', { path, name }, () =>
    sessionFiles(place)('movePath', { from: entry.path, to: path }),
  )
}

export const deleteEntry = (place: SessionPlace, { path, name }: DirEntry): Changed =>
  attempt('Delete', { path, name }, () => sessionFiles(place)('deletePath', { path }))

async function attempt(
  action: 'Create' | 'Rename' | 'Delete',
  { path, name }: { path: string; name: string },
  request: () => Promise<Done | Failed>,
): Changed {
  // Any name can be deleted: another program may have found a way to give it.
  const problem = action !== 'Delete' && nameProblem(path, name)
  if (problem) return { error: texts.t(`file.${problem}`, { ns: 'dialogs' }) }
  const answer = await request().catch(asFailed)
  if (answer.error === undefined) return { path }
  console.error(`${action} failed:`, answer.error)
  return { error: explain(answer, name) }
}

function explain(failure: Failed, name: string): string {
  switch (failure.code) {
    case 'EEXIST':
      return texts.t('file.taken', { ns: 'dialogs', name })
    case 'ENOENT':
      return texts.t('file.notThere', { ns: 'dialogs' })
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
      return texts.t('fileTree.notAllowed', { ns: 'tavrin' })
    default:
      return fileFailure(failure)
  }
}
