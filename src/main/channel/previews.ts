/**
 * Files for the page to show, each on a site of its own. Whoever wrote them may mean harm: their scripts run in a
 * sandbox that reaches neither the application nor the network, and no file is ever served as a script. A site has a
 * random name that only the page has been told, and its own process in the browser: what hangs there holds up nothing
 * else, also not the next version of the same file.
 */
import { randomBytes } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import nodePath, { extname, posix } from 'node:path'
import type { PreviewRequest } from '#shared/services/previews.ts'
import { type FileSource, localFiles } from './file-source.ts'
import { readRange } from './read-range.ts'
import { sendStream } from './send-stream.ts'

export interface Previews {
  /** All that there may be, for a policy. */
  origins: string
  isFor(request: IncomingMessage): boolean
  /** Answers its address. Fails when the server of its connection cannot be reached. */
  open(request: PreviewRequest): Promise<string>
  close(address: string): void
  closeAll(): void
  serve(request: IncomingMessage, response: ServerResponse): Promise<void>
  /**
   * The service of the connections says here how the files of a server are read. It is asked for each of them anew,
   * since a connection that broke may be back.
   */
  readServers(reach: (connectionId: string) => Promise<FileSource>): void
}

interface Preview {
  connectionId?: string | undefined
  folder: string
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

/** Browsers resolve names below this one by themselves, always to this machine. */
const PARENT = '.localhost'

/** `pageOrigin` is the one that may show and read what is served here. */
export function createPreviews(port: number, pageOrigin: string): Previews {
  const previews = new Map<string, Preview>()
  let reachServer = async (_connectionId: string): Promise<FileSource> => {
    throw new Error('No server can be reached.')
  }
  const reach = async ({ connectionId }: Preview) => (connectionId ? reachServer(connectionId) : localFiles)

  const place = `${PARENT}:${port}`
  const nameOf = (host = '') => (host.endsWith(place) ? host.slice(0, -place.length) : undefined)

  return {
    origins: `http://*${place}`,
    isFor: ({ headers }) => nameOf(headers.host) !== undefined,
    readServers(reach) {
      reachServer = reach
    },

    async open(request) {
      const preview = describe(request)
      await reach(preview)
      const name = randomBytes(24).toString('hex')
      previews.set(name, preview)
      return `http://${name}${place}/${preview.file.split('/').map(encodeURIComponent).join('/')}`
    },
    close: (address) => void previews.delete(nameOf(URL.parse(address)?.host) ?? ''),
    closeAll: () => previews.clear(),

    async serve(request, response) {
      const { pathname = '' } = URL.parse(request.url ?? '', 'http://preview') ?? {}
      const preview = previews.get(nameOf(request.headers.host) ?? '')
      const file = decodePath(pathname.slice(1))
      const found = preview && file !== undefined && (await find(preview, file, reach))
      if (!found || !['GET', 'OPTIONS'].includes(request.method ?? '')) {
        // No other page learns from this whether the application runs.
        response.writeHead(404, { 'Cross-Origin-Resource-Policy': 'same-origin' }).end()
        return
      }
      const headers = {
        ...securityHeaders(request, pageOrigin),
        'Content-Type': MEDIA_TYPES[extname(file).slice(1).toLowerCase()] ?? 'application/octet-stream',
        'Cache-Control': 'no-store',
      }
      if (request.method === 'OPTIONS') response.writeHead(204, headers).end()
      else if (found.text !== undefined) response.writeHead(200, headers).end(found.text)
      else answerFile(response, found, readRange(request.headers.range, found.size), headers)
    },
  }
}

function describe({ connectionId, text, ...request }: PreviewRequest): Preview {
  const { normalize, dirname, basename, relative, sep } = pathsOf(connectionId)
  const path = normalize(request.path)
  const folder = normalize(request.folder || dirname(path))
  const own = { connectionId, text }
  // A file outside the folder that was named can still refer to what lies beside it.
  if (!path.startsWith(endWith(sep, folder))) return { ...own, folder: dirname(path), file: basename(path) }
  return { ...own, folder, file: relative(folder, path).replaceAll(sep, '/') }
}

/** Those of a server have the same form from wherever one looks at it. */
const pathsOf = (connectionId: string | undefined) => (connectionId ? posix : nodePath)

const endWith = (separator: string, folder: string) =>
  folder.endsWith(separator) ? folder : folder + separator

function decodePath(path: string): string | undefined {
  try {
    return decodeURIComponent(path)
  } catch {
    return undefined
  }
}

type Found = { text: string } | (FoundFile & { text?: undefined })

interface FoundFile {
  source: FileSource
  path: string
  size: number
}

/** Nothing for what is no file, or leads out of the folder by whatever way. */
async function find(
  preview: Preview,
  asked: string,
  reach: (preview: Preview) => Promise<FileSource>,
): Promise<Found | undefined> {
  const { connectionId, folder, file, text } = preview
  if (text !== undefined && asked === file) return { text }
  const { join, sep } = pathsOf(connectionId)
  const target = join(folder, asked)
  try {
    const source = await reach(preview)
    // All at once: a server may be far away.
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

function answerFile(
  response: ServerResponse,
  { source, path, size }: FoundFile,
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
  if (size) sendStream(() => source.createReadStream(path, { start, end }), response)
  else response.end()
}

function securityHeaders({ headers }: IncomingMessage, pageOrigin: string): Record<string, string> {
  const own = `http://${headers.host}`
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
