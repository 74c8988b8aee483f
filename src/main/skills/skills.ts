/*
 * Connects the calls of the `SkillsService` with the modules that keep, scan, fetch and publish
 * skills, after putting the folder of the skills in order at the start. A new skill passes through
 * several calls: a folder or download is put aside, scanned there, and then installed or given up,
 * and the path of that copy is what links these calls. What is installed or deleted is also told
 * to `builtIn`, which keeps apart the application's own skills and the user's.
 */
import { errorMessage } from '#shared/error-message.ts'
import type { SkillSyncStatus } from '#shared/services/skills.ts'
import { answering, doing } from '../answering.ts'
import type { Host } from '../host.ts'
import { openBuiltInSkills } from './built-in.ts'
import { download } from './download.ts'
import { listFiles, readPublished, toEntry } from './files.ts'
import { deleteFolder, findSkill, tidyUp } from './folders.ts'
import { installAside } from './install-aside.ts'
import { createSkill, listSkills, loadSkill, readSkill, requireSkill, saveSkill } from './library.ts'
import { listDirectory } from './markets/directory.ts'
import { isOutOfReach } from './markets/request.ts'
import { downloadVersion, listShared, listVersions } from './markets/server.ts'
import { findSyncStatus, publishSkill } from './publishing.ts'
import { findAside, putFolderAside, removeAllAside, removeAside } from './put-aside.ts'
import { scan } from './scan.ts'
import { watchSkills } from './watch-skills.ts'

/**
 * Used where the caller gives no `limit`, for the directory as well as for the skills server.
 */
const PAGE_SIZE = 50

/**
 * The order matters: what an interruption left is put right before the application's own skills
 * are installed, and calls are served only after both. A failure in any of these steps is logged
 * and does not keep the other handlers from being registered.
 */
