import { request as requestHttps } from 'node:https'
import { text } from 'node:stream/consumers'
import { request as requestHttp } from '../../http.ts'

export interface HttpRequest {
  method: 'GET' | 'POST'
  headers?: Record<string, string>
  body?: string
}

/** Gives up after `timeout` milliseconds without a sign from the server. */
export function makeHttpRequest(
  url: URL,
  { method, headers, body }: HttpRequest,
  timeout: number,
): Promise<{ status: number; text: string }> {
  const send = url.protocol === 'http:' ? requestHttp : requestHttps
  return new Promise((resolve, reject) => {
    const request = send(url, { method, headers, timeout, agent: false }, (response) => {
      text(response).then((text) => resolve({ status: response.statusCode ?? 0, text }), reject)
    })
    request.on('timeout', () => request.destroy(new Error(`Request timeout after ${timeout}ms`)))
    request.on('error', reject)
    request.end(body)
  })
}
