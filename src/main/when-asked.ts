import type { ServiceName } from '#shared/channel/names.ts'
import type { Host, Register } from './host.ts'

/**
 * For the list of services: registers one at once, and loads its module, with the packages behind it, when the page
 * first asks for it. What a user never opens costs neither start time nor memory.
 */
export function whenAsked(service: ServiceName, load: () => Promise<Register>): Register {
  return (host: Host) =>
    host.channel.serveWhenAsked(service, async () => {
      const register = await load()
      await register(host)
    })
}
