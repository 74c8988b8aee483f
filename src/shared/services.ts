/**
 * Every host service and its events. This is the table of message names: `FsService.readFile` is the
 * operation `readFile` of `FsService`, on both sides. A new service adds its contract here and its module
 * to the list in `src/main/services.ts`.
 */
import type { AgentCatalog } from './services/agents.ts'
import type { ApiProxy, ApiProxyEvents } from './services/api-proxy.ts'
import type { AppInfo } from './services/app-info.ts'
import type { PluginEvents, PluginHost } from './services/bots.ts'
import type { ClipboardService } from './services/clipboard.ts'
import type { DamagedFileEvents } from './services/damaged-files.ts'
import type { DbEvents, DbService } from './services/db.ts'
import type { DialogEvents, DialogService } from './services/dialogs.ts'
import type { FsEvents, FsService } from './services/fs.ts'
import type { CronEvents, CronScheduler } from './services/jobs.ts'
import type { ConfigStore, SettingsFile, SubAgentFile } from './services/key-value-files.ts'
import type { MainWindow, MainWindowEvents } from './services/main-window.ts'
import type { McpEvents, McpService } from './services/mcp.ts'
import type { NotifyEvents, NotifyService } from './services/notify.ts'
import type { OAuthCallbackServer, OAuthEvents } from './services/oauth.ts'
import type { PictureService } from './services/pictures.ts'
import type { PreviewEvents, PreviewService } from './services/previews.ts'
import type { ProcessEvents, ProcessManager } from './services/processes.ts'
import type { PromptLibrary } from './services/prompts.ts'
import type { SecretEvents, SecretStore } from './services/secrets.ts'
import type { ShellEvents, ShellService } from './services/shell.ts'
import type { SkillsEvents, SkillsService } from './services/skills.ts'
import type { SshEvents, SshService } from './services/ssh.ts'
import type { Updater, UpdaterEvents } from './services/updater.ts'
import type { WebSearchService } from './services/web-search.ts'

export interface Services {
  AppInfo: AppInfo
  MainWindow: MainWindow
  DialogService: DialogService
  SecretStore: SecretStore
  ApiProxy: ApiProxy
  FsService: FsService
  PreviewService: PreviewService
  PictureService: PictureService
  ShellService: ShellService
  ProcessManager: ProcessManager
  SettingsFile: SettingsFile
  SubAgentFile: SubAgentFile
  ConfigStore: ConfigStore
  DbService: DbService
  AgentCatalog: AgentCatalog
  PromptLibrary: PromptLibrary
  NotifyService: NotifyService
  ClipboardService: ClipboardService
  WebSearchService: WebSearchService
  OAuthCallbackServer: OAuthCallbackServer
  McpService: McpService
  SshService: SshService
  PluginHost: PluginHost
  CronScheduler: CronScheduler
  SkillsService: SkillsService
  Updater: Updater
}

export interface ServiceEvents {
  DamagedFiles: DamagedFileEvents
  MainWindow: MainWindowEvents
  DialogService: DialogEvents
  SecretStore: SecretEvents
  ApiProxy: ApiProxyEvents
  FsService: FsEvents
  ShellService: ShellEvents
  PreviewService: PreviewEvents
  ProcessManager: ProcessEvents
  DbService: DbEvents
  NotifyService: NotifyEvents
  OAuthCallbackServer: OAuthEvents
  McpService: McpEvents
  SshService: SshEvents
  PluginHost: PluginEvents
  CronScheduler: CronEvents
  SkillsService: SkillsEvents
  Updater: UpdaterEvents
}
