import type { OrFailed } from '#shared/answers.ts'
import type { PackedFolder } from '#shared/services/file-operations.ts'
import { listDir } from '../../ipc/fs/list-dir.ts'

/** A folder as the file dialog shows it: a linked project folder is a folder to the user. */
export async function listFolder({ path }: { path: string }): Promise<OrFailed<PackedFolder>> {
  try {
    return await listDir({ path, followsLinks: true })
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException
    return { error: message, code }
  }
}
