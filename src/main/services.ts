/** The host's services, in the order in which they start. A service joins by adding its module here. */
import type { Host } from './host.ts'
import { registerApiProxyHandlers } from './ipc/api-proxy/register.ts'
import { registerAppInfoHandlers } from './ipc/app-info.ts'
import { registerDbHandlers } from './ipc/db.ts'
import { registerFsHandlers } from './ipc/fs.ts'
import { registerConfigHandlers, registerSettingsHandlers } from './ipc/key-value-files.ts'
import { registerProcessManagerHandlers } from './ipc/processes.ts'
import { registerSecretHandlers } from './ipc/secrets/secrets.ts'
import { registerShellHandlers } from './ipc/shell.ts'

export const services: ((host: Host) => void | Promise<void>)[] = [
  registerAppInfoHandlers,
  registerFsHandlers,
  registerShellHandlers,
  // shell
  registerApiProxyHandlers,
  registerSecretHandlers,
  registerSettingsHandlers,
  // agents, prompts
  registerProcessManagerHandlers,
  registerDbHandlers,
  registerConfigHandlers,
  // notices, web search, sign-in
]
