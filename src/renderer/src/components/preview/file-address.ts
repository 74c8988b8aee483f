import type { OrFailed } from '#shared/answers.ts'
import type { PreviewRequest } from '#shared/services/previews.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { orThrow } from '../../base/ipc/or-failed.ts'
import { texts } from '../../locales/texts.ts'
import type { FileName } from './file-name.ts'

export interface FileAddress {
  address: string
  close(): void
}

/** Where an `img`, a frame or `fetch` finds the file's bytes, until it is closed. */
export async function openFileAddress(
  { filePath, sshConnectionId }: FileName,
  shown?: Pick<PreviewRequest, 'folder' | 'text'>,
): Promise<OrFailed<FileAddress>> {
  const request = { path: filePath, connectionId: sshConnectionId, ...shown }
  const opened = await ipcClient.invoke('PreviewService.open', request)
  if (opened.error !== undefined) return opened
  const { address } = opened
  return {
    address,
    close() {
      ipcClient.invoke('PreviewService.close', { address }).catch((error) => {
        console.error('[Preview] An address stays open:', error)
      })
    },
  }
}

/** Answers the file's own bytes, or an error when there are more than `most`. */
export async function fetchBytes(name: FileName, most: number): Promise<OrFailed<{ bytes: ArrayBuffer }>> {
  const file = await openFileAddress(name)
  if (file.error !== undefined) return file
  try {
    const answer = await fetch(file.address)
    const size = Number(answer.headers.get('Content-Length'))
    if (!answer.ok) return { error: texts.t('preview.readFailed', { ns: 'layout' }) }
    if (size <= most) return { bytes: await answer.arrayBuffer() }
    await answer.body?.cancel()
    return { error: texts.t('preview.tooLarge', { ns: 'layout', size: most / 1024 ** 2 }) }
  } finally {
    file.close()
  }
}

const PIECE_BYTES = 256 * 1024

/**
 * Gives the file's bytes in pieces, none of which holds up the page. Throws when the file can't be read or has more than
 * `most` bytes.
 */
export async function* fetchPieces(name: FileName, most: number): AsyncGenerator<ArrayBuffer> {
  const file = orThrow(await openFileAddress(name))
  try {
    let size = 1
    for (let start = 0; start < size; start += PIECE_BYTES) {
      const range = `bytes=${start}-${start + PIECE_BYTES - 1}`
      const answer = await fetch(file.address, { headers: { Range: range } })
      size = Number(answer.headers.get('Content-Range')?.split('/')[1])
      if (!answer.ok || !(size <= most)) throw new Error(`${name.filePath} cannot be read in pieces.`)
      yield await answer.arrayBuffer()
    }
  } finally {
    file.close()
  }
}
