import type { Host } from '../host.ts'

export function registerMainWindowHandlers({ channel, desktop, quit }: Host): void {
  channel.serve('MainWindow', {
    minimize: () => desktop.window.minimize(),
    toggleMaximize: () => desktop.window.toggleMaximize(),
    close: () => desktop.window.hide(),
    show: () => desktop.window.show(),
    isHidden: () => desktop.window.isHidden(),
    // Delayed, so that the page gets its answer before the host quits.
    quit: () => void setTimeout(quit),
    isMaximized: () => desktop.window.isMaximized(),
    nameTrayMenu: (names) => desktop.nameTrayMenu(names),
    noteWork: channel.noteWork,
    getFilePath: ({ offer }) => desktop.window.getFilePath(offer),
  })
}
