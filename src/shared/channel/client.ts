/**
 * The page's end of the channel; tests use it from Node as well. It connects at its first use, so that a module can
 * be imported without a host. After a break it connects again by itself and asks for the events that it missed.
 * Requests that were under way fail, since nobody can tell how far they got.
 */
import { decode, encode } from './codec.ts'
import type { HostFrame, PageFrame, WorkInWindow } from './frames.ts'
import { createNonce, type HostGreeting, type PageProof, prove } from './handshake.ts'
import type { Answer, EventName, OperationName, Payload, Request } from './names.ts'

export interface ChannelClient {
  /**
   * A request with exactly one answer; fails when the host's handler does. Once its signal aborts, it fails at once
   * with an "AbortError" and the host's handler is told.
   */
  invoke<Name extends OperationName>(name: Name, ...request: Request<Name>): Promise<Awaited<Answer<Name>>>
  /** A one-way message: no answer, no failure reported. */
  send<Name extends OperationName>(name: Name, ...request: Request<Name>): void
  /** Answers the function that ends this subscription and no other. */
  on<Name extends EventName>(name: Name, listener: (payload: Payload<Name>) => void): () => void
  /** Listening for the status does not connect. */
  onStatus(listener: (status: ChannelStatus) => void): () => void
  /** The application's own folder, as the host names it before it answers anything; undefined until then. */
  getDataDir(): string | undefined
  /** Why the status is "occupied". */
  getWorkElsewhere(): WorkInWindow | undefined
  /** Continues in this window, and ends what is at work in the other one. */
  takeOver(): void
  close(): void
}

/**
 * "replaced": another window has taken over, and this one rests. "occupied": something is at work in another window, and
 * what is asked here waits until this one takes over.
 */
export type ChannelStatus = 'connecting' | 'open' | 'occupied' | 'replaced' | 'closed'

export class ChannelError extends Error {
  override readonly name = 'ChannelError'
  readonly code: string | undefined
  constructor(message: string, code?: string) {
    super(message)
    this.code = code
  }
}

/** Where the client finds its host. */
export interface HostAccess {
  open(): WebSocket
  /** The window's key, which the host has to know as well. */
  getKey(): string
  /** A name that stays the same for as long as the window exists. Without this function, each client counts as a window. */
  getWindow?(): string
  /** Called when another window takes over: what is sent now is the last that the host hears. */
  onReplaced?(): void
}

type Listener = (payload: never) => void

interface Waiting {
  resolve(value: never): void
  reject(reason: Error): void
}

/** Events of a name that nobody has ever subscribed to wait for the first subscriber, up to this many. */
const HELD_EVENTS = 500
const LONGEST_PAUSE_MS = 2000

/** Another program may be listening at the host's address, and answer anything. */
function readGreeting(data: unknown): HostGreeting {
  try {
    return JSON.parse(String(data)) as HostGreeting
  } catch {
    return { nonce: '', proof: '' }
  }
}

