import { useEffect, useState } from 'react'
import type { FileDialogRequest } from '#shared/services/dialogs.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { FileDialog } from './FileDialog.tsx'

/** Mounted once: shows the file dialogs that the host asks for, one after the other. */
export function FileDialogHost() {
  const [requests, setRequests] = useState<FileDialogRequest[]>([])
  const request = requests[0]
  // While a dialog fades out it goes on showing what it was.
  const [shown, setShown] = useState(request)
  if (request && request !== shown) setShown(request)

  useEffect(() => {
    const remove = (id: string) => setRequests((all) => all.filter((other) => other.id !== id))
    const stops = [
      ipcClient.on('DialogService.requested', (next) => setRequests((all) => [...all, next])),
      ipcClient.on('DialogService.withdrawn', ({ id }) => remove(id)),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [])

  if (!shown) return null
  const answer = (path: string | null) => {
    ipcClient.send('DialogService.answer', { id: shown.id, path })
    setRequests((all) => all.filter((other) => other.id !== shown.id))
  }
  return <FileDialog key={shown.id} request={shown} open={request === shown} onAnswer={answer} />
}
