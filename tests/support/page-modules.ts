/**
 * Lets the page's own modules run in a test against the real host, by giving Node the few browser facilities that they
 * touch. Stores look at some of these when they are loaded, so import them dynamically after `startApplicationForPage`.
 * After `vi.resetModules()` a second import is the page after a reload.
 */
import { type Application, type StartOptions, startApplication } from './application.ts'

class MemoryStorage implements Storage {
  #items = new Map<string, string>()
  get length() {
    return this.#items.size
  }
  key = (index: number) => [...this.#items.keys()][index] ?? null
  getItem = (key: string) => this.#items.get(key) ?? null
  setItem = (key: string, value: string) => void this.#items.set(key, value)
  removeItem = (key: string) => void this.#items.delete(key)
  clear = () => this.#items.clear()
}

/** The page's events, such as "pagehide", for a test to dispatch. */
export const pageEvents = new EventTarget()

export async function startApplicationForPage(options?: StartOptions): Promise<Application> {
  const app = await startApplication(options)
  openPage(app.address)
  return app
}

const NodeWebSocket = WebSocket

/** The connection that was opened last. */
export let pageSocket: WebSocket | undefined

class PageWebSocket extends NodeWebSocket {
  constructor(url: string) {
    // `headers` is Node's own option; a browser sends the origin by itself. It is taken from `url`, since the test's own
    // client of the next host passes here too.
    super(url, { headers: { origin: `http://${new URL(url).host}` } } as unknown as string[])
    pageSocket = this
  }
}

const localStorage = new MemoryStorage()

/** Points the page's modules at a host; call it again after `restart`. */
export function openPage(address: string): void {
  const { hash, host, origin, pathname } = new URL(address)
  Object.assign(globalThis, {
    location: { hash, host, origin, pathname },
    sessionStorage: new MemoryStorage(),
    localStorage,
    addEventListener: pageEvents.addEventListener.bind(pageEvents),
    removeEventListener: pageEvents.removeEventListener.bind(pageEvents),
    dispatchEvent: pageEvents.dispatchEvent.bind(pageEvents),
    WebSocket: PageWebSocket,
    // Notices are taken away with the next frame.
    requestAnimationFrame: setImmediate,
    cancelAnimationFrame: clearImmediate,
  })
}

/** Joins the features and loads the stores, as the page does when it begins: importing its modules does neither. */
export async function beginPage(): Promise<void> {
  await joinRuns()
  const { loadStores } = await import('#renderer/stores/load-stores.ts')
  await loadStores()
}

/** Hands the agents what the features add to their runs. Without this, no agent runs. */
export async function joinRuns(): Promise<void> {
  const { handOverRunSteps } = await import('#renderer/lib/agent/run-steps.ts')
  const { runSteps } = await import('#renderer/features/run-steps.ts')
  const { showSubAgents } = await import('#renderer/lib/agent/sub-agents/events.ts')
  const { showTeams } = await import('#renderer/lib/agent/teams/show-teams.ts')
  const { listenForReports } = await import('#renderer/lib/agent/teams/lead-trigger.ts')
  handOverRunSteps(runSteps)
  for (const start of [showSubAgents, showTeams, listenForReports]) start()
}
