const OUTSIDE = ['http:', 'https:', 'mailto:']

/** As the browser would read it, so that the shown address is the one that opens; undefined when it must not open. */
export function readOutsideAddress(address: string | undefined): string | undefined {
  const url = URL.parse(address ?? '')
  return url && OUTSIDE.includes(url.protocol) ? url.href : undefined
}
