/** The built server of the site, on a free port and with a data folder of its own. */
import { spawn } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { endProcess } from '../../../tests/support/end-process.ts'
import { listen } from '../../../tests/support/listen.ts'

/**
 * Resolves to `docs/.next/standalone/docs/server.js` whatever the working directory, and exists
 * only after a build.
 */
const SERVER = fileURLToPath(new URL('../../.next/standalone/docs/server.js', import.meta.url))

export interface Site {
  address: string
  dataFolder: string
  close(): Promise<void>
}

export async function startSite(env: Record<string, string> = {}): Promise<Site> {
  const dataFolder = await mkdtemp(join(tmpdir(), 'zenthari-site-'))
  const address = await findFreeAddress()
  // The order of `env` matters: a caller may replace `DATA_FOLDER` or inherited variables, but not
  // `PORT` and `HOSTNAME`, which must match the address polled below.
  const server = spawn(process.execPath, [SERVER], {
    env: {
      ...process.env,
      DATA_FOLDER: dataFolder,
      ...env,
      PORT: new URL(address).port,
      HOSTNAME: '127.0.0.1',
    },
    stdio: ['ignore', 'inherit', 'inherit'],
  })
  await answering(address)
  return {
    address,
    dataFolder,
    async close() {
      // The process goes first, since a running server could still write into the folder while it
      // is removed.
      await endProcess(server)
      await rm(dataFolder, { recursive: true, force: true })
    },
  }
}

async function findFreeAddress() {
  const { address, close } = await listen(createServer())
  await close()
  return address
}

async function answering(address: string) {
  // 200 attempts with pauses of 50 ms make at least 10 seconds before this gives up.
  for (let attempt = 0; attempt < 200; attempt++) {
    // A refused connection becomes `undefined` and, like an error status, leads to another
    // attempt.
    const answer = await fetch(`${address}/llms.txt`).catch(() => undefined)
    if (answer?.ok) return
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  throw new Error('The server of the site does not answer.')
}
