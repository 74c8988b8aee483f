/** Answers the page's own files, or in development passes the request on to the server that builds them. */
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, normalize, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { request as requestHttp } from '../http/node-http.ts'
import { sendStream } from './send-stream.ts'

export type PageSource = { directory: string } | { devServer: string }

/** The built page, or while developing the server that rebuilds it at every change. */
export function pageSource(): PageSource {
  const devServer = process.env.ZENTHARI_DEV_SERVER
  return devServer
    ? { devServer }
    : { directory: fileURLToPath(new URL('../../../build/page', import.meta.url)) }
}

const MEDIA_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
}

/** `previewOrigins` is a pattern for the only other origins from which the page may show something. */
export function servePage(
  source: PageSource,
  previewOrigins: string,
  request: IncomingMessage,
  response: ServerResponse,
): void {
  if ('devServer' in source) passOn(source.devServer, request, response)
  else void serveFile(source.directory, previewOrigins, request, response)
}

async function serveFile(
  directory: string,
  previewOrigins: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const path = decodePath(request.url)
  const file = path && join(directory, normalize(path === '/' ? '/index.html' : path))
  const found = file?.startsWith(directory + sep) ? await stat(file).catch(() => null) : null
  if (!file || !found?.isFile() || request.method !== 'GET') {
    response.writeHead(404, { 'Content-Type': 'text/plain' }).end('Not Found')
    return
  }
  response.writeHead(200, {
    'Content-Type': MEDIA_TYPES[extname(file)] ?? 'application/octet-stream',
    'Content-Length': found.size,
    // The names of these files contain a hash of their content, so a file never changes under its name.
    'Cache-Control': path?.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache',
    'Content-Security-Policy': contentPolicy(request.headers.host ?? '', previewOrigins),
    'X-Content-Type-Options': 'nosniff',
    'Referrer-Policy': 'no-referrer',
  })
  sendStream(() => createReadStream(file), response)
}

function decodePath(url = '/'): string | undefined {
  try {
    return decodeURIComponent(new URL(url, 'http://page').pathname)
  } catch {
    return undefined
  }
}

/** The page may load nothing from outside this machine: even a picture's address can carry away what a model has read. */
function contentPolicy(host: string, previewOrigins: string): string {
  return [
    "default-src 'self'",
    "script-src 'self' 'wasm-unsafe-eval'",
    // Menus and other controls are positioned with inline styles.
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: blob: ${previewOrigins}`,
    `media-src 'self' data: blob: ${previewOrigins}`,
    `frame-src ${previewOrigins}`,
    "font-src 'self' data:",
    `connect-src 'self' data: blob: ws://${host} ${previewOrigins}`,
    "worker-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ')
}

function passOn(devServer: string, request: IncomingMessage, response: ServerResponse): void {
  const { method, headers } = request
  const target = new URL(request.url ?? '/', devServer)
  const forwarded = requestHttp(target, { method, headers: { ...headers, host: target.host } }, (answer) => {
    response.writeHead(answer.statusCode ?? 502, answer.headers)
    answer.pipe(response)
  })
  forwarded.on('error', (error) => response.writeHead(502).end(error.message))
  request.pipe(forwarded)
}
