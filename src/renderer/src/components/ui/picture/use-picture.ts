import { useEffect, useState } from 'react'
import { share } from '../../../hooks/share.ts'
import { type LoadedPicture, loadPicture } from './load-picture.ts'

type Loaded = LoadedPicture | 'tooLarge' | 'failed'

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
      .then((picture) => isOver || setLoaded({ address, picture }))
    return () => {
      isOver = true
      release()
    }
  }, [address, longestSide])
  return loaded.address === address ? loaded.picture : undefined
}
