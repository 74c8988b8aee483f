/** The page's way to the local files. Paths are not checked here: the caller knows which ones are allowed. */
import { mkdir, rm, writeFile } from 'node:fs/promises'
import type { FileFilter, Picked } from '#shared/services/fs.ts'
import { answering, doing } from '../../answering.ts'
import type { Host } from '../../host.ts'
import { readBytes } from '../../read-bytes.ts'
import { nameOnDisk, realPath } from '../../real-path.ts'
import { replaceAt, replaceFile } from '../../replace-file.ts'
import { listDesktopDirectories } from './desktop-folder.ts'
import { listDir } from './list-dir.ts'
import { listDrives } from './list-drives.ts'
import { movePath } from './move-path.ts'
import { readDocument } from './read-document.ts'
import { readFile, readText } from './read-file.ts'
import { globFiles, grepFiles } from './search.ts'
import { createFileWatches } from './watch-files.ts'
import { createTextWriter } from './write-text.ts'

/**
 * The picker for opening files starts with these filters. The second entry lets a file with an
 * extension outside the first list be chosen.
 */
const DOCUMENTS: FileFilter[] = [
  { name: 'Documents', extensions: 'md txt docx pdf html csv json xml yaml yml ts js tsx jsx'.split(' ') },
  { name: 'All Files', extensions: ['*'] },
]

/**
 * Writing text is put together from steps handed in here, so creating a new file and replacing an
 * old one stay separate operations.
 */
const writeText = createTextWriter({
  realPath,
  read: readBytes,
  // The flag 'wx' makes the write fail if the path already exists, so a file that appeared in the
  // meantime is not overwritten.
  create: (path, content) => writeFile(path, content, { flag: 'wx' }),
  // The content is awaited first: if it fails, replaceAt is not called.
  replace: async (path, content) => replaceAt(path, await content),
})

/**
 * Wraps a reader so that it gets the path as nameOnDisk answers it. The request is copied, not
 * changed, and one with an absent or empty path goes through as it is.
 */
const findNamed =
  <Request extends { path?: string }, Answer>(
    read: (request: Request, signal: AbortSignal) => Promise<Answer>,
  ) =>
  async (request: Request, signal: AbortSignal): Promise<Answer> =>
    read(request.path ? { ...request, path: await nameOnDisk(request.path) } : request, signal)

export function registerFsHandlers({ channel, desktop }: Host): void {
  const { watchFile, unwatchFile, unwatchAll } = createFileWatches((path) => {
    channel.emit('FsService.fileChanged', { path })
  })
  // The next page starts watches of its own.
  channel.onPageLeft(unwatchAll)

  const { whenTaken } = channel
  // makeDir with isNew fails if the folder exists or its parent is missing; without it, both are
  // fine. deletePath takes a folder with all it holds, and a missing path is no error.
  channel.serve('FsService', {
    readFile: findNamed(readFile),
    readText: answering(
      findNamed(async (request, signal) => ({ content: await readText({ ...request, whenTaken }, signal) })),
    ),
    readFileBinary: answering(
      findNamed(async ({ path, realPath }) => ({
        data: (await readBytes(path, { realPath, whenTaken })).toString('base64'),
      })),
    ),
    readDocument: answering(findNamed(readDocument)),
    writeFile: doing(writeText),
    writeFileBinary: doing(({ path, data }) => replaceFile(path, Buffer.from(data, 'base64'))),

    listDir: answering(findNamed(listDir)),
    listDesktopDirectories: answering(listDesktopDirectories),
    listDrives,
    makeDir: doing(({ path, isNew }) => mkdir(path, { recursive: !isNew })),
    deletePath: doing(({ path }) => rm(path, { recursive: true, force: true })),
    realPath: answering(async ({ path }) => ({ path: await realPath(path) })),
    movePath: doing(movePath),

    globFiles: answering(findNamed(globFiles)),
    grepFiles: answering(findNamed(grepFiles)),

    watchFile: doing(async ({ path }) => watchFile(path)),
    unwatchFile({ path }) {
      unwatchFile(path)
      return { success: true }
    },

    selectFolder: async () => picked(await desktop.pickPath({ kind: 'folder' })),
    // The proposal is spread last, so filters of its own take the place of DOCUMENTS.
    selectFile: async (proposal) =>
      picked(await desktop.pickPath({ kind: 'open', filters: DOCUMENTS, ...proposal })),
    selectSaveFile: async (proposal) => picked(await desktop.pickPath({ kind: 'save', ...proposal })),
    saveImage: answering(async ({ dataUrl, defaultName }) => {
      const filters = [{ name: 'PNG Image', extensions: ['png'] }]
      const filePath = await desktop.pickPath({ kind: 'save', defaultPath: defaultName, filters })
      // Null means that the dialog was canceled, so this returns before anything is written.
      if (filePath === null) return { canceled: true }
      // Only the part behind the prefix is image data: "data:image/png;base64,iVBO" leaves "iVBO".
      // Letters of the prefix would otherwise be decoded as bytes too.
      const data = dataUrl.replace(/^data:image\/\w+;base64,/, '')
      await replaceFile(filePath, Buffer.from(data, 'base64'))
      return { success: true, filePath }
    }),
  })
}

/**
 * Only null counts as canceled.
 */
function picked(path: string | null): Picked {
  return path === null ? { canceled: true } : { path }
}
