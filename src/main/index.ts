/** The host process from start to end. */
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises'
import { createAfterStart } from './after-start.ts'
import { createChannel } from './channel/channel.ts'
import { pageSource } from './channel/page.ts'
import type { Previews } from './channel/previews/previews.ts'
import { type PageServer, startPageServer } from './channel/server.ts'
import { getCrashLogDir, recordCrash, recordUnhandledFailures } from './crash-log.ts'
import { getDataDir, keepDataPrivate } from './data-directory.ts'
import { getAppDirectory } from './desktop/app-directory.ts'
import { createDesktop } from './desktop/create-desktop.ts'
import { claimInstance, type Instance } from './desktop/single-instance.ts'
import { StartError } from './start-error.ts'
import { createStopping } from './stopping.ts'
import { removeLeftFolders } from './temporary-folder.ts'

// When busy, V8 gives short-lived objects more and more room, up to 128 MB, and lets garbage grow to three times of what is
// in use. With less of both it is as fast. Importing `node:v8` would also load what else it offers, for 4 ms.
for (const limit of ['--semi-space-growth-factor=1', '--heap-growing-percent=50'])
  process.getBuiltinModule('node:v8').setFlagsFromString(limit)
recordUnhandledFailures()

const dataDir = getDataDir()
const channel = createChannel()
const desktop = createDesktop({ channel, quit })
const { whenStopping, stopServices } = createStopping()
const { afterStart, beginTasks, dropTasks } = createAfterStart()
let instance: Instance | undefined
let server: PageServer | undefined
let releasing: Promise<void> | undefined
/** What a second start prints. */
let whereToFind = 'Zenthari is already starting.'

/**
 * By then the first screen is drawn, also on a busy machine. Who opens the address in a browser of their own, where no
 * window can be opened, needs longer, but the bots need not wait for that.
 */
const FIRST_SCREEN_MS = 2000

// Ctrl+C, the end of the session, and a closed terminal.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quit)
if (process.env.npm_lifecycle_event) quitWithParent()

try {
  await start()
} catch (error) {
  await failToStart(error)
}

async function start(): Promise<void> {
  instance = await claimInstance(dataDir, (wish) => {
    if (wish === 'quit') void quit()
    else desktop.showWindow()
    return whereToFind
  })
  if (!instance) process.exit()
  keepDataPrivate()

  recordCrash('app_started', { userDataPath: getAppDirectory(), crashLogDir: getCrashLogDir() })
  console.log(`[CrashLogger] Logs will be written to ${getCrashLogDir()}`)

  const ready = Promise.withResolvers<void>()
  server = await startPageServer(channel, { page: pageSource(), dataDir, ready: ready.promise })
  const { address, previews } = server
  const [hasWindow] = await Promise.all([
    desktop.openWindow(address),
    startServices(previews).then(ready.resolve),
  ])
  afterStart(removeLeftFolders)
  setTimeout(beginTasks, FIRST_SCREEN_MS)
  whereToFind = hasWindow
    ? 'Zenthari is already running; its window is shown.'
    : `Zenthari is running. Open this address in a browser on this machine:\n${address}`
  if (!hasWindow) console.log(whereToFind)
  else if (!(await desktop.hasTrayIcon())) console.log('Zenthari is running. To quit it, press Ctrl+C here.')
}

async function startServices(previews: Previews): Promise<void> {
  // The browser takes longest to start, so it is started before the services are loaded.
  await nextTurn()
  const { services } = await import('./services.ts')
  for (const register of services)
    await register({ channel, desktop, previews, afterStart, whenStopping, quit })
}

/** Every way out comes through here: the tray's "Exit" and the signals. */
async function quit(): Promise<void> {
  await release()
  for (let tries = 0; isAtFiles() && tries < 20; tries++) await sleep(50)
  if (isAtFiles()) process.kill(process.pid, 'SIGKILL')
  process.exit()
}

/** A disk or server that does not answer holds up Node's threads, and the usual end would wait for them for ever. */
function isAtFiles(): boolean {
  return process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'))
}

/** Ending npm ends the shell in which npm runs its scripts, but not this process. So the host ends with its parent. */
function quitWithParent(): void {
  const parent = process.ppid
  const timer = setInterval(() => {
    if (process.ppid === parent) return
    clearInterval(timer)
    void quit()
  }, 1000)
}

async function failToStart(error: unknown): Promise<void> {
  // The crash log lies in the data directory, which may be what failed.
  if (instance) recordCrash('main_unhandled_rejection', { reason: error })
  await release()
  const isExplained = error instanceof StartError
  const message = isExplained ? error.message : `Zenthari could not start: ${error}`
  console.error(message)
  await desktop.showError(isExplained ? `${error.inChinese}\n\n${message}` : message)
  process.exit(1)
}

/** The window goes first: its page may still save something through the services. */
function release(): Promise<void> {
  dropTasks()
  releasing ??= (async () => {
    instance?.stopAnswering()
    await desktop.close()
    await stopServices()
    server?.close()
    instance?.release()
  })()
  return releasing
}
