/** The host process from start to end. */
import { createChannel } from './channel/channel.ts'
import { startPageServer } from './channel/server.ts'
import { recordCrash, recordUnhandledFailures } from './crash-log.ts'
import { getDataDir } from './data-directory.ts'
import { createDesktop } from './desktop/create-desktop.ts'
import { claimSingleInstance } from './desktop/single-instance.ts'
import { type Host, STOP_STAGES, StartError, type StopStage } from './host.ts'
import { pageSource } from './page-source.ts'
import { services } from './services.ts'

recordUnhandledFailures()

const dataDir = getDataDir()
const channel = createChannel()
const stops = new Map<StopStage, (() => void)[]>(STOP_STAGES.map((stage) => [stage, []]))
const desktop = createDesktop({ channel, dataDir, quit })
const host: Host = {
  channel,
  desktop,
  whenStopping: (stage, stop) => stops.get(stage)?.push(stop),
}

try {
  await start()
} catch (error) {
  recordCrash('start_failed', { error })
  const message = error instanceof StartError ? error.message : `Zenthari could not start: ${error}`
  console.error(message)
  await desktop.showError(message)
  await quit(1)
}

async function start() {
  if (!(await claimSingleInstance(dataDir, () => desktop.showWindow()))) {
    console.log('Zenthari is already running; its window is shown.')
    process.exit(0)
  }
  recordCrash('app_started', { dataDir })
  for (const register of services) await register(host)
  const server = await startPageServer(channel, { page: pageSource(), dataDir })
  await desktop.start(server.address)
}

/** Every way out comes through here: the tray's "Exit", a signal, a start that failed. */
async function quit(exitCode = 0) {
  for (const stage of stops.values()) {
    for (const stop of stage) {
      try {
        stop()
      } catch (error) {
        console.error('[Main] A service did not stop:', error)
      }
    }
  }
  await desktop.close()
  process.exit(exitCode)
}

process.once('SIGINT', () => quit())
process.once('SIGTERM', () => quit())
