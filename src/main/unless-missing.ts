/** For a file that need not be there: null when it is not. Every other failure stays one. */
export function unlessMissing(error: NodeJS.ErrnoException): null {
  if (error.code === 'ENOENT') return null
  throw error
}
