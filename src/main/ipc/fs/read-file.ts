/*
 * Reads a file as text or, going by its extension alone, as an image in base64. `readFile` turns
 * failures into a JSON text, while `readText` lets them through to its caller.
 */
import { extname } from 'node:path'
import type { ImageFile } from '#shared/services/fs.ts'
import { readBytes, readPieces, type WholeRead } from '../../read-bytes.ts'
import { type LineWindow, takeLines, toText } from './read-lines.ts'

const IMAGE_MIME_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.bmp': 'image/bmp',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.tiff': 'image/tiff',
  '.heic': 'image/heic',
  '.heif': 'image/heif',
}

type ReadRequest = { path: string } & Pick<WholeRead, 'realPath' | 'whenTaken'> & LineWindow

/** A failure is a text as well, and every reader of text files knows its form: `{"error": …}`. */
export async function readFile(request: ReadRequest, signal: AbortSignal): Promise<string | ImageFile> {
  const mediaType = IMAGE_MIME_TYPES[extname(request.path).toLowerCase()]
  try {
    // Without `await`, a rejected read would get past the `catch` below.
    if (!mediaType) return await readText(request, signal)
    return { type: 'image', mediaType, data: (await readBytes(request.path)).toString('base64') }
  } catch (error) {
    return JSON.stringify({ error: String(error) })
  }
}

export async function readText(request: ReadRequest, signal: AbortSignal): Promise<string> {
  const { path, realPath, whenTaken, ...window } = request
  // A whole text comes without line numbers, a window with them. A `limit` of 0 is a window too:
  // all lines come, but numbered and read piece by piece.
  const isWhole = window.offset === undefined && window.limit === undefined
  if (isWhole) return toText(await readBytes(path, { realPath, whenTaken, most: window.most }), window)
  return takeLines(path, readPieces(path, { realPath, signal }), window)
}
