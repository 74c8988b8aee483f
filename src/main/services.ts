/** The host's services, in the order in which they start. A service joins by adding its module here. */
import type { Host } from './host.ts'
import { registerAppInfoHandlers } from './ipc/app-info.ts'
import { registerFsHandlers } from './ipc/fs.ts'

export const services: ((host: Host) => void | Promise<void>)[] = [
  registerAppInfoHandlers,
  registerFsHandlers,
  // shell, model requests, settings, agents, prompts, processes, database, configuration,
  // notices, web search, sign-in
]
