/**
 * Sets up what is missing and then becomes the application: one process, since each further one would keep the
 * user waiting for another tenth of a second. Only the first start, which runs on the Node of the machine, has to
 * hand over to the one that it has just installed.
 */
import { spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import './setup.mjs'

const packages = fileURLToPath(new URL('../node_modules/', import.meta.url))
const { version } = JSON.parse(readFileSync(`${packages}node/package.json`, 'utf8'))

if (process.versions.node === version) await import('../src/main/start.mjs')
else handOver()

function handOver() {
  const application = spawn(`${packages}node/bin/node`, [fileURLToPath(import.meta.url)], {
    stdio: 'inherit',
  })
  application.once('exit', (code) => process.exit(code ?? 1))
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => application.kill(signal))
  // The application ends with this process, as it does with the npm that started it.
  const parent = process.ppid
  setInterval(() => process.ppid === parent || process.exit(), 1000)
}
