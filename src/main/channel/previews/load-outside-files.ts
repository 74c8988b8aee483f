/** Loaded itself only when it is needed, since it brings along the roads to the network. */
import { describeFailure } from '../../http/failure.ts'
import { fetchFile } from '../../http/fetch-file.ts'
import { isOwnName } from '../../http/internal-address.ts'
import { readOutsideFile } from './outside-addresses.ts'
import { findOutsideFile, keepOutsideFile, OUTSIDE, type OutsideFile } from './outside-files.ts'

const LARGEST_FILE = 20 * 1024 * 1024
/** A library in modules has some two hundred. */
const MOST_FILES = 400
const AT_ONCE = 8

/** With all that these files load in turn, so that the user is asked once. Fails in the end when one cannot be had. */
export async function loadOutsideFiles(addresses: string[], signal: AbortSignal): Promise<void> {
  const found = new Set(addresses)
  const waiting = [...found]
  const failures: string[] = []
  const hosts = new Set(addresses.map(hostOf))
  const load = async (address: string) => {
    if (findOutsideFile(address)) return
    try {
      const url = new URL(address)
      const file = await fetchFile(address, {
        accept: '*/*',
        largest: LARGEST_FILE,
        // The page reads what comes, and may be anybody's. A company's servers have names like those outside, and only they
        // have the certificates for them.
        isSeen: hosts.has(url.host) && (isOwnName(url) || url.protocol === 'https:'),
        signal,
      })
      keepOutsideFile(address, {
        ...file,
        data: leadOn(file, (next) => {
          if (found.size >= MOST_FILES || found.has(next)) return
          found.add(next)
          waiting.push(next)
        }),
      })
    } catch (error) {
      // A library names many files that no page needs.
      if (addresses.includes(address)) failures.push(`${address}: ${describeFailure(error)}`)
    }
  }
  while (waiting.length) {
    signal.throwIfAborted()
    await Promise.all(waiting.splice(0, AT_ONCE).map(load))
  }
  if (failures.length) throw new Error(failures.join('\n'))
}

function leadOn(
  { data, mediaType, address }: OutsideFile & { address: string },
  onFound: (address: string) => void,
): Buffer {
  if (!/^text\/css$|javascript$/.test(mediaType)) return data
  const led = readOutsideFile(data.toString(), mediaType, address, (next) => {
    const [file = ''] = next.split('#')
    onFound(file)
    return OUTSIDE + next
  })
  return Buffer.from(led)
}

const hostOf = (address: string) => new URL(address).host
