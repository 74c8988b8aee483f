import type { Host } from '../host.ts'

export function registerMainWindowHandlers({ channel, desktop }: Host): void {
  channel.serve('MainWindow', {
    minimize: () => desktop.window.minimize(),
    toggleMaximize: () => desktop.window.toggleMaximize(),
    close: () => desktop.window.hide(),
    isMaximized: () => desktop.window.isMaximized(),
    getFilePath: ({ offer }) => desktop.window.getFilePath(offer),
  })
}
