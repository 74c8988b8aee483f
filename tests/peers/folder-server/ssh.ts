/** This machine's own services do the work of the server, each path taken from there to here and back. */
import { createReadStream, mkdirSync } from 'node:fs'
import { realpath, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Host, Register } from '#main/host.ts'
import { registerFsHandlers } from '#main/ipc/fs/fs.ts'
import { registerShellHandlers } from '#main/ipc/shell.ts'
import { onServer } from './folder-server.ts'

/**
 * These come from `onServer`, which the sessions of the tests use as well, so the check of the
 * connection and the translation of paths below always agree with what a session asks for.
 */
const { workingFolder: SERVED, sshConnectionId } = onServer
const folder = join(homedir(), 'server')

type Fields = Record<string, unknown>
type Operations = Record<string, (args: Fields, signal: AbortSignal) => unknown>

export function registerSshHandlers(host: Host): void {
  mkdirSync(folder, { recursive: true })
  // Both modules register at once, each with a substitute channel that keeps its operations
  // instead of serving them. A verb that both of them had would come from the shell module, as it
  // is spread last.
  const operations = { ...take(registerFsHandlers, host), ...take(registerShellHandlers, host) }
  const served = Object.entries(operations).map(([verb, operate]) => [
    verb,
    async (args: Fields, signal: AbortSignal) => {
      // A command is stopped by its own name.
      if (verb !== 'abortCommand' && args.connectionId !== sshConnectionId)
        return { error: 'No such connection' }
      // The `await` has to stay inside the `try`: without it a rejected operation would pass by
      // the `catch`. A path outside `/srv/app`, for which `pathHere` throws, becomes an answer
      // with `ENOENT` in the same way.
      try {
        return fromHere(await operate(toHere(args), signal))
      } catch (error) {
        return { error: String(error), code: 'ENOENT' }
      }
    },
  ])
  const describeSystem = () => ({ platform: 'FreeBSD', shell: 'sh', home: SERVED })
  // `describeSystem` stands behind the spread, so it replaces one that the modules might serve,
  // and it is called without the check of the connection.
  host.channel.serve('SshService', { ...Object.fromEntries(served), describeSystem })
  host.previews.readServers(async () => ({
    realpath: async (path) => textFromHere(await realpath(pathHere(path))),
    stat: (path) => stat(pathHere(path)),
    createReadStream: (path, range) => createReadStream(pathHere(path), range),
  }))
}

/** What a module serves, with its events under the name of this service. */
function take(register: Register, host: Host): Operations {
  // Filled by `serve` while `register` runs. As `register` is not awaited, a module has to call
  // `serve` before its first `await`, or the result is an empty object.
  let taken: Operations = {}
  const channel = {
    ...host.channel,
    serve: (_service: string, operations: unknown) => {
      taken = operations as Operations
    },
    // Only the word before the first other character is exchanged: `Some.event` becomes
    // `SshService.event`.
    emit: (name: string, payload: unknown) =>
      host.channel.emit(name.replace(/^\w+/, 'SshService') as never, fromHere(payload) as never),
  }
  void register({ ...host, channel })
  return taken
}

function pathHere(path: string): string {
  if (path === '.') return folder
  // The slash matters: without it `/srv/application` would count as a path within `/srv/app`.
  if (path !== SERVED && !path.startsWith(`${SERVED}/`))
    throw new Error(`${path} does not exist on the server.`)
  // `/srv/app/src/a.ts` keeps `/src/a.ts` and gets `folder` in front; `/srv/app` alone becomes
  // `folder`.
  return folder + path.slice(SERVED.length)
}

const textFromHere = (text: string) => text.replaceAll(folder, SERVED)

const toHere = (args: Fields): Fields =>
  Object.fromEntries(
    Object.entries(args).map(([name, value]) => {
      if (typeof value !== 'string') return [name, value]
      if (['path', 'from', 'to', 'cwd'].includes(name)) return [name, pathHere(value)]
      // A command may name the folder anywhere in its text, so it is replaced there instead of
      // checked as a path. Other strings, such as what is to be written to a file, pass unchanged.
      return [name, name === 'command' ? value.replaceAll(SERVED, folder) : value]
    }),
  )

/** Whatever is said about paths, but not what files hold. */
function fromHere(answer: unknown): unknown {
  if (typeof answer === 'string') return textFromHere(answer)
  if (Array.isArray(answer)) return answer.map(fromHere)
  if (typeof answer !== 'object' || answer === null) return answer
  return Object.fromEntries(
    Object.entries(answer).map(([name, value]) => [
      name,
      ['content', 'data'].includes(name) ? value : fromHere(value),
    ]),
  )
}
