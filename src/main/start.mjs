/**
 * Where the application begins, however it was started. Its modules are compiled once and not at every start. This file is
 * no TypeScript, since Node would have to load what reads that before it knows where compiled modules are kept.
 */
import nodeModule from 'node:module'
import { isAbsolute } from 'node:path'
import { fileURLToPath } from 'node:url'

/**
 * From this size on, Linux gives each piece of memory back as soon as it is free. By default it keeps hundreds of megabytes
 * after some large files. The variable is read before any code of ours runs, so this process starts itself once more.
 */
const OWN_PIECES = { MALLOC_MMAP_THRESHOLD_: '131072', ZENTHARI_BEGUN: 'again' }
const { MALLOC_MMAP_THRESHOLD_: told, ZENTHARI_BEGUN: hasBegun } = process.env
// Without /proc, Node does not know its own path. `ZENTHARI_BEGUN` prevents an endless restart: a program with special
// rights never gets the other variable.
if (process.platform === 'linux' && !told && !hasBegun && isAbsolute(process.execPath)) {
  const args = [process.execPath, ...process.execArgv, fileURLToPath(import.meta.url)]
  process.execve(process.execPath, args, { ...process.env, ...OWN_PIECES })
}
// Programs that the application starts need not get these variables.
if (hasBegun) for (const name of Object.keys(OWN_PIECES)) delete process.env[name]

nodeModule.enableCompileCache(fileURLToPath(new URL('../../node_modules/.cache/node', import.meta.url)))
await import('./index.ts')
