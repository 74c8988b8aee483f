/**
 * Where the application begins, however it was started. Its modules are compiled once and not at every start. This one is
 * no TypeScript, which Node would have to learn to read before it knows what was kept.
 */
import nodeModule from 'node:module'
import { isAbsolute } from 'node:path'
import { fileURLToPath } from 'node:url'

/**
 * From this size on Linux gives each piece of memory back as soon as it is free. Left to itself it keeps hundreds of
 * megabytes after some large files. It reads this before Node can say anything, so this process begins once more.
 */
const OWN_PIECES = { MALLOC_MMAP_THRESHOLD_: '131072', ZENTHARI_BEGUN: 'again' }
const { MALLOC_MMAP_THRESHOLD_: told, ZENTHARI_BEGUN: hasBegun } = process.env
// Without /proc, Node does not know where it lies. A program with special rights is not given the variable, however often it begins.
if (process.platform === 'linux' && !told && !hasBegun && isAbsolute(process.execPath)) {
  const args = [process.execPath, ...process.execArgv, fileURLToPath(import.meta.url)]
  process.execve(process.execPath, args, { ...process.env, ...OWN_PIECES })
}
// Nothing that is started from here on need know of it.
if (hasBegun) for (const name of Object.keys(OWN_PIECES)) delete process.env[name]

nodeModule.enableCompileCache(fileURLToPath(new URL('../../node_modules/.cache/node', import.meta.url)))
await import('./index.ts')
