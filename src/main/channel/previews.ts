/**
 * Local files for the page to show, on an origin of their own. Whoever wrote them may mean harm: their scripts run
 * in a sandbox that reaches neither the application nor the network, and no file is ever served as a script. An
 * address holds a random name that only the page has been told.
 */
import { randomBytes } from 'node:crypto'
import { realpath, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { basename, dirname, extname, join, relative, resolve, sep } from 'node:path'
import type { PreviewRequest } from '#shared/services/previews.ts'
import { readRange } from './read-range.ts'
import { sendFile } from './send-file.ts'

export interface Previews {
  /** Answers its address. */
  open(request: PreviewRequest): string
  close(address: string): void
  closeAll(): void
  serve(request: IncomingMessage, response: ServerResponse): Promise<void>
}

interface Preview {
  folder?: string
  /** Below the folder, with "/" between its parts. */
  file: string
  text?: string | undefined
}

/** Everything else, scripts above all, is plain text or bytes to the browser. */
const MEDIA_TYPES: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  htm: 'text/html; charset=utf-8',
  css: 'text/css',
  svg: 'image/svg+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  avif: 'image/avif',
  bmp: 'image/bmp',
  ico: 'image/x-icon',
  woff: 'font/woff',
  woff2: 'font/woff2',
  ttf: 'font/ttf',
  otf: 'font/otf',
  mp4: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  ogv: 'video/ogg',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  ogg: 'audio/ogg',
  wav: 'audio/wav',
  flac: 'audio/flac',
  pdf: 'application/pdf',
}

/** `pageOrigin` is the one that may show and read what is served at `origin`. */
export function createPreviews(origin: string, pageOrigin: string): Previews {
  const previews = new Map<string, Preview>()

  return {
    open(request) {
      const preview = describe(request)
      const name = randomBytes(24).toString('base64url')
      previews.set(name, preview)
      return `${origin}/${[name, ...preview.file.split('/')].map(encodeURIComponent).join('/')}`
    },
    close: (address) => void previews.delete(URL.parse(address)?.pathname.split('/')[1] ?? ''),
    closeAll: () => previews.clear(),

    async serve(request, response) {
      const { pathname = '' } = URL.parse(request.url ?? '', 'http://preview') ?? {}
      const [, name = '', ...parts] = pathname.split('/')
      const preview = previews.get(name)
      const file = decodePath(parts)
      const found = preview && file !== undefined && (await find(preview, file))
      if (!found || !['GET', 'OPTIONS'].includes(request.method ?? '')) {
        // No other page learns from this whether the application runs.
        response.writeHead(404, { 'Cross-Origin-Resource-Policy': 'same-origin' }).end()
        return
      }
      const headers = {
        ...securityHeaders(request, origin, pageOrigin),
        'Content-Type': MEDIA_TYPES[extname(file).slice(1).toLowerCase()] ?? 'application/octet-stream',
        'Cache-Control': 'no-store',
      }
      if (request.method === 'OPTIONS') response.writeHead(204, headers).end()
      else if (found.text !== undefined) response.writeHead(200, headers).end(found.text)
      else answerFile(response, found, readRange(request.headers.range, found.size), headers)
    },
  }
}

function describe(request: PreviewRequest): Preview {
  if (request.path === undefined) return { file: 'page.html', text: request.text }
  const path = resolve(request.path)
  const folder = resolve(request.folder ?? dirname(path))
  const { text } = request
  // A file outside the folder that was named can still refer to what lies beside it.
  if (!path.startsWith(withSeparator(folder))) return { folder: dirname(path), file: basename(path), text }
  return { folder, file: relative(folder, path).replaceAll(sep, '/'), text }
}

const withSeparator = (folder: string) => (folder.endsWith(sep) ? folder : folder + sep)

function decodePath(parts: string[]): string | undefined {
  try {
    return parts.map(decodeURIComponent).join('/')
  } catch {
    return undefined
  }
}

type Found = { text: string } | { text?: undefined; path: string; size: number }

/** Nothing for what is no file, or leads out of the folder by whatever way. */
async function find({ folder, file, text }: Preview, asked: string): Promise<Found | undefined> {
  if (text !== undefined && asked === file) return { text }
  if (folder === undefined) return undefined
  try {
    const [root, path] = await Promise.all([realpath(folder), realpath(join(folder, asked))])
    const found = await stat(path)
    return found.isFile() && path.startsWith(withSeparator(root)) ? { path, size: found.size } : undefined
  } catch {
    return undefined
  }
}

function answerFile(
  response: ServerResponse,
  { path, size }: { path: string; size: number },
  range: ReturnType<typeof readRange>,
  headers: Record<string, string>,
): void {
  if (range === 'outside') {
    response.writeHead(416, { ...headers, 'Content-Range': `bytes */${size}` }).end()
    return
  }
  const { start, end } = range ?? { start: 0, end: size - 1 }
  response.writeHead(range ? 206 : 200, {
    ...headers,
    'Accept-Ranges': 'bytes',
    'Content-Length': end - start + 1,
    ...(range && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
  })
  if (!size) response.end()
  else sendFile(path, response, { start, end })
}

function securityHeaders(
  { headers }: IncomingMessage,
  own: string,
  pageOrigin: string,
): Record<string, string> {
  // Behind the sandbox a page has no origin that could be named, and its fonts have to ask for permission.
  const isOwnFont = headers.origin === 'null' && headers['sec-fetch-dest'] === 'font'
  return {
    'Content-Security-Policy': [
      'sandbox allow-scripts',
      "default-src 'none'",
      "script-src 'unsafe-inline' 'unsafe-eval'",
      `style-src 'unsafe-inline' ${own}`,
      `img-src data: blob: ${own}`,
      `font-src data: ${own}`,
      `media-src data: blob: ${own}`,
      "form-action 'none'",
      "base-uri 'none'",
      `frame-ancestors ${pageOrigin}`,
    ].join('; '),
    'X-Content-Type-Options': 'nosniff',
    'X-DNS-Prefetch-Control': 'off',
    'Referrer-Policy': 'no-referrer',
    'Cross-Origin-Resource-Policy': 'cross-origin',
    'Access-Control-Allow-Origin': isOwnFont ? 'null' : pageOrigin,
    'Access-Control-Allow-Headers': 'Range',
    'Access-Control-Expose-Headers': 'Accept-Ranges, Content-Length, Content-Range',
  }
}
