/**
 * The icon in the system's tray. On Linux it is an object on the session bus that a panel finds and draws
 * ("StatusNotifierItem"); for the other systems there is no maintained package that shows one without a whole
 * desktop framework.
 */
import { readFileSync } from 'node:fs'
import type { InterfaceDefinition, MessageBus } from 'dbus-native'
import { errorMessage } from '#shared/error-message.ts'
import type { TrayMenuNames } from '#shared/services/main-window.ts'
import { readPixels } from './png-pixels.ts'
import { describeMenu, type TrayMenu } from './tray-menu.ts'

export interface TrayIcon {
  /** Asked each time: the user may switch the panel off, and some panels begin later than the application. */
  isShown(): Promise<boolean>
  /** Shows the menu with its names as they are now. */
  redrawMenu(): void
  remove(): Promise<void>
}

interface TrayActions {
  /** Asked each time, since the page may send the names in another language. */
  names(): TrayMenuNames
  onShow(): void
  onExit(): void
}

/** The D-Bus service that keeps the list of tray icons for all panels. */
const WATCHER = 'org.kde.StatusNotifierWatcher'
const MENU_PATH = '/MenuBar'

/** Answers nothing on systems whose panels know no such icons. */
export async function showTrayIcon({ names, onShow, onExit }: TrayActions): Promise<TrayIcon | undefined> {
  if (process.platform !== 'linux' || !process.env.DBUS_SESSION_BUS_ADDRESS) return undefined
  const { default: dbus } = await import('dbus-native')
  const bus = dbus.sessionBus({ timeout: 5000 })
  bus.connection.on('error', (error) => console.error('[Desktop] The tray icon is gone:', error.message))
  try {
    const menu: TrayMenu = {
      revision: 1,
      entries: () => [{ label: names().show, onClick: onShow }, {}, { label: names().exit, onClick: onExit }],
    }
    const drawnMenu = dbus.defineInterface(describeMenu(menu, dbus.Variant))
    await bus.export('/StatusNotifierItem', dbus.defineInterface(describeItem(onShow)))
    await bus.export(MENU_PATH, drawnMenu)
    const { name } = await bus.ownName(`org.kde.StatusNotifierItem-${process.pid}-1`)
    const registerNow = () =>
      register(bus, name).catch((error) => console.error('[Desktop] The panel took no tray icon:', error))
    // A watcher that was restarted has an empty list, so the icon is registered again.
    await bus.watch(`type='signal',member='NameOwnerChanged',arg0='${WATCHER}'`)
    bus.connection.on('message', ({ member, body }) => {
      if (member === 'NameOwnerChanged' && body?.[0] === WATCHER && body[2]) void registerNow()
    })
    if (await hasWatcher(bus)) await registerNow()
    return {
      isShown: () => hasPanel(bus).catch(() => false),
      redrawMenu() {
        menu.revision++
        drawnMenu.emit.LayoutUpdated?.(menu.revision, 0)
      },
      remove: () => bus.close(),
    }
  } catch (error) {
    console.error('[Desktop] There is no tray icon:', errorMessage(error))
    await bus.close()
    return undefined
  }
}

const hasWatcher = (bus: MessageBus): PromiseLike<boolean> =>
  bus.invokeDbus({ member: 'NameHasOwner', signature: 's', body: [WATCHER] })

async function hasPanel(bus: MessageBus): Promise<boolean> {
  if (!(await hasWatcher(bus))) return false
  return bus.invoke<boolean>({
    destination: WATCHER,
    path: '/StatusNotifierWatcher',
    interface: 'org.freedesktop.DBus.Properties',
    member: 'Get',
    signature: 'ss',
    body: [WATCHER, 'IsStatusNotifierHostRegistered'],
  })
}

async function register(bus: MessageBus, name: string): Promise<void> {
  await bus.invoke({
    destination: WATCHER,
    path: '/StatusNotifierWatcher',
    interface: WATCHER,
    member: 'RegisterStatusNotifierItem',
    signature: 's',
    body: [name],
  })
}

function describeItem(onShow: () => void): InterfaceDefinition {
  const { width, height, argb } = readPixels(
    readFileSync(new URL('../../../../resources/tray.png', import.meta.url)),
  )
  const text = (value: string) => ({ type: 's', access: 'read', value }) as const
  const pixmap = { type: 'a(iiay)', access: 'read', value: [[width, height, argb]] } as const
  const position = { x: 'i', y: 'i' }
  return {
    name: 'org.kde.StatusNotifierItem',
    properties: {
      Category: text('ApplicationStatus'),
      Id: text('zenthari'),
      Title: text('Zenthari'),
      Status: text('Active'),
      IconName: text(''),
      IconPixmap: pixmap,
      ToolTip: { type: '(sa(iiay)ss)', access: 'read', value: ['', [], 'Zenthari', ''] },
      ItemIsMenu: { type: 'b', access: 'read', value: false },
      Menu: { type: 'o', access: 'read', value: MENU_PATH },
    },
    methods: {
      Activate: { in: position, handler: onShow },
      SecondaryActivate: { in: position, handler: onShow },
      // Panels draw the menu themselves, so there is nothing to do. Without an answer they would take the icon for broken.
      ContextMenu: { in: position, handler: () => undefined },
      Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => undefined },
    },
    signals: { NewIcon: {}, NewStatus: { args: { status: 's' } }, NewToolTip: {} },
  }
}
