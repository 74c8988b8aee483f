import { useEffect, useState } from 'react'
import { share } from '../../../hooks/share.ts'
import { type LoadedPicture, loadPicture } from './load-picture.ts'

type Loaded = LoadedPicture | 'tooLarge' | 'failed'

/** Empty pictures, each of the size of one that was shown, by its shortened address. */
const rooms = new Map<string, string>()
/** An address may hold the whole picture. */
const shorten = (address: string) => `${address.length} ${address.slice(-100)}`

/** An empty picture that keeps the place of one that is being loaded again: what is being read would otherwise move. */
export const findRoom = (address = '') => rooms.get(shorten(address))

const makeRoom = ({ width, height }: LoadedPicture) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`)} 1x`

/** Undefined until the picture can be shown, which is then no larger than `longestSide`. */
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
