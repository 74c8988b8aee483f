/** The application while it is being written: the page reloads its parts by itself, the host restarts on change. */
import { spawn } from 'node:child_process'
import { createServer } from 'vite'

const port = 5199
// The page comes through the host's own address, so its reload socket has to be told where the builder is.
const vite = await createServer({
  server: { host: '127.0.0.1', port, strictPort: true, hmr: { host: '127.0.0.1', clientPort: port } },
})
await vite.listen()

const host = spawn(
  process.execPath,
  [
    '--watch',
    '--watch-path=src/main',
    '--watch-path=src/shared',
    '--watch-preserve-output',
    'src/main/index.ts',
  ],
  { stdio: 'inherit', env: { ...process.env, ZENTHARI_DEV_SERVER: `http://127.0.0.1:${port}` } },
)
host.once('exit', async (code) => {
  await vite.close()
  process.exit(code ?? 0)
})
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => host.kill(signal))
