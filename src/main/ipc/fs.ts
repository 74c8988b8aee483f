/** The page's way to the local files. Paths are taken as given: which folder they belong to is the caller's business. */
import { mkdir, readFile as readBytes, readdir, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Done, Failed } from '#shared/answers.ts'
import type { DirEntry } from '#shared/services/fs.ts'
import type { Host } from '../host.ts'
import { readFile } from './fs/read-file.ts'

/**
 * One answer for all operations that have nothing to tell but that they worked.
 */
const done: Done = { success: true }

export function registerFsHandlers({ channel }: Host): void {
  const later = answering(async () => {
    throw new Error('This operation is not available yet.')
  })

  channel.serve('FsService', {
    readFile,
    writeFile: answering(async ({ path, content }) => {
      // Creates whatever folders the path lacks; one that exists is no error. Without this,
      // writing into a new folder would fail.
      await mkdir(dirname(path), { recursive: true })
      await writeFile(path, content)
      return done
    }),
    readFileBinary: answering(async ({ path }) => ({ data: await readBytes(path, 'base64') })),
    writeFileBinary: answering(async ({ path, data }) => {
      await mkdir(dirname(path), { recursive: true })
      // The data arrives as base64 text and is decoded on writing.
      await writeFile(path, data, 'base64')
      return done
    }),
    listDir: answering(async ({ path }) => listDir(path)),
    makeDir: answering(async ({ path }) => {
      await mkdir(path, { recursive: true })
      return done
    }),
    deletePath: answering(async ({ path }) => {
      // `recursive` takes a folder with all that it holds, and `force` makes a path that does not
      // exist a success.
      await rm(path, { recursive: true, force: true })
      return done
    }),
    movePath: answering(async ({ from, to }) => {
      // A rename cannot cross from one file system to another; such a move is answered as an
      // error.
      await rename(from, to)
      return done
    }),
    selectFolder: () => ({ canceled: true }),
    selectFile: () => ({ canceled: true }),
    selectSaveFile: () => ({ canceled: true }),
    saveImage: later,
    listDesktopDirectories: later,
    globFiles: later,
    grepFiles: later,
    watchFile: later,
    unwatchFile: () => done,
    readDocument: later,
  })
}

/**
 * The types come with the listing, which saves a look at each entry. They describe the entry
 * itself, so a link to a folder counts as a file.
 */
async function listDir(path: string): Promise<DirEntry[]> {
  const entries = await readdir(path, { withFileTypes: true })
  return entries.map((entry) => ({
    name: entry.name,
    type: entry.isDirectory() ? 'directory' : 'file',
    path: join(path, entry.name),
  }))
}

/** Answers a failure as `{ error }` in place of the result. */
function answering<Args extends unknown[], Answer>(operation: (...args: Args) => Promise<Answer>) {
  return async (...args: Args): Promise<Answer | Failed> => {
    try {
      // The `await` is needed: without it a rejected promise would leave the `try` before it
      // fails, and the caller would get a rejection in place of `{ error }`.
      return await operation(...args)
    } catch (error) {
      // `String` keeps the kind of error in front, as in `Error: ENOENT: …`.
      return { error: String(error) }
    }
  }
}
