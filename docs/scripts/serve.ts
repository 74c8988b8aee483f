/** Serves the built site on this machine until it is ended, on port 3000 or the one that `PORT` names. */
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const site = fileURLToPath(new URL('..', import.meta.url))

process.env.HOSTNAME = '127.0.0.1'
process.env.DATA_FOLDER ??= join(site, '.data')
await import(join(site, '.next/standalone/docs/server.js'))
