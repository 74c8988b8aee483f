/** Unpacks compressed answers. No request asks for them, but some servers and company proxies compress each answer. */
import { pipeline } from 'node:stream'
import { constants, createBrotliDecompress, createUnzip } from 'node:zlib'
import type { HttpResponse } from './exchange.ts'

/** Passes on at once what has been unpacked so far, and accepts an answer whose last bytes are missing. */
const UNZIP = { flush: constants.Z_SYNC_FLUSH, finishFlush: constants.Z_SYNC_FLUSH }
const BROTLI = { finishFlush: constants.BROTLI_OPERATION_FLUSH }

const WAYS = [
  [/^(x-)?gzip$|^deflate$/i, () => createUnzip(UNZIP)],
  [/^br$/i, () => createBrotliDecompress(BROTLI)],
] as const

export function decompress(response: HttpResponse): HttpResponse {
  const { 'content-encoding': encoding = '', 'content-length': _compressed, ...headers } = response.headers
  const create = WAYS.find(([name]) => name.test(encoding))?.[1]
  if (!create) return response
  // Whoever reads the body learns of its failure, so nobody has to listen for it here.
  const body = pipeline(response.body, create(), () => undefined)
  return { ...response, headers, body }
}
