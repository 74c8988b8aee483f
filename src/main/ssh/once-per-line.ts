import type { Line } from './line.ts'
import type { Server } from './server.ts'

/** Keeps an answer about a server for as long as the line to it stands. A question that has failed is asked again. */
export function oncePerLine<Answer>(ask: (server: Server) => Promise<Answer>) {
  const answers = new WeakMap<Line, Promise<Answer>>()
  return async (server: Server): Promise<Answer> => {
    const line = await server.line()
    const known = answers.get(line)
    if (known) return known
    const asked = ask(server)
    answers.set(line, asked)
    asked.catch(() => answers.delete(line))
    return asked
  }
}
