import { Readable } from 'node:stream'
import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js'
import { describeFailure } from '../http/failure.ts'
import { send } from '../http/send.ts'

const WITHOUT_BODY = [204, 205, 304]

/** `fetch` by the host's own road: with the system's proxy and certificates, and no limit on a silent stream. */
export const hostFetch: FetchLike = async (url, init = {}) => {
  const request = {
    url: String(url),
    method: init.method ?? 'GET',
    headers: Object.fromEntries(new Headers(init.headers)),
    ...(typeof init.body === 'string' && { body: init.body }),
    useSystemProxy: true,
  }
  const signal = init.signal ?? new AbortController().signal
  const limits = { signal, silenceMs: 0, onSilence: () => undefined }
  const { statusCode, headers, body } = await send(request, limits).catch((error) => {
    if (signal.aborted) throw error
    throw new Error(describeFailure(error), { cause: error })
  })
  const given = Object.entries(headers).flatMap(([name, value]) =>
    [value ?? []].flat().map((single): [string, string] => [name, single]),
  )
  if (WITHOUT_BODY.includes(statusCode)) {
    body.resume()
    return new Response(null, { status: statusCode, headers: given })
  }
  return new Response(Readable.toWeb(body) as ReadableStream, { status: statusCode, headers: given })
}
