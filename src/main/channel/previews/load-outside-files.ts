/**
 * Loads the files from outside that previewed pages need. This module is imported only when it is used, since it brings
 * along all that leads to the network.
 */
import { describeFailure } from '../../http/failure.ts'
import { fetchFile } from '../../http/fetch-file.ts'
import { isOwnName } from '../../http/internal-address.ts'
import { readOutsideFile } from './outside-addresses.ts'
import { findOutsideFile, keepOutsideFile, OUTSIDE, type OutsideFile } from './outside-files.ts'

const LARGEST_FILE = 20 * 1024 * 1024
/** A library that consists of modules has some two hundred files. */
const MOST_FILES = 400
const AT_ONCE = 8

/**
 * Loads the files at these addresses and, so that the user is asked only once, all that they load in turn. Fails in the end
 * when one of `addresses` cannot be had.
 */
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
        // A server in the user's own network has to show its place by its name, or prove its name by https. Otherwise the
        // page's author could read what lies there, through a name of their own that leads into that network.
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
      // Only files that the page itself names count as failed: a library names many that no page needs.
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
