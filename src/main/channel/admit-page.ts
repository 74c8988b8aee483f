/** Lets a page in once both sides have proved that they know the window's key. */
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { WebSocket } from 'ws'
import {
  type Arrival,
  type Greeting,
  type HostGreeting,
  type PageProof,
  wordsOf,
} from '#shared/channel/handshake.ts'

const LONGEST_GREETING_MS = 10_000

/** Calls `enter` in the moment in which the page may begin to speak, or ends the connection. */
export function admitPage(socket: WebSocket, key: string, enter: (arrival: Arrival) => void): void {
  const giveUp = () => socket.terminate()
  const timer = setTimeout(giveUp, LONGEST_GREETING_MS)
  socket.on('error', giveUp).on('close', () => clearTimeout(timer))

  socket.once('message', (greeting) => {
    const page = read<Greeting>(greeting)?.nonce
    if (typeof page !== 'string') return giveUp()
    const host = randomBytes(24).toString('base64')
    const prove = (side: 'page' | 'host') =>
      createHmac('sha256', key).update(wordsOf(side, { page, host })).digest('base64')
    socket.once('message', (answer) => {
      const { proof, after = null, window = '', takesOver = false } = read<PageProof>(answer) ?? {}
      if (!matches(proof, prove('page'))) return giveUp()
      clearTimeout(timer)
      socket.off('error', giveUp)
      enter({ after, window, takesOver })
    })
    socket.send(JSON.stringify({ nonce: host, proof: prove('host') } satisfies HostGreeting))
  })
}

/** Undefined for what is no JSON: anybody on this machine may say anything here. */
function read<Message>(data: WebSocket.RawData): Partial<Message> | undefined {
  try {
    return JSON.parse(String(data)) ?? undefined
  } catch {
    return undefined
  }
}

function matches(given: unknown, expected: string): boolean {
  const [a, b] = [Buffer.from(String(given)), Buffer.from(expected)]
  return a.length === b.length && timingSafeEqual(a, b)
}
