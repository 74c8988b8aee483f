/**
 * Keeps the files from outside that previewed pages need. The page's own files name an address, the user agrees, and what
 * lies there is served from here.
 */

/** Put in front of an address outside, this makes the path at which every page finds that file. */
export const OUTSIDE = '/.outside/'

export interface OutsideFile {
  data: Buffer
  mediaType: string
}

/** Loaded files are kept for the next pages, which mostly need the same libraries. */
const KEPT_BYTES = 100 * 1024 * 1024

const kept = new Map<string, OutsideFile>()

export const findOutsideFile = (address: string): OutsideFile | undefined => kept.get(address)

export function keepOutsideFile(address: string, file: OutsideFile): void {
  kept.set(address, file)
  let size = 0
  for (const [name, { data }] of [...kept].reverse()) {
    size += data.length
    if (size > KEPT_BYTES) kept.delete(name)
  }
}
