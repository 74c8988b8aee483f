/** A session bus of its own with a panel that collects tray icons, as a Linux desktop has one. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import dbus, { type MessageBus } from 'dbus-native'
import { endProcess } from './end-process.ts'

const WATCHER = 'org.kde.StatusNotifierWatcher'

export interface Panel {
  /** For the environment variable DBUS_SESSION_BUS_ADDRESS. */
  address: string
  bus: MessageBus
  /** The bus name of the first icon that has registered. */
  icon: Promise<string>
  /** The panel goes and comes back, as when its user switches it off and on again. */
  leave(): PromiseLike<unknown>
  comeBack(): PromiseLike<unknown>
  close(): Promise<void>
}

export async function startPanel(): Promise<Panel> {
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [line] = await once(daemon.stdout, 'data')
  const address = String(line).trim()
  const bus = dbus.sessionBus({ busAddress: address, timeout: 5000 })
  const icon = Promise.withResolvers<string>()
  await bus.export(
    '/StatusNotifierWatcher',
    dbus.defineInterface({
      name: WATCHER,
      properties: { IsStatusNotifierHostRegistered: { type: 'b', access: 'read', value: true } },
      methods: {
        RegisterStatusNotifierItem: {
          in: { service: 's' },
          handler: ({ service }: { service: string }) => icon.resolve(service),
        },
      },
    }),
  )
  await bus.ownName(WATCHER)
  return {
    address,
    bus,
    icon: icon.promise,
    leave: () => bus.releaseName(WATCHER),
    comeBack: () => bus.ownName(WATCHER),
    async close() {
      await bus.close()
      await endProcess(daemon)
    },
  }
}
