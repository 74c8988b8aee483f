/** The files of a server, through the same operations as those of this machine. */
import { rm, writeFile } from 'node:fs/promises'
import { join, posix } from 'node:path'
import { Readable } from 'node:stream'
import type { Served } from '#shared/channel/names.ts'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { FileOperations } from '#shared/services/file-operations.ts'
import type { OnServer } from '#shared/services/ssh.ts'
import { answering, doing } from '../answering.ts'
import { readAtMost } from '../at-most.ts'
import type { FileSource } from '../channel/file-source.ts'
import { decodeText, needsReader, readDocument } from '../ipc/fs/read-document.ts'
import { type LineWindow, takeLines, toText } from '../ipc/fs/read-lines.ts'
import { createTextWriter } from '../ipc/fs/write-text.ts'
import { LARGEST_READ, tooLarge } from '../read-bytes.ts'
import { makeTemporaryFolder } from '../temporary-folder.ts'
import { unlessMissing } from '../unless-missing.ts'
import type { Disk } from './disk.ts'
import { createFolderLists } from './folder-parts.ts'
import type { Lines } from './lines.ts'
import { lookAt } from './look-at.ts'
import { makeFolder } from './make-folder.ts'
import { moveToFreeName } from './move-to-free-name.ts'
import { cutIntoPieces } from './pieces.ts'
import { changeText, putFile } from './put-file.ts'
import { readFile, readRange } from './read-file.ts'
import { removeEntry } from './remove-entry.ts'
import { runScript } from './run-script.ts'
import { globFiles, grepFiles } from './search.ts'
import type { Server } from './server.ts'
import { canUseCommands } from './shared-folders.ts'

/**
 * Typed against the service, so an operation that `FileOperations` gains and this object lacks
 * does not compile. `markFile` is added by name because it is not taken from `FileOperations`.
 */
type Operations = Pick<Served<'SshService'>, keyof FileOperations | 'markFile'>

/**
 * Reads run inside `server.reading`, which may run its callback again after a lost line, so a
 * callback there must bear being repeated. Changes take the disk from `server.disk()` and run
 * once. The exception is `makeDir` without `isNew`.
 */
export function createServerFiles(lines: Lines): Operations {
  // The tools of a server must outlive a single call: `listDir` remembers its open folders in
  // them, and a later part of a listing would otherwise open the folder anew. The weak keys let
  // the tools go together with their server.
  const known = new WeakMap<Server, ReturnType<typeof createTools>>()
  const at = ({ connectionId }: OnServer) => {
    const server = lines.server(connectionId)
    const tools = known.get(server) ?? createTools(server)
    known.set(server, tools)
    return tools
  }

  return {
    readText: answering(async ({ path: named, realPath, connectionId, ...window }, signal) => {
      const { server } = at({ connectionId })
      const path = realPath ?? named
      // An offset of 0 already counts as a window, and so goes through `readLines`.
      const isWhole = window.offset === undefined && window.limit === undefined
      if (isWhole)
        return { content: toText(await readBytes(server, path, { most: window.most, signal }), window) }
      return { content: await server.reading((disk) => readLines(disk, path, window, signal)) }
    }),
    readFileBinary: answering(async ({ path, realPath, ...place }, signal) => ({
      data: (await readBytes(at(place).server, realPath ?? path, { signal })).toString('base64'),
    })),
    readDocument: answering(async ({ path, realPath, as: form, ...place }, signal) => {
      // The name comes from the path that was asked for, even when the bytes come from `realPath`.
      // A link "report.pdf" to "/data/blob7" is thus still judged as "report.pdf".
      const name = posix.basename(path)
      const bytes = await readBytes(at(place).server, realPath ?? path, { signal })
      if (!needsReader(name, form)) return { content: decodeText(bytes, name), name }
      // Documents are read by a program of its own, which only takes files of this machine.
      const folder = await makeTemporaryFolder('zenthari-document')
      try {
        // Only the extension of the server's name reaches this machine: "Report.v2.pdf" becomes
        // "document.pdf". The answer still carries the full name.
        const copy = join(folder, `document${posix.extname(name)}`)
        await writeFile(copy, bytes)
        const { content } = await readDocument({ path: copy, ...(form && { as: form }) }, signal)
        return { content, name }
      } finally {
        await rm(folder, { recursive: true, force: true })
      }
    }),
    writeFile: doing(async ({ connectionId, ...request }) => {
      const { find, writeText } = at({ connectionId })
      await writeText({ ...request, path: await find(request.path) })
    }),
    writeFileBinary: doing(async ({ path, data, ...place }) => {
      const { server, find } = at(place)
      await putFile(server, await find(path), cutIntoPieces(Buffer.from(data, 'base64')))
    }),

    listDir: answering(async ({ connectionId, ...request }) => at({ connectionId }).listDir(request)),
    makeDir: doing(async ({ path, isNew, ...place }) => {
      const { server } = at(place)
      const make = (disk: Disk) => changing(disk, path, (folder) => makeFolder(disk, folder, isNew))
      // Without `isNew` the folder may exist already, so it can simply be made again after a lost line. This request comes
      // with each message to an agent.
      await (isNew ? make(await server.disk()) : server.reading(make))
    }),
    deletePath: doing(async ({ path, ...place }) => {
      const { server } = at(place)
      const disk = await server.disk()
      await changing(disk, path, async (target) => {
        // Three outcomes: true for a real folder, false for a file or a link, even one to a
        // folder, and undefined when nothing is there. In the last case nothing is left to do, and
        // the call succeeds.
        const isFolder = await disk.isFolder(target).catch(unlessMissing)
        if (!isFolder) return isFolder === false && disk.unlink(target)
        // Without commands, the folder is removed over SFTP. In the command below, `--` keeps a
        // path that begins with "-" from being taken for an option.
        if (!(await canUseCommands(server))) return removeEntry(disk, target)
        // Removing a large folder over SFTP would take hours, with a request for each file.
        await runScript(server, `rm -rf -- ${quoteForShell(target)}`).catch((error) => {
          // `Disk.explain` only looks into errors with the code EIO. With this code, a failed `rm`
          // on a read-only disk is told as EROFS. A code that is already there stays.
          throw Object.assign(error, { code: error.code ?? 'EIO' })
        })
      })
    }),
    movePath: doing(async ({ from, to, ...place }) => {
      const disk = await at(place).server.disk()
      const target = await disk.find(to)
      await changing(disk, from, (source) => moveToFreeName(disk, source, target))
    }),
    realPath: answering(async ({ path, ...place }) => ({ path: await at(place).realPath(path) })),
    markFile: answering(async ({ path, ...place }) => {
      const { size, mtime } = await at(place).server.reading(async (disk) => disk.stat(await disk.find(path)))
      // A size of 120 and a time of 1700000000 give "120 1700000000". `stat` follows links, so the
      // mark of a link changes with the file it leads to.
      return { mark: `${size} ${mtime}` }
    }),

    globFiles: answering(async ({ connectionId, ...request }, signal) =>
      globFiles(at({ connectionId }).server, request, signal),
    ),
    grepFiles: answering(async ({ connectionId, ...request }, signal) =>
      grepFiles(at({ connectionId }).server, request, signal),
    ),
  }
}

