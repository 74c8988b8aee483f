/**
 * Files and folders on their way to a server, in the background. Each has a line of its own, since small requests would
 * wait behind its megabytes. What was sent comes into its place in one step: whatever goes wrong before leaves nothing.
 */
import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { basename, posix } from 'node:path'
import { errorMessage } from '#shared/error-message.ts'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { OnServer, SshUploadEvent } from '#shared/services/ssh.ts'
import type { Host } from '../host.ts'
import { unlessMissing } from '../unless-missing.ts'
import type { Lines } from './lines.ts'
import { makeFolder } from './make-folder.ts'
import { rightsOf } from './pack-folder.ts'
import { DRAFT_PREFIX, putFile } from './put-file.ts'
import { readLocal } from './read-local.ts'
import { runScript } from './run-script.ts'
import { FOLDERS_UNDER_WAY, sendFolder } from './send-folder.ts'
import type { Server } from './server.ts'
import { canUseCommands } from './shared-folders.ts'
import type { Stage, Upload } from './upload.ts'

interface UploadRequest extends OnServer {
  taskId: string
  localPath: string
  remoteDir: string
  replaces?: boolean
}

const PROGRESS_MS = 200
/** How long answers that are still on their way are waited for when an upload is cancelled. */
const LONGEST_ANSWER_MS = 2000
/** A draft that has not changed for this long was left behind, since a file changes all the time while it is uploaded. */
const OLD_MINUTES = 10
/** The same for folders, which change only now and then while they are uploaded. */
const OLD_FOLDER_MINUTES = 24 * 60

export function createUploads({ channel }: Host, lines: Lines) {
  const tasks = new Map<string, { connectionId: string; stop: AbortController; ended: Promise<void> }>()
  const cancel = async (taskId: string) => {
    const task = tasks.get(taskId)
    if (!task) throw new Error('Task not found')
    task.stop.abort()
    await task.ended
  }

  return {
    cancelUpload: ({ taskId }: { taskId: string }) => cancel(taskId),
    /** Cancels the uploads of one connection, or all. */
    cancelAll(connectionId?: string): Promise<unknown> {
      const ended = [...tasks].filter(([, task]) => !connectionId || task.connectionId === connectionId)
      return Promise.all(ended.map(([taskId]) => cancel(taskId)))
    },

    /** Settles once it has begun. */
    async startUpload({
      taskId,
      connectionId,
      localPath,
      remoteDir,
      replaces,
    }: UploadRequest): Promise<void> {
      const name = basename(localPath)
      const found = await stat(localPath)
      const server = lines.server(connectionId)
      const disk = await server.disk()
      const target = posix.join(await disk.find(remoteDir), name)
      const old = await disk.stat(target).catch(unlessMissing)
      if (old && !replaces) {
        throw Object.assign(new Error(`${target} exists already.`), { code: 'EEXIST' })
      }
      if (old && old.isDirectory() !== found.isDirectory()) {
        throw new Error(`${target} is ${old.isDirectory() ? 'a folder' : 'no folder'}, and stays as it is.`)
      }

      const about = { taskId, connectionId, name, remoteDir, isFolder: found.isDirectory() }
      const tell = (stage: Stage, more?: Pick<SshUploadEvent, 'progress' | 'message' | 'code' | 'words'>) =>
        channel.emit('SshService.uploadEvent', { ...about, stage, ...more })
      const stop = new AbortController()
      const transfer = lines.transfer(connectionId, stop.signal)
      stop.signal.addEventListener('abort', () => setTimeout(() => transfer.cut(), LONGEST_ANSWER_MS).unref())
      const upload: Upload = {
        server,
        disk: () => transfer.disk(),
        localPath,
        target,
        isNew: !old,
        signal: stop.signal,
        begin: (stage, total) => beginStage(tell, stage, total),
      }
      const run = async () => {
        try {
          await (found.isDirectory() ? sendFolder(upload) : sendFile(upload, found))
          tell('done')
          void removeOldDrafts(server, posix.dirname(target))
        } catch (error) {
          if (stop.signal.aborted) tell('canceled')
          else {
            const { code, words } = error as NodeJS.ErrnoException & Pick<SshUploadEvent, 'words'>
            tell('error', { message: errorMessage(error), code, ...(words && { words }) })
          }
        } finally {
          transfer.end()
          tasks.delete(taskId)
        }
      }
      tasks.set(taskId, { connectionId, stop, ended: run() })
    },
  }
}

/** Removes drafts of earlier uploads that were cut off by the end of this application or its machine. */
async function removeOldDrafts(server: Server, folder: string): Promise<void> {
  const isOld = `-name '${DRAFT_PREFIX}????????????' -type f -mmin +${OLD_MINUTES}`
  const shared = quoteForShell(posix.join(folder, FOLDERS_UNDER_WAY))
  try {
    if (!(await canUseCommands(server))) return
    await runScript(
      server,
      `find ${quoteForShell(folder)} -maxdepth 1 ${isOld} -exec rm -f {} +
      [ -d ${shared} ] || exit 0
      find ${shared} -mindepth 1 -maxdepth 1 -mmin +${OLD_FOLDER_MINUTES} -exec rm -rf {} +
      rmdir ${shared} 2>/dev/null; :`,
    )
  } catch (error) {
    console.warn('[SSH] What earlier uploads may have left was not looked for:', error)
  }
}

function beginStage(
  tell: (stage: Stage, more?: Pick<SshUploadEvent, 'progress'>) => void,
  stage: Stage,
  expected = 0,
): (more: number, total?: number) => void {
  let current = 0
  let next = 0
  const tellMore = (more: number, total = expected) => {
    current += more
    const time = performance.now()
    if (time < next && current < total) return
    next = time + PROGRESS_MS
    const percent = total ? Math.round((current / total) * 100) : 0
    tell(stage, total ? { progress: { current, total, percent } } : undefined)
  }
  tellMore(0)
  return tellMore
}

async function sendFile(upload: Upload, found: Stats): Promise<void> {
  const { server, disk, localPath, target, isNew, signal } = upload
  const tellProgress = upload.begin('upload', found.size)
  await makeFolder(await server.disk(), posix.dirname(target))
  await putFile(server, target, readLocal(localPath, signal), {
    isNew,
    mode: rightsOf(found),
    disk: await disk(),
    onWritten: tellProgress,
  })
}
