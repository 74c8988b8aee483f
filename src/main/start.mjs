/**
 * Where the application begins, however it was started. Its modules are compiled once and not at every start. This one is
 * no TypeScript, which Node would have to learn to read before it knows what was kept.
 */
import nodeModule from 'node:module'
import { fileURLToPath } from 'node:url'

/**
 * From this size on Linux gives each piece of memory back as soon as it is free. Left to itself it keeps hundreds of
 * megabytes after some large files. It reads this before Node can say anything, so this process begins once more.
 */
const OWN_PIECES = { MALLOC_MMAP_THRESHOLD_: '131072' }
const { MALLOC_MMAP_THRESHOLD_: told } = process.env
if (process.platform === 'linux' && !told) {
  const args = [process.execPath, ...process.execArgv, fileURLToPath(import.meta.url)]
  process.execve(process.execPath, args, { ...process.env, ...OWN_PIECES })
}
// Nothing that is started from here on need know of it.
if (told === OWN_PIECES.MALLOC_MMAP_THRESHOLD_) delete process.env.MALLOC_MMAP_THRESHOLD_

nodeModule.enableCompileCache(fileURLToPath(new URL('../../node_modules/.cache/node', import.meta.url)))
await import('./index.ts')