/**
 * Runs a change on the path with its "~" replaced. A failure to find that path is passed on as it
 * is, since `find` stands outside the `try`.
 */
async function changing(
  disk: Disk,
  named: string,
  change: (path: string) => Promise<unknown>,
): Promise<void> {
  const path = await disk.find(named)
  try {
    await change(path)
  } catch (error) {
    // Asks about the parent folder, "/srv/a" for "/srv/a/b.txt", because the path itself may not
    // exist yet or may be gone.
    throw await disk.explain(error, posix.dirname(path))
  }
}

function createTools(server: Server) {
  const realPath = (path: string) =>
    server.reading(async (disk) => (await lookAt(disk, await disk.find(path))).real)
  return {
    server,
    realPath,
    // Asks for the disk at each call and keeps none: a disk belongs to one line, while these tools
    // stay for as long as the server object.
    find: async (path: string) => (await server.disk()).find(path),
    listDir: createFolderLists(server),
    writeText: createTextWriter({
      // Uses the real path that was found when the file was read, which saves a request to a distant server. The text then
      // goes to that same file.
      realPath: async (path) => (await server.disk()).seenFiles.get(path) ?? realPath(path),
      read: (path) => readBytes(server, path),
      create: (path, content) => putFile(server, path, cutIntoPieces(Buffer.from(content)), { isNew: true }),
      async replace(path, content) {
        // `content` is handed over without being awaited. Only when `changeText` answers false is
        // the whole text written.
        const isChanged = await changeText(server, path, content)
        if (!isChanged) await putFile(server, path, cutIntoPieces(await content))
      },
    }),
  }
}

/** Serves files to previews: pictures, pages with what lies beside them, parts of a film. */
export async function openFileSource(server: Server): Promise<FileSource> {
  // Opens the disk before any preview asks for something, so that a failed connection rejects here
  // and not in the middle of a stream.
  await server.disk()
  return {
    realpath: (path) => server.reading((disk) => disk.realpath(path)),
    stat: (path) => server.reading((disk) => disk.stat(path)),
    createReadStream: (path, { start, end }) =>
      Readable.from(
        (async function* () {
          const disk = await server.disk()
          // `end` is the last byte wanted, as in Node's streams, while `readRange` stops before
          // its end: 0 to 499 becomes 0 to 500, which is 500 bytes.
          yield* readRange(disk, path, { start, end: end + 1 })
        })(),
      ),
  }
}

interface ReadOptions {
  most?: number | undefined
  signal?: AbortSignal
}

/**
 * Without `most`, or with an undefined one as `readText` may pass, `LARGEST_READ` is the limit.
 * The error for a larger file names the path as the caller wrote it, "~" included.
 */
async function readBytes(
  server: Server,
  path: string,
  { most = LARGEST_READ, signal }: ReadOptions = {},
): Promise<Buffer> {
  return server.reading(async (disk) => {
    const file = await disk.find(path)
    return readAtMost(readFile(disk, file, { most, signal }), most, () => tooLarge(path, most))
  })
}

/**
 * Takes a disk and not a server, since its caller is already inside `server.reading`. The pieces
 * go straight to `takeLines`, without the file being gathered here first.
 */
async function readLines(disk: Disk, path: string, window: LineWindow, signal: AbortSignal): Promise<string> {
  return takeLines(path, readFile(disk, await disk.find(path), { atOnce: 4, signal }), window)
}
