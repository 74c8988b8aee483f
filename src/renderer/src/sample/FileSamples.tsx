/*
 * Offers a button each for picking a folder, a file and a place to save, and prints the outcome
 * beside them. Each click starts a request over IPC and hands its promise to `ask`, which waits
 * for the path.
 */
import { useState } from 'react'
import type { Picked } from '#shared/services/fs.ts'
import { ipcClient } from '../base/ipc/ipc-client.ts'
import { FileDialogHost } from '../components/dialogs/FileDialogHost.tsx'
import { Button } from '../components/ui/Button.tsx'
import { Row } from './Row.tsx'

/**
 * Filters for the file button only; the save button brings its own, for PNG.
 */
const PICTURES = [
  { name: 'Pictures 图片', extensions: ['png', 'jpg', 'webp'] },
  { name: 'All files', extensions: ['*'] },
]

/** Needs the host, which asks for the dialogs: open the page at the address that `npm run dev` prints. */
export function FileSamples() {
  const [answer, setAnswer] = useState('Nothing picked yet')
  // Takes the promise rather than a function, so the request is already under way when `ask`
  // starts.
  const ask = async (picked: Promise<Picked>) => {
    const { path } = await picked
    // A null or undefined path counts as declined; an empty string would be shown as it is.
    setAnswer(path ?? 'Declined')
  }
  return (
    <Row title="File dialogs">
      <Button onClick={() => ask(ipcClient.invoke('FsService.selectFolder'))}>Folder</Button>
      <Button onClick={() => ask(ipcClient.invoke('FsService.selectFile', { filters: PICTURES }))}>
        File
      </Button>
      <Button
        onClick={() =>
          ask(
            ipcClient.invoke('FsService.selectSaveFile', {
              defaultPath: 'diagram.png',
              filters: [{ name: 'PNG', extensions: ['png'] }],
            }),
          )
        }
      >
        Save
      </Button>
      <output className="text-ink-soft">{answer}</output>
      <FileDialogHost />
    </Row>
  )
}
