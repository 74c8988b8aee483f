/** Serves the built site until it is ended, on port 3000 or the one that `PORT` names. */
import { spawn } from 'node:child_process'
import { fileURLToPath } from 'node:url'

const site = fileURLToPath(new URL('..', import.meta.url))
const port = process.env.PORT ?? '3000'

const server = spawn(process.execPath, ['.next/standalone/docs/server.js'], {
  cwd: site,
  stdio: 'inherit',
  env: {
    ...process.env,
    PORT: port,
    // Only this machine; the container's server is open to others.
    HOSTNAME: process.env.HOSTNAME_TO_SERVE ?? '127.0.0.1',
    DATA_FOLDER: process.env.DATA_FOLDER ?? `${site}.data`,
  },
})
server.once('exit', (code) => process.exit(code ?? 0))
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => server.kill(signal))
