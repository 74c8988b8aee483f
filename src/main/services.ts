/** The host's services, in the order in which they start. A service joins by adding its module here. */
import type { Host } from './host.ts'
import { registerAgentsHandlers } from './ipc/agents.ts'
import { registerApiProxyHandlers } from './ipc/api-proxy/api-proxy.ts'
import { registerAppInfoHandlers } from './ipc/app-info.ts'
import { registerClipboardHandlers } from './ipc/clipboard.ts'
import { registerDbHandlers } from './ipc/db.ts'
import { registerFsHandlers } from './ipc/fs/fs.ts'
import { registerConfigHandlers, registerSettingsHandlers } from './ipc/key-value-files.ts'
import { registerMainWindowHandlers } from './ipc/main-window.ts'
import { registerNotifyHandlers } from './ipc/notify.ts'
import { registerOauthHandlers } from './ipc/oauth.ts'
import { registerProcessManagerHandlers } from './ipc/processes.ts'
import { registerPromptsHandlers } from './ipc/prompts.ts'
import { registerSecretHandlers } from './ipc/secrets/secrets.ts'
import { registerShellHandlers } from './ipc/shell.ts'
import { registerWebSearchHandlers } from './ipc/web-search/web-search.ts'

export const services: ((host: Host) => void | Promise<void>)[] = [
  registerAppInfoHandlers,
  registerMainWindowHandlers,
  registerClipboardHandlers,
  registerFsHandlers,
  registerShellHandlers,
  registerApiProxyHandlers,
  registerSecretHandlers,
  registerSettingsHandlers,
  registerAgentsHandlers,
  registerPromptsHandlers,
  registerProcessManagerHandlers,
  registerDbHandlers,
  registerConfigHandlers,
  registerNotifyHandlers,
  registerWebSearchHandlers,
  registerOauthHandlers,
]
