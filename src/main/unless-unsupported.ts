/**
 * For changes of owners and permissions, which may fail where there are none: network folders that the desktop has opened
 * know no owners, and some no permissions either.
 */
export function unlessUnsupported(error: NodeJS.ErrnoException): void {
  if (error.code !== 'ENOSYS' && error.code !== 'ENOTSUP') throw error
}
