/**
 * The host's end of the channel. There is one page at a time, since the agents run in it: a second one
 * takes over and the first is told. While something is at work in the first, the user of the second is asked before.
 * Events that occur while a page reloads are kept for it.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import { decode, encode } from '#shared/channel/codec.ts'
import type { HostFrame, PageFrame, RequestFrame, WorkInWindow } from '#shared/channel/frames.ts'
import type { Arrival } from '#shared/channel/handshake.ts'
import type { EventName, Payload, Served, ServiceName } from '#shared/channel/names.ts'
import { getDataDir } from '../data-directory.ts'

export interface Channel {
  serve<Service extends ServiceName>(service: Service, operations: Served<Service>): void
  /**
   * For a service whose module is loaded late: `load` is called when the service is first asked for, and makes it call
   * `serve`.
   */
  serveWhenAsked(service: ServiceName, load: () => Promise<void>): void
  /**
   * Loads a service of `serveWhenAsked` if nobody has asked for it yet, for code that needs more of its module than the
   * operations. Previews, for example, read the files of servers through the module of `SshService`.
   */
  whenLoaded(service: ServiceName): Promise<void>
  /** Sends an event to the page. While the page reloads, the event is kept for the next one. */
  emit<Name extends EventName>(name: Name, payload: Payload<Name>): void
  hasPage(): boolean
  /** Keeps what the page says is at work in it. The user of a second window is shown this before that window takes over. */
  noteWork(work: WorkInWindow): void
  /**
   * Whether much of what was emitted still waits for the page. Whoever passes a stream on pauses its source
   * meanwhile: a page that hangs would otherwise fill the host's memory.
   */
  isBehind(): boolean
  /** Settles once the page is no longer behind. */
  whenTaken(): Promise<void>
  /** `listener` is called when a page reloads, is closed or gives way to another one. */
  onPageLeft(listener: () => void): void
}

type Operations = Record<string, (args: unknown, signal: AbortSignal) => unknown>

/** What a page waits for, by the request's id. */
type Running = Map<number, AbortController>

interface KeptEvent {
  sequence: number
  frame: string | Uint8Array
}

/**
 * Events that are kept for a page that reloads: ten seconds of the fastest answer. A page that stays away longer reads the
 * state afresh.
 */
const KEPT_BYTES = 4 * 1024 * 1024
/** More than this on its way to the page means that it is behind. */
const UNTAKEN_BYTES = 1024 * 1024
/** How long a page that was replaced may take to close. In the background it may be asleep, and the new one waits. */
const LONGEST_GOODBYE_MS = 3000

export function createChannel(): Channel & { attach(socket: WebSocket, arrival: Arrival): void } {
  const services = new Map<string, Operations>()
  const unloaded = new Map<string, () => Promise<void>>()
  const kept: KeptEvent[] = []
  let keptBytes = 0
  let sequence = 0
  /** The last event that went to a page before it left. A page that is loaded anew begins after it. */
  let seenByLastPage = 0
  let page: WebSocket | undefined
  let windowOfPage = ''
  let work: WorkInWindow | undefined
  const leaveListeners: (() => void)[] = []

  const leave = () => {
    page = undefined
    work = undefined
    seenByLastPage = sequence
    for (const listener of leaveListeners) listener()
  }

  const isBehind = () => page !== undefined && page.bufferedAmount > UNTAKEN_BYTES

  const post = (socket: WebSocket, frame: HostFrame) => {
    if (socket.readyState === socket.OPEN) socket.send(encode(frame))
  }

  /** Tells a page that it is replaced. The page closes the connection itself, after the last that it has to save. */
  const sendAway = (socket: WebSocket): Promise<void> => {
    post(socket, { replaced: true })
    return new Promise((resolve) => {
      const timer = setTimeout(() => socket.terminate(), LONGEST_GOODBYE_MS)
      socket.once('close', () => {
        clearTimeout(timer)
        resolve()
      })
    })
  }

  const handle = async (socket: WebSocket, running: Running, { id, name, args }: RequestFrame) => {
    const abort = new AbortController()
    if (id !== undefined) running.set(id, abort)
    try {
      const value = await (await findOperation(name))(args, abort.signal)
      if (id !== undefined) post(socket, { answer: id, value })
    } catch (error) {
      const { message, code } =
        error instanceof Error ? (error as NodeJS.ErrnoException) : { message: String(error) }
      if (id === undefined) console.error(`[Channel] ${name}:`, error)
      else post(socket, { answer: id, error: { message, code } })
    } finally {
      if (id !== undefined) running.delete(id)
    }
  }

  const findOperation = async (name: string) => {
    const [service = '', verb = ''] = name.split('.')
    if (!services.has(service)) await unloaded.get(service)?.()
    const operations = services.get(service)
    if (!operations)
      throw Object.assign(new Error(`The host has no service ${service}.`), { code: 'NO_SERVICE' })
    const operation = Object.hasOwn(operations, verb) && operations[verb]
    if (!operation)
      throw Object.assign(new Error(`${service} has no operation ${verb}.`), { code: 'NO_OPERATION' })
    return operation
  }

  return {
    serve(service, operations) {
      services.set(service, operations as unknown as Operations)
    },

    serveWhenAsked: (service, load) => void unloaded.set(service, load),

    whenLoaded: async (service) => unloaded.get(service)?.(),

    emit(event, payload) {
      sequence++
      const frame = encode({ event, payload, sequence } satisfies HostFrame)
      kept.push({ sequence, frame })
      keptBytes += frame.length
      while (keptBytes > KEPT_BYTES && kept.length > 1) keptBytes -= kept.shift()?.frame.length ?? 0
      if (page && page.readyState === page.OPEN) page.send(frame)
    },

    hasPage: () => page !== undefined,
    noteWork(told) {
      work = told
    },
    isBehind,
    async whenTaken() {
      while (isBehind()) await sleep(10)
    },
    onPageLeft: (listener) => void leaveListeners.push(listener),

    attach(socket, { after, window, takesOver }) {
      socket.on('error', (error) => console.error('[Channel] The connection to the page failed:', error))
      if (work?.names && window !== windowOfPage && !takesOver) {
        post(socket, { occupied: work })
        socket.close()
        return
      }
      const lastPageLeft = page ? sendAway(page) : Promise.resolve()
      if (page) leave()
      page = socket
      windowOfPage = window
      const running: Running = new Map()
      post(socket, { welcome: true, dataDir: getDataDir() })
      for (const event of kept) if (event.sequence > (after ?? seenByLastPage)) socket.send(event.frame)

      socket.on('message', (data: Buffer, isBinary) => {
        const frame = decode(isBinary ? data : data.toString()) as PageFrame
        // Requests wait until the replaced page has saved its last changes, since this page may read what that one stores.
        void lastPageLeft.then(() => {
          if ('cancel' in frame) running.get(frame.cancel)?.abort()
          else void handle(socket, running, frame)
        })
      })
      socket.on('close', () => {
        for (const abort of running.values()) abort.abort()
        if (page === socket) leave()
      })
    },
  }
}
