import type { CommandResult } from '#shared/services/command-operations.ts'
import { runCommand } from '../commands/run-command.ts'
import { describeSystem } from '../commands/system-shell.ts'
import { userEnvironment } from '../commands/user-environment.ts'
import type { Host } from '../host.ts'

const DEFAULT_TIMEOUT_MS = 600_000
const LONGEST_TIMEOUT_MS = 3_600_000

export function registerShellHandlers({ channel, desktop, afterStart }: Host): void {
  const running = new Map<string, AbortController>()

  channel.serve('ShellService', {
    async execCommand(
      { execId, command, cwd, timeout = DEFAULT_TIMEOUT_MS },
      signal,
    ): Promise<CommandResult> {
      const stop = new AbortController()
      const limit = Math.min(timeout, LONGEST_TIMEOUT_MS)
      const timer = setTimeout(() => stop.abort(`Stopped: it ran longer than ${limit} ms`), limit)
      if (execId) running.set(execId, stop)
      try {
        return await runCommand({
          command,
          cwd,
          signal: AbortSignal.any([stop.signal, signal]),
          send(chunk) {
            if (execId) channel.emit('ShellService.commandOutput', { execId, chunk })
          },
        })
      } finally {
        clearTimeout(timer)
        if (execId) running.delete(execId)
      }
    },

    // A command that has just ended is no error: the user clicked a moment late.
    abortCommand: ({ execId }) => running.get(execId)?.abort('Stopped by the user'),

    describeSystem,

    openLocalPath: (path) => desktop.openPath(path),

    async openUrl(url) {
      if (/^https?:\/\//.test(url)) await desktop.openUrl(url)
    },
  })

  // Whoever runs the first command need not wait for it.
  afterStart(userEnvironment)
}
