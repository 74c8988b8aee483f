/** Measures how fast the application works with an SSH server on this machine, and compares uploads with `sftp`. */
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { type SshServer, startSshServer } from '../tests/peers/ssh-server/ssh-server.ts'
import { type Application, startApplication } from '../tests/support/application.ts'

const connectionId = 'box'

interface SshFigures {
  /** The time for uploading 500 MB, divided by the time that `sftp` takes. */
  upload: number
  /** The time until the first 200 of 50,000 entries are listed, in milliseconds. */
  folder: number
  /** The time from a typed letter to its echo, in milliseconds. */
  letter: number
}

/**
 * The three figures are taken one after another, as each `await` ends before the next property
 * starts, so no measurement slows another. Application and server are closed even when one of them
 * throws.
 */
export async function measureSsh(): Promise<SshFigures> {
  const server = await startSshServer()
  const app = await startApplication({ files: server.files })
  try {
    return {
      upload: await measureUpload(app, server),
      folder: await measureFolder(app, server),
      letter: await measureLetter(app),
    }
  } finally {
    await Promise.all([app.close(), server.close()])
  }
}

/**
 * Answers with a ratio: 3000 ms here against 2000 ms for `sftp` gives 1.5, and a figure below 1
 * means that the application was faster.
 */
async function measureUpload(app: Application, server: SshServer): Promise<number> {
  const localPath = join(app.home, 'large')
  writeFileSync(localPath, Buffer.alloc(500_000_000, 'not all the same'))
  const { port, privateKeyPath, username } = server.connection
  const options = ['StrictHostKeyChecking=no', 'UserKnownHostsFile=/dev/null', 'LogLevel=ERROR']
  const sftp = ['-P', String(port), '-i', privateKeyPath, ...options.flatMap((option) => ['-o', option])]
  // Infinity lets the first round replace both values.
  const times = { own: Number.POSITIVE_INFINITY, other: Number.POSITIVE_INFINITY }
  // The shortest of several times counts, since other work on the machine can only make one longer.
  for (let round = 0; round < 6; round++) {
    const began = performance.now()
    // With `-b -`, `sftp` reads its commands from `input` and ends with an error code if `put`
    // fails, which makes this call throw. The time covers the start of the process and its login
    // too.
    execFileSync('sftp', [...sftp, '-b', '-', `${username}@127.0.0.1`], {
      input: `put ${localPath} other`,
      stdio: ['pipe', 'ignore', 'inherit'],
    })
    times.other = Math.min(times.other, performance.now() - began)
    const taskId = `upload-${round}`
    // Listens before the upload starts, so that a quick end is not missed. The task id differs in
    // each round, so an event of one round cannot end another.
    const done = new Promise<void>((resolve) =>
      app.on('SshService.uploadEvent', (event) => {
        if (event.taskId === taskId && event.stage === 'done') resolve()
      }),
    )
    const start = performance.now()
    const request = { connectionId, taskId, localPath, remoteDir: '~', replaces: true }
    await app.invoke('SshService.startUpload', request)
    await done
    times.own = Math.min(times.own, performance.now() - start)
  }
  return times.own / times.other
}

async function measureFolder(app: Application, server: SshServer): Promise<number> {
  const folder = join(server.home, 'many')
  await mkdir(folder)
  // `xargs` spreads the 50,000 names over as many calls of `touch` as the limit on arguments
  // demands.
  execFileSync('sh', ['-c', 'seq 50000 | xargs touch'], { cwd: folder })
  const request = { connectionId, path: folder, followsLinks: true, most: 200 }
  return shortest(5, () => app.invoke('SshService.listDir', request))
}

async function measureLetter(app: Application): Promise<number> {
  const sessionId = 'terminal'
  await app.invoke('SshService.connect', { connectionId, sessionId })
  // Does nothing at first, so output that comes before the first letter, such as the prompt, is
  // ignored.
  let heard: () => void = () => undefined
  app.on('SshService.terminalOutput', () => heard())
  await app.invoke('SshService.watchTerminal', { sessionId })
  // Gives the shell time to print its prompt, which would otherwise pass for the echo of the first
  // letter.
  await new Promise((resolve) => setTimeout(resolve, 500))
  return shortest(20, async () => {
    // A promise runs its function at once, so `heard` is set before the letter is sent. Any output
    // counts as the echo; its text is not compared.
    const echo = new Promise<void>((resolve) => {
      heard = resolve
    })
    app.send('SshService.sendInput', { sessionId, data: 'x' })
    await echo
  })
}

/**
 * Runs the rounds in sequence. A slow first one, which may still have to fill caches, does not
 * count if a later one is quicker.
 */
async function shortest(rounds: number, act: () => Promise<unknown>): Promise<number> {
  let time = Number.POSITIVE_INFINITY
  for (let round = 0; round < rounds; round++) {
    const began = performance.now()
    await act()
    time = Math.min(time, performance.now() - began)
  }
  return time
}
