/**
 * Where the application begins, however it was started. Its modules are compiled once and not at every start. This one is
 * no TypeScript, which Node would have to learn to read before it knows what was kept.
 */
import nodeModule from 'node:module'
import { fileURLToPath } from 'node:url'

nodeModule.enableCompileCache(fileURLToPath(new URL('../../node_modules/.cache/node', import.meta.url)))
await import('./index.ts')
