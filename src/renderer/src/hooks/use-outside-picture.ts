import { useEffect, useState } from 'react'
import { ipcClient } from '../base/ipc/ipc-client.ts'

export interface OutsidePicture {
  /** The `src` for an `img`, once the picture is loaded. */
  source?: string
  error?: string
}

/**
 * Has the host load a picture from outside, which the page cannot do. Pass an address that a model wrote only after
 * the user has asked for the picture: the request alone can carry away what the model has read. Another `attempt` loads
 * it again.
 */
export function useOutsidePicture(address: string | undefined, attempt = 1): OutsidePicture {
  const [loaded, setLoaded] = useState<OutsidePicture & { address?: string; attempt?: number }>({})
  useEffect(() => {
    if (!address) return
    const leave = new AbortController()
    let source: string | undefined
    ipcClient.invoke('PictureService.fetchPicture', { url: address }, leave.signal).then(
      (answer) => {
        if (answer.error !== undefined) return setLoaded({ address, attempt, error: answer.error })
        source = URL.createObjectURL(new Blob([answer.data], { type: answer.mediaType }))
        setLoaded({ address, attempt, source })
      },
      (error: Error) => leave.signal.aborted || setLoaded({ address, attempt, error: error.message }),
    )
    return () => {
      leave.abort()
      if (source) URL.revokeObjectURL(source)
    }
  }, [address, attempt])
  // What was loaded may belong to an earlier address or attempt.
  return loaded.address === address && loaded.attempt === attempt ? loaded : {}
}
