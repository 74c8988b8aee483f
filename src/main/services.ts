/**
 * The host's services, in the order in which they start. A service joins by adding its module here: with `whenAsked`,
 * unless the page needs it at once, or with `whenStarted` when it has something to do unasked.
 */
import { registerDamagedFiles } from './damaged-files.ts'
import type { Register } from './host.ts'
import { registerAgentsHandlers } from './ipc/agents.ts'
import { registerApiProxyHandlers } from './ipc/api-proxy/api-proxy.ts'
import { registerAppInfoHandlers } from './ipc/app-info.ts'
import { registerClipboardHandlers } from './ipc/clipboard.ts'
import { registerDbHandlers } from './ipc/db.ts'
import { registerConfigHandlers, registerSettingsHandlers } from './ipc/key-value-files.ts'
import { registerMainWindowHandlers } from './ipc/main-window.ts'
import { registerNotifyHandlers } from './ipc/notify.ts'
import { registerPreviewHandlers } from './ipc/previews.ts'
import { registerProcessManagerHandlers } from './ipc/processes.ts'
import { registerPromptsHandlers } from './ipc/prompts.ts'
import { registerSecretHandlers } from './ipc/secrets/secrets.ts'
import { registerShellHandlers } from './ipc/shell.ts'
import { whenAsked, whenStarted } from './when-asked.ts'

/**
 * An entry that stands here by itself is imported at the top, so its module is loaded together
 * with this one, before any service can start. A wrapped entry gives a name and a function
 * instead. The `import()` inside runs only when that function is called, and it yields the
 * register function without calling it, so both steps are left to the wrapper. Importing a value
 * from such a module at the top as well would load it with this list and undo the delay; an
 * `import type` would not. Calling a loader twice does no harm, since a module is evaluated once.
 */
export const services: Register[] = [
  registerDamagedFiles,
  registerAppInfoHandlers,
  registerMainWindowHandlers,
  registerClipboardHandlers,
  whenAsked('FsService', async () => (await import('./ipc/fs/fs.ts')).registerFsHandlers),
  registerPreviewHandlers,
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
  whenAsked(
    'WebSearchService',
    async () => (await import('./ipc/web-search/web-search.ts')).registerWebSearchHandlers,
  ),
  whenAsked('PictureService', async () => (await import('./ipc/pictures.ts')).registerPictureHandlers),
  whenAsked('McpService', async () => (await import('./ipc/mcp.ts')).registerMcpHandlers),
  whenAsked('OAuthCallbackServer', async () => (await import('./ipc/oauth.ts')).registerOauthHandlers),
  whenAsked('SshService', async () => (await import('./ssh/ssh.ts')).registerSshHandlers),
  whenStarted('PluginHost', async () => (await import('./bots/bots.ts')).registerBotHandlers),
  whenStarted('CronScheduler', async () => (await import('./jobs/jobs.ts')).registerJobHandlers),
  whenStarted('SkillsService', async () => (await import('./skills/skills.ts')).registerSkillHandlers),
  whenStarted('Updater', async () => (await import('./updater/updater.ts')).registerUpdateHandlers),
]
