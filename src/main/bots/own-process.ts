/**
 * Some platforms tell their news only to a client of their own. It runs in a separate process, since it is large, repeats
 * what fails without a word, and may crash. One process is one connection.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { errorMessage } from '#shared/error-message.ts'
import { CutOff, OwnerNeeded, warnOfUnread } from './failures.ts'
import type { Listening } from './platform.ts'

export type ClientReport =
  | { is: 'listening' }
  /** `isFinal`: another attempt would fail as well. */
  | { is: 'refused'; reason: string; isFinal: boolean }
  | { is: 'message'; message: unknown }

const LONGEST_OPENING_MS = 30_000

/** `program` gets the credentials as its first message. */
export async function listenInProcess(
  program: URL,
  credentials: Record<string, string>,
  signal: AbortSignal,
  onMessage: (message: unknown) => void,
): Promise<Listening> {
  const child = fork(program, { execArgv: [], stdio: ['ignore', 'ignore', 'ignore', 'ipc'] })
  const end = () => child.kill('SIGKILL')
  const ready = Promise.withResolvers<void>()
  const limit = setTimeout(end, LONGEST_OPENING_MS)
  let reason: Error = new CutOff('The connection to the platform was lost.')

  child.on('message', (report: ClientReport) => {
    if (report.is === 'message') {
      try {
        onMessage(report.message)
      } catch (error) {
        warnOfUnread(error)
      }
    } else if (report.is === 'listening') ready.resolve()
    else {
      reason = new (report.isFinal ? OwnerNeeded : Error)(report.reason)
      end()
    }
  })
  signal.addEventListener('abort', end)
  if (signal.aborted) end()
  child.send(credentials, () => undefined)

  const lost = once(child, 'exit').then(
    () => reason,
    (error) => error,
  )
  const refused = lost.then((reason) => {
    throw reason
  })
  lost.finally(() => {
    clearTimeout(limit)
    signal.removeEventListener('abort', end)
  })
  await Promise.race([ready.promise, refused])
  clearTimeout(limit)
  return { lost }
}

/** Runs the client within its process, which ends with the host: nobody else would hear it. */
export function reportToHost<Client>(
  loadClient: () => Promise<Client>,
  connect: (client: Client, credentials: Record<string, string>) => Promise<void>,
): void {
  process.on('disconnect', () => process.exit())
  process.once('message', async (credentials: Record<string, string>) => {
    const refuse = (reason: string, isFinal: boolean) => tell({ is: 'refused', reason, isFinal })
    try {
      const client = await loadClient().catch((error) => {
        const [reason] = errorMessage(error).split(/\n| imported from /)
        refuse(`A part of the application is missing or damaged. Install it again. (${reason})`, true)
      })
      if (client) await connect(client, credentials)
    } catch (error) {
      refuse(errorMessage(error), false)
    }
  })
}

export function tell(report: ClientReport): void {
  process.send?.(report)
}
