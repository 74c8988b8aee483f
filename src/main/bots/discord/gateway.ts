/** The platform's own connection: it is signed in to, kept by heartbeats, and after a loss goes on where it was. */
import { setTimeout as sleep } from 'node:timers/promises'
import { CutOff, OwnerNeeded } from '../failures.ts'
import type { Listening } from '../platform.ts'
import { type OpenSocket, openSocket } from '../socket.ts'

/** Messages in servers and direct ones. What mentions the bot, it can read without asking the platform for more. */
const INTENTS = (1 << 9) | (1 << 12)

/** After these codes, another attempt would only be refused again, and in the end cost the bot its token. */
const FINAL_CODES: Record<number, string> = {
  4004: 'Discord does not accept the bot token any more.',
  4010: 'Discord refuses the connection: invalid shard.',
  4011: 'Discord refuses the connection: the bot is in too many servers for one connection.',
  4012: 'Discord does not offer this version of its gateway any more.',
  4013: 'Discord refuses the connection: invalid intents.',
  4014: 'Discord refuses the connection: the bot lacks an intent in the developer portal.',
}
/** From the opening of the connection until Discord says that the bot is signed in. */
const LONGEST_SIGN_IN_MS = 20_000
/** Codes that end a session, which cannot be resumed then. */
const SESSION_LOST = [4007, 4009]

interface Frame {
  op: number
  /** The name of an event. */
  t?: string
  s?: number | null
  d?: unknown
}

interface Session {
  id: string
  address: string
  /** The number of the last event that has arrived. */
  sequence: number | null
}

export function createGateway(
  address: string,
  token: string,
  onEvent: (name: string, data: unknown) => void,
) {
  let session: Session | undefined
  const query = '/?v=10&encoding=json'

  return async (signal: AbortSignal): Promise<Listening> => {
    const ready = Promise.withResolvers<void>()
    let isAcknowledged = true
    let heartbeats: AbortController | undefined

    const beat = async (socket: OpenSocket, interval: number, stopped: AbortSignal) => {
      // The first heartbeat comes after a random time, so that not all bots send theirs at once after the platform has
      // restarted.
      let wait = interval * Math.random()
      while (await sleep(wait, true, { signal: stopped }).catch(() => false)) {
        if (!isAcknowledged) return socket.end()
        isAcknowledged = false
        socket.send({ op: 1, d: session?.sequence ?? null })
        wait = interval
      }
    }

    const identify = (socket: OpenSocket) => {
      const properties = { os: process.platform, browser: 'zenthari', device: 'zenthari' }
      socket.send(
        session
          ? { op: 6, d: { token, session_id: session.id, seq: session.sequence } }
          : { op: 2, d: { token, intents: INTENTS, properties } },
      )
    }

    const hear = ({ op, t, s, d }: Frame, socket: OpenSocket) => {
      if (session && typeof s === 'number') session.sequence = s
      if (op === 0 && t === 'READY') {
        const { session_id, resume_gateway_url } = d as { session_id: string; resume_gateway_url?: string }
        session = { id: session_id, address: resume_gateway_url ?? address, sequence: s ?? null }
      }
      if (op === 0 && (t === 'READY' || t === 'RESUMED')) ready.resolve()
      if (op === 0 && t) onEvent(t, d)
      if (op === 1) socket.send({ op: 1, d: session?.sequence ?? null })
      if (op === 7) socket.end()
      if (op === 9) {
        if (d !== true) session = undefined
        socket.end()
      }
      if (op === 10) {
        heartbeats = new AbortController()
        void beat(socket, (d as { heartbeat_interval: number }).heartbeat_interval, heartbeats.signal)
        identify(socket)
      }
      if (op === 11) isAcknowledged = true
    }

    const open = (place: string) =>
      openSocket(`${place}${query}`, signal, (frame, socket) => hear(frame as Frame, socket))
    const socket = await open(session?.address ?? address).catch((error) => {
      if (!session || session.address === address) throw error
      // The session's own address may be gone, and the usual one knows the session as well.
      session.address = address
      return open(address)
    })
    const limit = setTimeout(() => {
      session = undefined
      socket.end()
    }, LONGEST_SIGN_IN_MS)
    const lost = socket.closed.then(({ code }) => {
      clearTimeout(limit)
      heartbeats?.abort()
      if (SESSION_LOST.includes(code)) session = undefined
      const reason = FINAL_CODES[code]
      return reason ? new OwnerNeeded(reason) : new CutOff(`Discord has closed the connection (${code}).`)
    })
    const refused = lost.then((reason) => {
      throw reason
    })
    await Promise.race([ready.promise, refused])
    clearTimeout(limit)
    return { lost }
  }
}
