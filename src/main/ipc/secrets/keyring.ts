/** The host's side of the keyring process, which starts when it is needed and ends soon after. */
import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'

export type KeyringRequest = { account: string } & (
  | { action: 'get' | 'delete' }
  | { action: 'set'; value: string }
)
export type KeyringAnswer =
  | { value: string | null; error?: undefined }
  /** `isMissing`: the system has no protected storage. */
  | { error: string; isMissing: boolean }

const PROGRAM = fileURLToPath(new URL('./keyring-process.ts', import.meta.url))
const IDLE_MS = 10_000
/**
 * Requests up to this long after a refusal are refused as well, or the user would be asked again for each secret. Nobody
 * tries again by hand as soon as this.
 */
const REFUSAL_MS = 200

let child: ChildProcess | undefined
let idle: NodeJS.Timeout | undefined
let previous: Promise<unknown> = Promise.resolve()
let refusal = { time: Number.NEGATIVE_INFINITY, error: '' }

/** One request at a time: the system asks for its password at each one until the user has given it. */
export function askKeyring(request: KeyringRequest): Promise<KeyringAnswer> {
  const askedAt = performance.now()
  const answer = previous.then(async () => {
    if (askedAt - refusal.time < REFUSAL_MS) return { error: refusal.error, isMissing: false }
    const answer = await passOn(request)
    if (answer.error !== undefined && !answer.isMissing)
      refusal = { time: performance.now(), error: answer.error }
    return answer
  })
  previous = answer
  return answer
}

async function passOn(request: KeyringRequest): Promise<KeyringAnswer> {
  clearTimeout(idle)
  if (!child?.connected) child = fork(PROGRAM, { execArgv: [] })
  const asked = child
  const over = new AbortController()
  try {
    const answered = once(asked, 'message', over)
    const ended = once(asked, 'exit', over).then(([code, signal]) => {
      throw new Error(`its process ended with ${code ?? signal}`)
    })
    asked.send(request)
    const [answer] = await Promise.race([answered, ended])
    return answer
  } catch (error) {
    return { error: `The protected storage could not be asked: ${error}`, isMissing: false }
  } finally {
    over.abort()
    idle = setTimeout(() => asked.connected && asked.disconnect(), IDLE_MS).unref()
  }
}
