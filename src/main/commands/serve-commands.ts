/** What commands have in common on this machine and on others: a limit of time, and a name by which they are stopped. */
import type { CommandResult } from '#shared/services/command-operations.ts'

export interface RunningOptions {
  /** Ends the command and everything that it has started. When its reason is a text, that is added to the errors. */
  signal: AbortSignal
  /** Gets the output while the command runs. */
  send: (text: string) => void
}

const DEFAULT_TIMEOUT_MS = 600_000
const LONGEST_TIMEOUT_MS = 3_600_000

export function createCommands<Request>(
  run: (request: Request, options: RunningOptions) => Promise<CommandResult>,
  tellOutput: (output: { execId: string; chunk: string }) => void,
) {
  const running = new Map<string, AbortController>()
  return {
    async execCommand(
      request: Request & { execId?: string; timeout?: number },
      signal: AbortSignal,
    ): Promise<CommandResult> {
      const { execId, timeout = DEFAULT_TIMEOUT_MS } = request
      const stop = new AbortController()
      const limit = Math.min(timeout, LONGEST_TIMEOUT_MS)
      const timer = setTimeout(() => stop.abort(`Stopped: it ran longer than ${limit} ms`), limit)
      if (execId) running.set(execId, stop)
      try {
        return await run(request, {
          signal: AbortSignal.any([stop.signal, signal]),
          send(chunk) {
            if (execId) tellOutput({ execId, chunk })
          },
        })
      } finally {
        clearTimeout(timer)
        if (execId) running.delete(execId)
      }
    },

    // A command that has just ended is no error: the user clicked a moment late.
    abortCommand: ({ execId }: { execId: string }) => running.get(execId)?.abort('Stopped by the user'),
  }
}
