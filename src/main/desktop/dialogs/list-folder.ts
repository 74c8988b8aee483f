import { errorMessage } from '#shared/error-message.ts'
import { answering } from '../../answering.ts'
import { listDir } from '../../ipc/fs/list-dir.ts'

/** A folder as the file dialog shows it: a linked project folder is a folder to the user. */
export const listFolder = answering(
  ({ path }: { path: string }) => listDir({ path, followsLinks: true }),
  errorMessage,
)
