/** The server that publishes releases, on this machine. */
import { createHash } from 'node:crypto'
import { createServer, type ServerResponse } from 'node:http'
import { setupName } from '#shared/update-server.ts'
import { listen } from '../support/listen.ts'

/**
 * Serves texts from a map over HTTP and answers 404 for what is not in it, while a function in
 * place of a text takes over the whole response, so that a test can make it slow, broken or
 * endless.
 */
type Answer = string | ((response: ServerResponse) => void)

export async function startUpdateFeed() {
  const files = new Map<string, Answer>()
  const server = createServer(({ url }, response) => {
    // The query stays part of the key: `/latest.yml?x=1` does not find `/latest.yml`.
    const answer = files.get(decodeURIComponent(url ?? ''))
    if (answer === undefined) response.writeHead(404).end('Not found')
    else if (typeof answer === 'string') response.end(answer)
    else answer(response)
  })
  return {
    ...(await listen(server)),
    files,
    /** `described` replaces true fields of `latest.yml` by wrong ones. */
    publish(version: string, setup: string, described: Record<string, string | number> = {}) {
      const truth = {
        version,
        path: setupName(version),
        sha512: createHash('sha512').update(setup).digest('base64'),
        size: Buffer.byteLength(setup),
      }
      // A field in `described` takes the place of the true one, so `{ size: 1 }` announces one
      // byte while the whole set-up is served.
      const lines = Object.entries({ ...truth, ...described }).map(([name, value]) => `${name}: ${value}\n`)
      files.set('/latest.yml', lines.join(''))
      files.set(`/${setupName(version)}`, setup)
    },
  }
}
