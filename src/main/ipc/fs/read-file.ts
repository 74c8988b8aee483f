import { extname } from 'node:path'
import type { ImageFile } from '#shared/services/fs.ts'
import { readBytes } from './read-bytes.ts'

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

interface Window {
  offset?: number | undefined
  limit?: number | undefined
}

/** A failure is a text as well, and every reader of text files knows its form: `{"error": …}`. */
export async function readFile({ path, ...window }: { path: string } & Window): Promise<string | ImageFile> {
  try {
    const mediaType = IMAGE_MIME_TYPES[extname(path).toLowerCase()]
    const bytes = await readBytes(path)
    if (mediaType) return { type: 'image', mediaType, data: bytes.toString('base64') }
    const text = bytes.toString()
    return window.offset === undefined && window.limit === undefined ? text : numberLines(text, window)
  } catch (error) {
    return JSON.stringify({ error: String(error) })
  }
}

/** The lines from `offset`, counted from 1, each behind its number and a tab. */
function numberLines(text: string, { offset = 1, limit }: Window): string {
  const first = Math.max(offset, 1)
  return text
    .split('\n')
    .slice(first - 1, limit ? first - 1 + limit : undefined)
    .map((line, index) => `${first + index}\t${line}`)
    .join('\n')
}
