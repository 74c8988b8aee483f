/** Which file of a preview an address means. */
import nodePath, { posix } from 'node:path'
import type { PreviewRequest } from '#shared/services/previews.ts'
import type { FileSource } from '../file-source.ts'

export interface PreviewedFile {
  connectionId?: string | undefined
  folder: string
  /** The path below `folder`, with "/" between its parts. */
  file: string
  text?: string | undefined
}

export function describe({ connectionId, text, ...request }: PreviewRequest): PreviewedFile {
  const { normalize, dirname, basename, relative, sep } = pathsOf(connectionId)
  const path = normalize(request.path)
  const folder = normalize(request.folder || dirname(path))
  const own = { connectionId, text }
  // A file outside `request.folder` is shown with its own folder, since it can refer to what lies beside it.
  if (!path.startsWith(endWith(sep, folder))) return { ...own, folder: dirname(path), file: basename(path) }
  return { ...own, folder, file: relative(folder, path).replaceAll(sep, '/') }
}

/** Paths on a server have the same form whatever system this machine has. */
const pathsOf = (connectionId: string | undefined) => (connectionId ? posix : nodePath)

const endWith = (separator: string, folder: string) =>
  folder.endsWith(separator) ? folder : folder + separator

/** Undefined for an address that cannot be decoded. */
export function decodePath(path: string): string | undefined {
  try {
    return decodeURIComponent(path)
  } catch {
    return undefined
  }
}

export type Found = { text: string } | (FoundFile & { text?: undefined })

export interface FoundFile {
  source: FileSource
  path: string
  size: number
}

/** Finds a file of the preview. Undefined for what is no file, or lies outside of the preview's folder, even by a link. */
export async function find(
  preview: PreviewedFile,
  asked: string,
  reach: (preview: PreviewedFile) => Promise<FileSource>,
): Promise<Found | undefined> {
  const { connectionId, folder, file, text } = preview
  if (text !== undefined && asked === file) return { text }
  const { join, sep } = pathsOf(connectionId)
  const target = join(folder, asked)
  try {
    const source = await reach(preview)
    // All three are requested at once, since the server of the files may be far away.
    const [root, path, found] = await Promise.all([
      source.realpath(folder),
      source.realpath(target),
      source.stat(target),
    ])
    if (!found.isFile() || !path.startsWith(endWith(sep, root))) return undefined
    return { source, path, size: found.size }
  } catch {
    return undefined
  }
}
