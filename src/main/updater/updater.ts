/**
 * Brings an installed application up to date, at its user's word: looks for a release, downloads and checks its set-up,
 * and makes room for it.
 */
import type { Done, Failed } from '#shared/answers.ts'
import type { UpdateCheck } from '#shared/services/updater.ts'
import { recordCrash } from '../crash-log.ts'
import type { Host } from '../host.ts'
import { describeFailure } from '../http/failure.ts'
import { isInstalled, readVersion } from '../installation.ts'
import { failure } from './failure.ts'
import { findFeed, type Release, readLatest } from './feed.ts'
import { wantsUpdateChecks } from './opt-in.ts'
import { downloadSetup, removeOldSetups, startSetup } from './setup-file.ts'

export async function registerUpdateHandlers({ channel, afterStart, quit }: Host): Promise<void> {
  await removeOldSetups()
  const currentVersion = readVersion()
  let latest: Release | undefined
  let downloading: Promise<Done | Failed> | undefined
  let percent = 0
  let downloaded: { path: string; release: Release } | undefined
  /** Emits the latest event once more, for a page that comes later. */
  let repeat: (() => void) | undefined

  const announce = (emit: () => void) => {
    repeat = emit
    emit()
  }

  const check = async (): Promise<UpdateCheck> => {
    const feed = await findFeed()
    latest = feed && (await readLatest(feed))
    return {
      success: true,
      available: latest !== undefined && latest.version !== currentVersion,
      currentVersion,
      latestVersion: latest?.version ?? null,
      skipped: !latest,
      ...(feed && !latest && { reason: 'update_feed_missing' }),
      isInstallable: feed !== undefined && (feed.isForDevelopment || isInstalled()),
    }
  }

  const tellProgress = () => announce(() => channel.emit('Updater.downloadProgress', { percent }))

  const download = async (): Promise<Done | Failed> => {
    downloaded = undefined
    percent = 0
    const tell = (next: number) => {
      if (Math.floor(next) === percent) return
      percent = Math.floor(next)
      tellProgress()
    }
    try {
      // Checks again, since the release that was found hours ago may have been replaced.
      const { available, isInstallable } = await check()
      if (!latest || !available) throw failure('OUTDATED', 'There is no newer version any more.')
      if (!isInstallable) throw new Error('Only an installed Zenthari can install a new version.')
      downloaded = { path: await downloadSetup(latest, tell), release: latest }
      const { version } = latest
      console.log(`[Updater] Update ${version} downloaded.`)
      recordCrash('updater_update_downloaded', { version })
      announce(() => channel.emit('Updater.updateDownloaded', { version }))
      return { success: true }
    } catch (error) {
      return fail('updater_error', 'Download failed:', error)
    }
  }

  /** Answers the failure, and also tells the page, which shows it where the download was shown. */
  const fail = (event: string, what: string, error: unknown): Failed => {
    const failed = answerOf(error)
    console.error('[Updater]', what, error)
    recordCrash(event, { message: failed.error, error })
    announce(() => channel.emit('Updater.updateError', failed))
    return failed
  }

  channel.serve('Updater', {
    canCheck: async () => (await findFeed()) !== undefined,
    async checkForUpdate() {
      console.log('[Updater] User requested update check')
      try {
        return await check()
      } catch (error) {
        console.error('[Updater] Check failed:', error)
        return answerOf(error)
      }
    },
    downloadUpdate() {
      console.log('[Updater] User requested download')
      downloading ??= download().finally(() => {
        downloading = undefined
      })
      // The progress is told at each call: a user who has closed the notice and asks once more also sees how far the
      // download is.
      tellProgress()
      return downloading
    },
    tellAgain: () => repeat?.(),
    async installUpdate() {
      const failInstalling = (what: string, error: unknown) =>
        fail('updater_quit_and_install_failed', what, error)
      if (!downloaded)
        return failInstalling('Nothing to install:', new Error('No new version has been downloaded.'))
      try {
        await startSetup(downloaded.path, downloaded.release)
      } catch (error) {
        return failInstalling('The set-up could not be started:', error)
      }
      // Quits a moment later, so that the page gets the answer first.
      setTimeout(quit)
      return { success: true }
    },
  })

  afterStart(async () => {
    if (!(await wantsUpdateChecks())) return
    try {
      const { available, isInstallable } = await check()
      console.log(`[Updater] The newest version is ${latest?.version ?? 'not published yet'}.`)
      if (!latest || !available) return
      const { version: newVersion, notes: releaseNotes } = latest
      recordCrash('updater_update_available', { version: newVersion })
      const offer = { currentVersion, newVersion, releaseNotes, isInstallable }
      announce(() => channel.emit('Updater.updateAvailable', offer))
    } catch (error) {
      // Only logged: the user has not asked for this check, and a start without a network is no news.
      console.warn('[Updater] The check at the start failed:', error)
      recordCrash('updater_check_failed', { message: describeFailure(error), error })
    }
  })
}

function answerOf(error: unknown): Failed {
  const { code } = Object(error)
  return { success: false, error: describeFailure(error), ...(code && { code: String(code) }) }
}
