import { findBrowser } from '../../../resources/skills-shared/find-browser.mjs'
import { runCommand } from '../commands/run-command.ts'
import { createCommands } from '../commands/serve-commands.ts'
import { describeSystem } from '../commands/system-shell.ts'
import { userEnvironment } from '../commands/user-environment.ts'
import type { Host } from '../host.ts'

export function registerShellHandlers({ channel, desktop, afterStart }: Host): void {
  channel.serve('ShellService', {
    ...createCommands(runCommand, (output) => channel.emit('ShellService.commandOutput', output)),

    describeSystem() {
      const browser = findBrowser()
      return { ...describeSystem(), ...(browser && { browser }) }
    },

    openLocalPath: (path) => desktop.openPath(path),

    async openUrl(url) {
      const error = await desktop.openUrl(url)
      return error ? { error } : undefined
    },
  })

  // Reads the user's environment ahead, so that the first command need not wait for it.
  afterStart(userEnvironment)
}