export function createChannelClient({ open, getKey, getWindow, onReplaced }: HostAccess): ChannelClient {
  const ownName = createNonce()
  const waiting = new Map<number, Waiting>()
  const listeners = new Map<string, Set<{ call: Listener }>>()
  const held = new Map<string, unknown[]>()
  const statusListeners = new Set<(status: ChannelStatus) => void>()
  let unsent: PageFrame[] = []
  let status: ChannelStatus = 'connecting'
  let socket: WebSocket | undefined
  let nextId = 1
  let lastSequence: number | null = null
  let pause = 50
  let dataDir: string | undefined
  let workElsewhere: WorkInWindow | undefined
  let takesOver = false

  const setStatus = (next: ChannelStatus) => {
    // Listeners hear only of changes, and not of each failed attempt to connect.
    if (next === status) return
    status = next
    for (const listener of statusListeners) listener(next)
  }

  const connect = () => {
    const opened = open()
    socket = opened
    opened.binaryType = 'arraybuffer'
    opened.onopen = () => greet(opened)
    opened.onclose = () => {
      if (opened !== socket || (status !== 'open' && status !== 'connecting')) return
      if (status === 'open') failWaiting('The connection to the application was interrupted.')
      setStatus('connecting')
      setTimeout(() => status === 'connecting' && connect(), pause)
      pause = Math.min(pause * 2, LONGEST_PAUSE_MS)
    }
  }

  const greet = (opened: WebSocket) => {
    const page = createNonce()
    opened.onmessage = async ({ data }) => {
      const { nonce: host, proof } = readGreeting(data)
      const key = getKey()
      const [expected, own] = await Promise.all([
        prove(key, 'host', { page, host }),
        prove(key, 'page', { page, host }),
      ])
      // Without the right proof, this is not the host that the page belongs to.
      if (proof !== expected) return opened.close()
      if (opened.readyState !== opened.OPEN) return
      opened.onmessage = ({ data }) => {
        receive(decode(typeof data === 'string' ? data : new Uint8Array(data as ArrayBuffer)) as HostFrame)
      }
      const window = getWindow?.() ?? ownName
      opened.send(JSON.stringify({ proof: own, after: lastSequence, window, takesOver } satisfies PageProof))
    }
    opened.send(JSON.stringify({ nonce: page }))
  }

  const failWaiting = (message: string) => {
    for (const { reject } of waiting.values()) reject(new ChannelError(message, 'CONNECTION_LOST'))
    waiting.clear()
  }

  const receive = (frame: HostFrame) => {
    if ('answer' in frame) {
      const request = waiting.get(frame.answer)
      waiting.delete(frame.answer)
      if ('error' in frame) request?.reject(new ChannelError(frame.error.message, frame.error.code))
      else request?.resolve(frame.value as never)
    } else if ('event' in frame) {
      lastSequence = frame.sequence
      deliver(frame.event, frame.payload)
    } else if ('welcome' in frame) {
      dataDir = frame.dataDir
      takesOver = false
      pause = 50
      for (const held of unsent.splice(0)) socket?.send(encode(held))
      setStatus('open')
    } else if ('occupied' in frame && dataDir === undefined) {
      workElsewhere = frame.occupied
      setStatus('occupied')
    } else if ('occupied' in frame) {
      // While this page was without its connection, another window took over. What is known here is out of date.
      setStatus('replaced')
      failWaiting('The application is open in another window.')
    } else {
      onReplaced?.()
      setStatus('replaced')
      failWaiting('The application is open in another window.')
      // The host takes the closing of the socket for the end of what this page had to say.
      socket?.close()
    }
  }

  const deliver = (name: string, payload: unknown) => {
    const subscribed = listeners.get(name)
    if (!subscribed) {
      const kept = held.get(name) ?? []
      kept.push(payload)
      if (kept.length > HELD_EVENTS) kept.shift()
      held.set(name, kept)
      return
    }
    for (const { call } of [...subscribed]) {
      try {
        call(payload as never)
      } catch (error) {
        // An error of one listener keeps no other from the event, and reaches the page's handler.
        queueMicrotask(() => {
          throw error
        })
      }
    }
  }

  const post = (frame: PageFrame) => {
    if (status === 'open') socket?.send(encode(frame))
    else if (status === 'connecting' || status === 'occupied') {
      unsent.push(frame)
      if (!socket) connect()
    }
  }

  const cancel = (id: number) => {
    waiting.get(id)?.reject(new DOMException('The request was cancelled.', 'AbortError'))
    waiting.delete(id)
    if (status === 'open') post({ cancel: id })
    else unsent = unsent.filter((frame) => !('id' in frame && frame.id === id))
  }

  return {
    invoke(name, ...[args, signal]) {
      if (status === 'replaced' || status === 'closed') {
        return Promise.reject(new ChannelError('This window is no longer connected.', 'CONNECTION_LOST'))
      }
      const id = nextId++
      const onAbort = () => cancel(id)
      const answer = new Promise<never>((resolve, reject) => waiting.set(id, { resolve, reject }))
      if (signal?.aborted) cancel(id)
      else {
        signal?.addEventListener('abort', onAbort)
        post({ id, name, args })
      }
      return answer.finally(() => signal?.removeEventListener('abort', onAbort))
    },
    send: (name, ...[args]) => post({ name, args }),
    on(name, listener) {
      if (!socket && status === 'connecting') connect()
      const entry = { call: listener as Listener }
      const subscribed = listeners.get(name)
      if (subscribed) subscribed.add(entry)
      else {
        listeners.set(name, new Set([entry]))
        const kept = held.get(name)
        held.delete(name)
        queueMicrotask(() => {
          for (const payload of kept ?? []) deliver(name, payload)
        })
      }
      return () => listeners.get(name)?.delete(entry)
    },
    onStatus(listener) {
      statusListeners.add(listener)
      listener(status)
      return () => statusListeners.delete(listener)
    },
    getDataDir: () => dataDir,
    getWorkElsewhere: () => workElsewhere,
    takeOver() {
      if (status !== 'occupied') return
      takesOver = true
      setStatus('connecting')
      connect()
    },
    close() {
      setStatus('closed')
      failWaiting('The connection was closed.')
      socket?.close()
    },
  }
}
