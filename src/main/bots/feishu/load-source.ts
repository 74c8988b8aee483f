/** A file that is to be sent: one of this machine, or what lies behind a web address. */
import { stat } from 'node:fs/promises'
import { basename, isAbsolute } from 'node:path'
import querystring from 'node:querystring'
import { findPublic } from '../../http/public-address.ts'
import { findNextAddress } from '../../http/redirection.ts'
import { readBytes } from '../../read-bytes.ts'
import { ask } from '../request.ts'
import type { UploadedFile } from './api.ts'

const MOST_REDIRECTS = 5
/** The platform takes no larger files. */
const LARGEST_BYTES = 30 * 1024 * 1024

export async function loadSource(
  { filePath, fromChat = false }: { filePath: string; fromChat?: boolean },
  nameless: string,
  signal: AbortSignal,
): Promise<UploadedFile> {
  const source = filePath.trim()
  if (/^https?:\/\//i.test(source)) {
    const url = new URL(source)
    return {
      name: basename(querystring.unescape(url.pathname)) || nameless,
      bytes: await download(url, fromChat, signal),
    }
  }
  // A relative path would begin in the host's own folder, while the caller's rights were checked for another.
  if (!isAbsolute(source)) throw new Error(`Name the file by its whole path: ${source}`)
  const found = await stat(source).catch(() => undefined)
  if (!found) throw new Error(`File not found: ${source}`)
  if (!found.isFile()) throw new Error(`This is no file: ${source}`)
  if (found.size > LARGEST_BYTES) throw new Error('Feishu takes no files over 30 MB.')
  return { name: basename(source), bytes: await readBytes(source, { most: LARGEST_BYTES }) }
}

async function download(address: URL, onlyPublic: boolean, signal: AbortSignal): Promise<Uint8Array> {
  let url = address
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    if (!['http:', 'https:'].includes(url.protocol)) throw new Error(`${url.protocol} is no web address.`)
    // `onlyOutside` checks names as they are looked up, and an address in numbers never is.
    if (onlyPublic && !(await findPublic(url.hostname.replace(/^\[|\]$/g, ''))))
      throw new Error(
        "A bot sends a chat nothing from within its own network. Its owner can put the file into the bot's folder instead.",
      )
    const request = { url: url.href, silenceMs: 30_000, onlyOutside: onlyPublic, signal }
    const { status, headers, body } = await ask(request)
    if (status === 200) return body
    const next = findNextAddress(headers, url)
    if (status < 300 || status > 399 || !next) throw new Error(`Download URL failed: HTTP ${status}`)
    url = next
  }
  throw new Error('Download URL failed: it points from one address to the next without an end.')
}
