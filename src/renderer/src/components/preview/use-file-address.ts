import { useEffect, useState } from 'react'
import { type FileAddress, openFileAddress } from './file-address.ts'
import type { FileName } from './file-name.ts'
import { orFailed } from './watch-file.ts'

interface Opened {
  address?: string
  error?: string
}

/** Where the file's bytes can be loaded from; another place for each `version` of them. */
export function useFileAddress({ filePath, sshConnectionId }: FileName, version = 0): Opened {
  const [opened, setOpened] = useState<Opened>({})
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version is another picture at the same path
  useEffect(() => {
    let file: FileAddress | undefined
    let isOver = false
    void orFailed(() => openFileAddress({ filePath, sshConnectionId })).then((answer) => {
      if (answer.error !== undefined) {
        if (!isOver) setOpened({ error: answer.error })
      } else if (isOver) answer.close()
      else {
        file = answer
        setOpened({ address: answer.address })
      }
    })
    return () => {
      isOver = true
      file?.close()
    }
  }, [filePath, sshConnectionId, version])
  return opened
}