export async function registerSkillHandlers(host: Host): Promise<void> {
  const { channel, desktop, whenStopping } = host
  const builtIn = openBuiltInSkills(host)
  whenStopping('processes', removeAllAside)
  await tidyUp().catch((error) =>
    console.error('[Skills] The folder of the skills could not be tidied up:', error),
  )
  await builtIn
    .install()
    .catch((error) => console.error('[Skills] Failed to initialize builtin skills:', error))

  // Watching starts after the installation above, so that the application's own skills do not set
  // off reports. If it fails, `stopWatching` is undefined and the calls work without reports.
  const stopWatching = await watchSkills(() => channel.emit('SkillsService.skillsChanged', null)).catch(
    (error) => console.error('[Skills] Changes of the skills will not be noticed:', error),
  )
  whenStopping('processes', () => stopWatching?.())

  const findStatus = async (name: string, signal: AbortSignal): Promise<SkillSyncStatus> => {
    // `findSkill` may find nothing. That is passed on too, since a skill can be asked about that
    // is not installed here.
    const status = await findSyncStatus(name, await findSkill(name), signal)
    // The files of an unchanged skill of the application have the application's dates, which cannot be compared with the
    // server's.
    return status !== 'unpublished' && (await builtIn.isUnchanged(name)) ? 'synced' : status
  }

  /** Compares each skill with the one on the skills server, as far as that answers. */
  const findAllStatuses = async (signal: AbortSignal) => {
    // A skill whose comparison failed has no entry, so callers must take a missing name as unknown
    // and not as unpublished.
    const states: Record<string, SkillSyncStatus> = {}
    // The set would name the built-in skills. It can be empty, as only the names are used here.
    for (const { name } of await listSkills(new Set())) {
      try {
        states[name] = await findStatus(name, signal)
      } catch (error) {
        // A server that is silent once is silent for the others, too.
        if (isOutOfReach(error)) break
        console.warn('[Skills] How a skill stands to the shared one is not known:', name, errorMessage(error))
      }
    }
    return states
  }

  // With `answering` the caller gets what the function returns, with `doing` merely that it
  // succeeded. In both, a thrown error becomes an answer with its text in `error`, so the
  // functions below simply throw.
  channel.serve('SkillsService', {
    createSkill: doing(
      ({ name, description, content }) => createSkill(name, description, content),
      errorMessage,
    ),
    listSkills: answering(async () => listSkills(await builtIn.listNames()), errorMessage),
    loadSkill: answering(({ name }) => loadSkill(name), errorMessage),
    readSkill: answering(async ({ name }) => ({ content: await readSkill(name) }), errorMessage),
    listSkillFiles: answering(
      async ({ name }) => ({ files: (await listFiles(await requireSkill(name))).map(toEntry) }),
      errorMessage,
    ),
    saveSkill: doing(({ name, content }) => saveSkill(name, content), errorMessage),
    deleteSkill: doing(async ({ name }) => {
      // An unknown name throws here, before anything is deleted, and the change is noted only once
      // the folder is gone.
      await deleteFolder(await requireSkill(name))
      await builtIn.noteChange(name)
    }, errorMessage),
    openSkillFolder: doing(async ({ name }) => {
      // `openPath` returns a problem instead of throwing it, so it is thrown here to reach the
      // caller.
      const problem = await desktop.openPath(await requireSkill(name))
      if (problem) throw new Error(problem.error)
    }, errorMessage),

    scanSkill: answering(async ({ sourcePath }, signal) => {
      // A download was put aside already and is scanned in place. Its caller knows the path and
      // can remove it, so a failed scan leaves it there. A copy made here is removed on failure,
      // since its path would never be told to anyone.
      if (findAside(sourcePath)) return scan(sourcePath, signal)
      const folder = await putFolderAside(sourcePath, signal)
      return scan(folder, signal).catch(async (error) => {
        await removeAside(folder)
        throw error
      })
    }, errorMessage),
    downloadRemoteSkill: answering(async (skill, signal) => {
      const tempPath = await download(skill, signal)
      // A caller that has given up the download will not ask for the copy to be removed.
      if (signal.aborted) await removeAside(tempPath)
      return { tempPath }
    }, errorMessage),
    addFromFolder: answering(async ({ sourcePath, replaces }) => {
      // If the installation fails, the copy is not removed here, so the caller can try again with
      // `replaces` or give it up.
      const { name, fingerprint } = await installAside(sourcePath, replaces === true)
      await builtIn.noteChange(name, fingerprint)
      // The skill is installed by now, so a copy that cannot be removed is only logged and does
      // not turn success into an error.
      await removeAside(sourcePath).catch((error) => console.warn('[Skills] A copy was left behind:', error))
      return { success: true as const, name }
    }, errorMessage),
    cleanupTemp: doing(({ tempPath }) => removeAside(tempPath), errorMessage),

    listMarketSkills: answering(
      ({ provider, offset = 0, limit = PAGE_SIZE, query = '', apiKey = '', isOffline = false }, signal) =>
        provider === 'skillsmp'
          ? listDirectory({ offset, limit, query, apiKey, isOffline }, signal)
          : listShared({ offset, limit, query }, signal),
      errorMessage,
    ),
    checkSyncStatus: answering(
      async ({ name }, signal) => ({ status: await findStatus(name, signal) }),
      errorMessage,
    ),
    checkAllSyncStatus: answering(
      async (_, signal) => ({ states: await findAllStatuses(signal) }),
      errorMessage,
    ),
    listPublished: answering(async ({ name }) => {
      const { sent, leftOut } = await readPublished(await requireSkill(name))
      return { files: sent.map(toEntry), leftOut }
    }, errorMessage),
    publishToMarket: answering(
      async ({ name, token, userId }, signal) =>
        publishSkill(name, await requireSkill(name), { token, userName: userId || 'Anonymous' }, signal),
      errorMessage,
    ),
    listMarketVersions: answering(
      async ({ name }, signal) => ({ versions: await listVersions(name, signal) }),
      errorMessage,
    ),
    downloadMarketVersion: answering(
      async ({ name, version }, signal) => ({ files: await downloadVersion(name, version, signal) }),
      errorMessage,
    ),
  })
}
