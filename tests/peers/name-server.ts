/** A name server that knows no name and remembers for which it was asked. */
import { createSocket } from 'node:dgram'
import { once } from 'node:events'

export interface NameServer {
  /** For a `resolv.conf`. The port is always 53, which only root may open. */
  address: string
  asked: Set<string>
  close(): void
}

const HEADER = 12
/** Two bytes of the header, which say that this is an answer and that there is no such name. */
const NOT_FOUND = [0x81, 0x83]

export async function startNameServer(): Promise<NameServer> {
  const address = '127.0.0.54'
  const asked = new Set<string>()
  const socket = createSocket('udp4')
  socket.on('message', (question, { port, address }) => {
    asked.add(readName(question))
    const answer = Buffer.from(question)
    answer.set(NOT_FOUND, 2)
    socket.send(answer, port, address)
  })
  socket.bind(53, address)
  await once(socket, 'listening')
  return { address, asked, close: () => socket.close() }
}

/** Each part of a name has its length in front of it. */
function readName(question: Buffer): string {
  const parts: string[] = []
  for (let at = HEADER; question[at]; at += (question[at] ?? 0) + 1)
    parts.push(question.toString('latin1', at + 1, at + 1 + (question[at] ?? 0)))
  return parts.join('.')
}
