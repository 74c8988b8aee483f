/**
 * Files for the page to show, each on a site of its own. Whoever wrote them may mean harm: their scripts run in a
 * sandbox that reaches neither the application nor the network. A site has a random name that only the page has been
 * told, and its own process in the browser: what hangs there holds up nothing else, also not the next version of the
 * same file.
 */
import { randomBytes } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { text as readAll } from 'node:stream/consumers'
import type { PageQuestion, PreviewRequest } from '#shared/services/previews.ts'
import { type FileSource, localFiles } from '../file-source.ts'
import { readRange } from '../read-range.ts'
import { sendStream } from '../send-stream.ts'
import { OUTSIDE } from './outside-files.ts'
import { createPageNeeds, type PageNeeds } from './page-needs.ts'
import { QUESTIONS, withPageScript } from './page-script.ts'
import {
  decodePath,
  describe,
  type Found,
  type FoundFile,
  find,
  type PreviewedFile,
} from './preview-files.ts'
import { mediaTypeOf, securityHeaders } from './preview-policy.ts'

export interface Previews {
  /** A pattern for the origins of all previews, for a content policy. */
  origins: string
  isFor(request: IncomingMessage): boolean
  /** Answers the preview's address. Fails when the server of its connection cannot be reached. */
  open(request: PreviewRequest): Promise<string>
  /** What the page at an address needs, while it is open. */
  needsOf(address: string): PageNeeds | undefined
  close(address: string): void
  closeAll(): void
  serve(request: IncomingMessage, response: ServerResponse): Promise<void>
  /**
   * `SshService` gives `reach`, by which the files of its servers are read. It is called anew for each file, since a
   * connection that broke may be back.
   */
  readServers(reach: (connectionId: string) => Promise<FileSource>): void
  listen(listener: PreviewListener): void
}

export interface PreviewListener {
  onMissing(address: string, files: string[]): void
  onQuestion(address: string, question: PageQuestion): void
  onUsed(address: string, path: string): void
}

interface Preview extends PreviewedFile {
  needs: PageNeeds
}

/** A longer text is shown as it is, without what it would load from outside. */
const LONGEST_TEXT = 16 * 1024 * 1024

/** Browsers resolve names below this one by themselves, always to this machine. */
const PARENT = '.localhost'

/** `pageOrigin` is the origin of the application's own page, the only one that may show and read previews. */
export function createPreviews(port: number, pageOrigin: string): Previews {
  const previews = new Map<string, Preview>()
  let reachServer = async (_connectionId: string): Promise<FileSource> => {
    throw new Error('No server can be reached.')
  }
  const reach = async ({ connectionId }: PreviewedFile) =>
    connectionId ? reachServer(connectionId) : localFiles

  let listener: PreviewListener | undefined
  const place = `${PARENT}:${port}`
  const nameOf = (host = '') => (host.endsWith(place) ? host.slice(0, -place.length) : undefined)
  const nameIn = (address: string) => nameOf(URL.parse(address)?.host) ?? ''

  const headersFor = (request: IncomingMessage) => ({
    ...securityHeaders(request, pageOrigin),
    'Cache-Control': 'no-store',
  })

  return {
    origins: `http://*${place}`,
    isFor: ({ headers }) => nameOf(headers.host) !== undefined,
    readServers(reach) {
      reachServer = reach
    },

    async open(request) {
      const file = describe(request)
      await reach(file)
      const name = randomBytes(24).toString('hex')
      const address = `http://${name}${place}/${file.file.split('/').map(encodeURIComponent).join('/')}`
      const needs = createPageNeeds({
        onMissing: (files) => listener?.onMissing(address, files),
        onQuestion: (question) => listener?.onQuestion(address, question),
        onUsed: (path) => listener?.onUsed(address, path),
      })
      previews.set(name, { ...file, needs })
      return address
    },
    needsOf: (address) => previews.get(nameIn(address))?.needs,
    close(address) {
      previews.get(nameIn(address))?.needs.answer(null)
      previews.delete(nameIn(address))
    },
    closeAll: () => previews.clear(),
    listen(next) {
      listener = next
    },

    async serve(request, response) {
      const { url = '', method = '' } = request
      const { pathname = '' } = URL.parse(url, 'http://preview') ?? {}
      const preview = previews.get(nameOf(request.headers.host) ?? '')
      const needs = preview?.needs
      if (needs && url.startsWith(OUTSIDE)) return needs.serveOutside(request, response, headersFor(request))
      if (needs && url === QUESTIONS) return needs.serveQuestion(request, response, headersFor(request))
      const file = decodePath(pathname.slice(1))
      const found = preview && file !== undefined && (await find(preview, file, reach))
      // POST is allowed for forms: a page that sends one to itself is shown again.
      if (!found || !['GET', 'POST', 'OPTIONS'].includes(method)) {
        // With this header, no other page learns whether the application runs.
        response.writeHead(404, { 'Cross-Origin-Resource-Policy': 'same-origin' }).end()
        return
      }
      const headers = { ...headersFor(request), 'Content-Type': mediaTypeOf(file) }
      // Requests of the application's own page get the file unchanged.
      const isForPage = request.headers.origin !== pageOrigin
      const change = isForPage ? changeFor(preview, mediaTypeOf(file)) : undefined
      if (isForPage && found.text === undefined && file !== preview.file) preview.needs.use(found.path)
      if (method === 'OPTIONS') response.writeHead(204, headers).end()
      else if (change && (found.text !== undefined || found.size < LONGEST_TEXT))
        await answerText(response, found, change, headers)
      else if (found.text !== undefined) response.writeHead(200, headers).end(found.text)
      else answerFile(response, found, readRange(request.headers.range, found.size), headers)
    },
  }
}

/**
 * How a text is changed before a previewed page gets it: outside addresses are replaced, and HTML gets the script of
 * `page-script.ts`.
 */
function changeFor({ needs }: Preview, mediaType: string): ((text: string) => string) | undefined {
  const { readPage, readText } = needs.addresses
  if (mediaType.startsWith('text/html')) return (text) => withPageScript(readPage(text))
  return mediaType.startsWith('text/') ? readText : undefined
}

async function answerText(
  response: ServerResponse,
  found: Found,
  change: (text: string) => string,
  headers: Record<string, string>,
): Promise<void> {
  try {
    const text = found.text ?? (await readAll(openFile(found, { start: 0, end: found.size - 1 })))
    response.writeHead(200, headers).end(change(text))
  } catch (error) {
    console.error('[Preview] A file could not be read:', error)
    response.destroy()
  }
}

/** An empty file has no last byte, and so no range. */
const openFile = ({ source, path, size }: FoundFile, range: { start: number; end: number }): Readable =>
  size ? source.createReadStream(path, range) : Readable.from([])

function answerFile(
  response: ServerResponse,
  found: FoundFile,
  range: ReturnType<typeof readRange>,
  headers: Record<string, string>,
): void {
  const { size } = found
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
  sendStream(() => openFile(found, { start, end }), response)
}
