import type { IncomingHttpHeaders } from 'node:http'
import type { HttpResponse } from './exchange.ts'

/** Where an answer points to, if it does. Many servers write letters there as they are, which Node reads byte by byte. */
export const findNextAddress = ({ location }: IncomingHttpHeaders, from: string | URL): URL | null =>
  location ? URL.parse(Buffer.from(location, 'latin1').toString(), String(from)) : null

/**
 * Names the address to which a server points, for requests that do not follow it, since their key would go along. Mostly it
 * is the same address by https, or the page where a network asks for a sign-in: both help only who reads them.
 */
export function tellRedirection({ statusCode, headers }: HttpResponse, from: string): string | undefined {
  const next = statusCode >= 300 && statusCode < 400 ? findNextAddress(headers, from) : null
  return next ? `The server points to ${next.origin}${next.pathname}` : undefined
}
