import { useEffect, useState } from 'react'
import { share } from '../../../hooks/share.ts'
import { type LoadedPicture, loadPicture } from './load-picture.ts'

type Loaded = LoadedPicture | 'tooLarge' | 'failed'

/** Empty ones of the size of those that were seen. */
const rooms = new Map<string, string>()
/** The address may be the whole picture. */
const shorten = (address: string) => `${address.length} ${address.slice(-100)}`

/** What stands in the place of a picture that comes back, until it is there again: it would else push away what is read. */
export const findRoom = (address = '') => rooms.get(shorten(address))

const makeRoom = ({ width, height }: LoadedPicture) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`)} 1x`

/** Nothing until the picture can be shown, no larger than `longestSide`. */
export function usePicture(address: string | undefined, longestSide: number): Loaded | undefined {
  const [loaded, setLoaded] = useState<{ address?: string; picture?: Loaded }>({})
  useEffect(() => {
    if (!address) return
    let isOver = false
    const { value, release } = share(`picture ${longestSide} ${address}`, (signal) =>
      loadPicture(address, longestSide, signal),
    )
    value
      .catch((error): Loaded => {
        if (!isOver) console.error('[Picture] It could not be looked at:', error)
        return 'failed'
      })
      .then((picture) => {
        if (typeof picture === 'object') rooms.set(shorten(address), makeRoom(picture))
        if (!isOver) setLoaded({ address, picture })
      })
    return () => {
      isOver = true
      release()
    }
  }, [address, longestSide])
  return loaded.address === address ? loaded.picture : undefined
}
