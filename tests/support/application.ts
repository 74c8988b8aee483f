/**
 * The real host process on an empty home directory, for every test that enters where a user or the page
 * does. Without a display it only prints its address, so no window opens.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { endInstance } from '#main/desktop/single-instance.ts'
import { type ChannelClient, createChannelClient } from '#shared/channel/client.ts'
import { endProcess } from './end-process.ts'

export interface Application extends ChannelClient {
  /** Opens the page in a browser, key included. */
  address: string
  home: string
  dataDir: string
  process: ChildProcess
  /** All that the host has printed. */
  log(): string
  /** Ends the host as the user would, and starts it again on the same home directory, if wanted in another environment. */
  restart(env?: StartOptions['env']): Promise<Application>
  /** Ends the host and removes its home directory. */
  close(): Promise<void>
}

/** A test that breaks off must not leave its host behind. */
const running = new Set<ChildProcess>()
process.once('exit', () => {
  for (const child of running) child.kill('SIGKILL')
})

/** What `npm start` runs once everything is set up. */
export const ENTRY = fileURLToPath(new URL('../../src/main/index.ts', import.meta.url))

export interface StartOptions {
  home?: string
  /** The entry file of another copy of the application. */
  entry?: string
  env?: Record<string, string>
  /** Files that lie in the data directory before the start, by path. */
  files?: Record<string, string>
}

export async function startApplication({
  home,
  entry = ENTRY,
  env = {},
  files = {},
}: StartOptions = {}): Promise<Application> {
  const directory = home ?? (await mkdtemp(join(tmpdir(), 'zenthari-test-')))
  const dataDir = join(directory, '.Zenthari')
  for (const [path, text] of Object.entries(files)) {
    const file = join(dataDir, path)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, text)
  }
  const child = spawn(process.execPath, [entry], {
    env: {
      ...process.env,
      DISPLAY: '',
      WAYLAND_DISPLAY: '',
      ZENTHARI_NO_WINDOW: 'yes',
      // Keeps the tests away from the keyring of the user who runs them.
      DBUS_SESSION_BUS_ADDRESS: 'unix:path=/dev/null',
      HOME: directory,
      USERPROFILE: directory,
      APPDATA: join(directory, 'AppData', 'Roaming'),
      ...env,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  running.add(child)
  child.once('exit', () => running.delete(child))
  const output = { text: '' }
  const address = await findAddress(child, output)
  const client = connect(address)
  // Connects before a test opens the page: a client that connects later would take the host over from it.
  await client.invoke('AppInfo.ping')

  const stop = async () => {
    client.close()
    // Windows ends a process on the spot, whatever the signal, and the servers that it has started would live on.
    if (process.platform === 'win32') await endInstance(dataDir, 10_000)
    await endProcess(child)
  }

  return {
    ...client,
    address,
    home: directory,
    dataDir,
    process: child,
    log: () => output.text,
    async restart(nextEnv = env) {
      await stop()
      return startApplication({ home: directory, entry, env: nextEnv })
    },
    async close() {
      await stop()
      await rm(directory, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

/** Connects a typed client, such as the page has. The newest client takes the host over from the others. */
export function connect(address: string): ChannelClient {
  const { origin, host, hash } = new URL(address)
  const client = createChannelClient({
    // `headers` is Node's own option; a browser sends the origin by itself.
    open: () => new WebSocket(`ws://${host}`, { headers: { origin } } as unknown as string[]),
    getKey: () => new URLSearchParams(hash.slice(1)).get('key') ?? '',
  })
  // Listening makes the client connect now and not at its first use, since some tests only need another page to be there.
  client.on('MainWindow.maximizedChanged', () => undefined)
  return client
}

function findAddress(child: ChildProcess, output: { text: string }): Promise<string> {
  return new Promise((resolve, reject) => {
    const read = (piece: Buffer) => {
      output.text += piece
      const address = output.text.match(/http:\/\/127\.0\.0\.1:\d+\/#key=[\w-]+(?=\s)/)?.[0]
      if (address) resolve(address)
    }
    child.stdout?.on('data', read)
    child.stderr?.on('data', read)
    child.once('exit', (code) => reject(new Error(`The host ended with ${code}:\n${output.text}`)))
  })
}
