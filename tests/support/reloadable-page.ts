/**
 * Runs the page's modules as a page that can end and open again, after `startApplicationForPage`. What its timers still do
 * after its end has no effect.
 */
import { vi } from 'vitest'
import type { ChannelClient } from '#shared/channel/client.ts'
import { beginPage, pageSocket } from './page-modules.ts'

export interface ReloadablePage {
  ipcClient: ChannelClient
  /** Dispatches an event such as "pagehide", which only this page hears. */
  dispatch(event: string): void
  /** Breaks the connection, which the page then opens again by itself. */
  disconnect(): void
  /** Ends the page without notice, once the host has all that was sent. */
  end(): Promise<void>
}

/** Import the stores after this, dynamically: it discards all modules that were loaded before. */
export async function openReloadablePage(): Promise<ReloadablePage> {
  const events = new EventTarget()
  vi.stubGlobal('addEventListener', events.addEventListener.bind(events))
  vi.stubGlobal('dispatchEvent', events.dispatchEvent.bind(events))
  vi.resetModules()
  const { ipcClient } = await import('#renderer/base/ipc/ipc-client.ts')
  let hasEnded = false

  const { invoke } = ipcClient
  ipcClient.invoke = (...request) =>
    new Promise((resolve, reject) => {
      invoke(...request).then(
        (answer) => hasEnded || resolve(answer),
        (error) => hasEnded || reject(error),
      )
    })
  await beginPage()

  return {
    ipcClient,
    dispatch: (event) => void events.dispatchEvent(new Event(event)),
    disconnect: () => pageSocket?.close(),
    async end() {
      // An answer to this last request shows that the host has all before it, since it handles requests in their order.
      await ipcClient.invoke('DbService.countMessages', '')
      hasEnded = true
      ipcClient.close()
    },
  }
}
