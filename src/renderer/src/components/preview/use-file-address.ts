/*
 * Opens an address for a file's bytes while a component needs it, and gives back the address or
 * the error as state.
 */
import { useEffect, useState } from 'react'
import { orFailed } from '../../base/ipc/or-failed.ts'
import { share } from '../../hooks/share.ts'
import { openFileAddress } from './file-address.ts'
import { type FileName, keyOf } from './file-name.ts'

interface Opened {
  address?: string
  error?: string
}

/** Where the file's bytes can be loaded from; another place for each `version` of them. */
export function useFileAddress({ filePath, sshConnectionId }: FileName, version = 0): Opened {
  const [opened, setOpened] = useState<Opened>({})
  useEffect(() => {
    const name = { filePath, sshConnectionId }
    // The version is part of the key, so a newer version never gets the address of an older one.
    const { value, release } = share(`address ${version} ${keyOf(name)}`, async (signal) => {
      const answer = await orFailed(() => openFileAddress(name))
      if (answer.error !== undefined) return { error: answer.error }
      // A signal that has already aborted fires no further event, so a listener added now would
      // leave the address open.
      if (signal.aborted) answer.close()
      else signal.addEventListener('abort', answer.close)
      return { address: answer.address }
    })
    let isOver = false
    void value.then((answer) => isOver || setOpened(answer))
    return () => {
      isOver = true
      release()
    }
  }, [filePath, sshConnectionId, version])
  return opened
}
