/** What the browser makes of a file in a preview, and what a page may do there. */
import type { IncomingMessage } from 'node:http'
import { extname } from 'node:path'
import { OUTSIDE } from './outside-files.ts'
import { QUESTIONS } from './page-script.ts'

/** Media types by the endings of files. All other files are plain bytes to the browser. */
const MEDIA_TYPES: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  htm: 'text/html; charset=utf-8',
  css: 'text/css; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  mjs: 'text/javascript; charset=utf-8',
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

export const mediaTypeOf = (file: string) =>
  MEDIA_TYPES[extname(file).slice(1).toLowerCase()] ?? 'application/octet-stream'

/**
 * Kinds of files for which a sandboxed page may need a CORS header, since it has no origin of its own: fonts, modules, and
 * scripts and styles with `crossorigin`.
 */
const ASKING = ['font', 'script', 'style']

export function securityHeaders(
  { headers, url = '' }: IncomingMessage,
  pageOrigin: string,
): Record<string, string> {
  const own = `http://${headers.host}`
  const isOwn =
    headers.origin === 'null' &&
    (ASKING.includes(String(headers['sec-fetch-dest'])) || url.startsWith(OUTSIDE) || url === QUESTIONS)
  return {
    'Content-Security-Policy': [
      // `allow-modals` has no effect beside a conversation, where the frame itself allows no message boxes.
      'sandbox allow-scripts allow-forms allow-modals',
      "default-src 'none'",
      `script-src 'unsafe-inline' 'unsafe-eval' blob: ${own}`,
      `style-src 'unsafe-inline' ${own}`,
      `img-src data: blob: ${own}`,
      `font-src data: ${own}`,
      `media-src data: blob: ${own}`,
      'worker-src blob:',
      // A page may not fetch the files that lie beside it, which may be anything of the user's.
      `connect-src data: blob: ${own}${OUTSIDE} ${own}${QUESTIONS}`,
      `form-action ${own}`,
      "base-uri 'none'",
      `frame-ancestors ${pageOrigin}`,
    ].join('; '),
    'X-Content-Type-Options': 'nosniff',
    'X-DNS-Prefetch-Control': 'off',
    'Referrer-Policy': 'no-referrer',
    'Cross-Origin-Resource-Policy': 'cross-origin',
    'Access-Control-Allow-Origin': isOwn ? 'null' : pageOrigin,
    'Access-Control-Allow-Headers': 'Range',
    'Access-Control-Expose-Headers': 'Accept-Ranges, Content-Length, Content-Range',
  }
}
