/**
 * For changes of owners and permissions. Network folders that the desktop has opened know no owners, and some no permissions
 * either: then nothing of them is lost.
 */
export function unlessUnsupported(error: NodeJS.ErrnoException): void {
  if (error.code !== 'ENOSYS' && error.code !== 'ENOTSUP') throw error
}
