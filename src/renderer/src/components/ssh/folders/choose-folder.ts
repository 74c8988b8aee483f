import type { OrFailed } from '#shared/answers.ts'
import { joinFsPath } from '../../../base/ipc/fs-path.ts'
import { sessionFiles } from '../../../base/ipc/session-files.ts'
import { texts } from '../../../locales/texts.ts'
import { forgetRefusedKeys, isKeyTrusted } from '../../../stores/ssh/changed-keys.ts'
import { confirm } from '../../ui/confirm.ts'

/** Proposed where the connection has no folder of its own, and made when it is first chosen. */
export const USUAL_FOLDER = '~/workspace'

/**
 * Answers the whole path of the chosen folder, which is created if it is missing; no path if the user does not want that.
 */
export async function chooseFolder(
  connectionId: string,
  typed: string,
  signal: AbortSignal,
): Promise<OrFailed<{ path: string | undefined }>> {
  const files = sessionFiles({ sshConnectionId: connectionId })
  forgetRefusedKeys()
  // Agents need a whole path, so "~" is replaced. Links are not resolved: they may lead to another folder tomorrow.
  const found = await files('realPath', { path: '~' }, signal)
  if (found.error !== undefined) {
    const isTrusted = found.code === 'HOST_KEY_CHANGED' && (await isKeyTrusted(connectionId))
    return isTrusted ? chooseFolder(connectionId, typed, signal) : found
  }
  const path = typed.startsWith('/')
    ? joinFsPath(typed)
    : joinFsPath(found.path, typed.replace(/^~(?=\/|$)/, ''))
  const listed = await files('listDir', { path, most: 1 }, signal)
  if (listed.error === undefined) return { path }
  if (listed.code !== 'ENOENT') return listed
  const t = texts.getFixedT(null, 'ssh', 'folders')
  const isWanted =
    typed === USUAL_FOLDER ||
    (await confirm({
      title: t('createTitle'),
      description: t('createQuestion', { path }),
      confirmLabel: t('create'),
    }))
  if (!isWanted) return { path: undefined }
  const made = await files('makeDir', { path }, signal)
  return made.error === undefined ? { path } : made
}
