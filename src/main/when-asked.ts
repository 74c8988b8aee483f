/**
 * Used in the list of services: registers a service at once, and loads its module, with the packages behind it, later. What
 * a user never opens costs neither start time nor memory.
 */
import type { ServiceName } from '#shared/channel/names.ts'
import type { Host, Register } from './host.ts'

type Load = () => Promise<Register>

/** Loads the service with the page's first request. */
export function whenAsked(service: ServiceName, load: Load): Register {
  return (host) => void serve(host, service, load)
}

/**
 * Loads the service with the page's first request, and at the latest after the start: for what has something to do unasked.
 */
export function whenStarted(service: ServiceName, load: Load): Register {
  return (host) => host.afterStart(serve(host, service, load))
}

function serve(host: Host, service: ServiceName, load: Load): () => Promise<void> {
  let loaded: Promise<void> | undefined
  const loadOnce = () => {
    loaded ??= load().then((register) => register(host))
    return loaded
  }
  host.channel.serveWhenAsked(service, loadOnce)
  return loadOnce
}
