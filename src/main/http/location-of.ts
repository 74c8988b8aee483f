import type { IncomingHttpHeaders } from 'node:http'

/** Where an answer points to. Many servers write letters there as they are, which Node reads byte by byte. */
export const locationOf = ({ location }: IncomingHttpHeaders): string | undefined =>
  location && Buffer.from(location, 'latin1').toString()
