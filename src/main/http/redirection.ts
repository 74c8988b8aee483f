import type { IncomingHttpHeaders } from 'node:http'

/** Where an answer points to, if it does. Many servers write letters there as they are, which Node reads byte by byte. */
export const findNextAddress = ({ location }: IncomingHttpHeaders, from: string | URL): URL | null =>
  location ? URL.parse(Buffer.from(location, 'latin1').toString(), String(from)) : null
