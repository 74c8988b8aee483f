/**
 * Skills: folders with a text that agents obey, and scripts that they run. A skill's name is that of its folder. Whatever
 * is installed from elsewhere is first put aside, scanned and shown, and exactly that copy is installed.
 */
import type { Done, Failed, OrFailed } from '../answers.ts'

export interface SkillForAgent {
  content: string
  workingDirectory: string
  node: string
  /** Absent where the system has letters for every language. */
  fonts: string | undefined
}

export interface SkillsService {
  createSkill(args: { name: string; description?: string; content?: string }): Done | Failed
  listSkills(): OrFailed<SkillInfo[]>
  /** For an agent: the text without its head, and where to find its scripts, the program that runs those for Node, and fonts. */
  loadSkill(args: { name: string }): OrFailed<SkillForAgent>
  /** The whole `SKILL.md`. */
  readSkill(args: { name: string }): OrFailed<{ content: string }>
  listSkillFiles(args: { name: string }): OrFailed<{ files: SkillFileEntry[] }>
  saveSkill(args: { name: string; content: string }): Done | Failed
  deleteSkill(args: { name: string }): Done | Failed
  openSkillFolder(args: { name: string }): Done | Failed

  /**
   * Looks through a copy of the folder, which is put aside for that. A copy that was put aside already is taken as it is.
   */
  scanSkill(args: { sourcePath: string }): OrFailed<SkillScanResult>
  /** Puts a skill from elsewhere aside. */
  downloadRemoteSkill(args: RemoteSkill): OrFailed<{ tempPath: string }>
  /**
   * Installs what was put aside and scanned. Only with `replaces` it takes the place of an installed skill of its name;
   * files that are never published stay there.
   */
  addFromFolder(args: { sourcePath: string; replaces?: boolean }): OrFailed<{ success: true; name: string }>
  /** Deletes what was put aside. */
  cleanupTemp(args: { tempPath: string }): Done | Failed

  /** Here and below, a failure with the code "NO_SERVER" says that the settings name no skills server. */
  listMarketSkills(args: {
    /** Without it, what others have published on the skills server. */
    provider?: 'skillsmp'
    offset?: number
    limit?: number
    query?: string
    apiKey?: string
    /** The pages before came from the catalogue that the application brings along. */
    isOffline?: boolean
  }): OrFailed<MarketPage>
  checkSyncStatus(args: { name: string }): OrFailed<{ status: SkillSyncStatus }>
  /** Skills whose state could not be found out are missing. */
  checkAllSyncStatus(): OrFailed<{ states: Record<string, SkillSyncStatus> }>
  /** What publishing would send, and what it leaves out. */
  listPublished(args: { name: string }): OrFailed<{ files: SkillFileEntry[]; leftOut: string[] }>
  publishToMarket(args: { name: string; token: string; userId?: string }): OrFailed<Done> | PublishConflict
  listMarketVersions(args: { name: string }): OrFailed<{ versions: SkillVersion[] }>
  downloadMarketVersion(args: { name: string; version: number }): OrFailed<{ files: SkillFile[] }>
}

export interface SkillsEvents {
  /** Skills were added or removed, or something in the folder of one has changed, such as its text. */
  skillsChanged: null
}

/** The `code` of a failure that the page explains in its own language. */
export type SkillFailureCode =
  | 'NO_SERVER'
  | 'TIMEOUT'
  | 'UNREACHABLE'
  | 'KEY_REFUSED'
  | 'TOO_MANY_REQUESTS'
  | 'NO_SKILL_FILE'
  | 'TOO_LARGE'
  | 'INCOMPLETE'
  | 'TAKEN'
  | 'UNSAFE'
  | 'MISSING'
  | 'CHANGED'

export interface SkillInfo {
  name: string
  description: string
  /** It came with the application. */
  isBuiltIn: boolean
}

export interface SkillFileEntry {
  /** Within the skill, with "/" between the folders. */
  name: string
  size: number
  /** The ending in lower case with its dot, or "unknown". */
  type: string
}

export interface SkillFile {
  path: string
  content: string
}

export type RemoteSkill =
  /** From the skills server: the newest version, unless one is named. */
  | { name: string; provider?: undefined; version?: number }
  /** From the repository that the public skills directory names. */
  | {
      name: string
      provider: 'skillsmp'
      owner: string
      repo: string
      github: string
      sourcePath?: string | undefined
    }

export interface SkillScanResult {
  name: string
  description: string
  /** The copy that was looked through. */
  tempPath: string
  files: SkillFileEntry[]
  risks: SkillRisk[]
  skillMdContent: string
  /** Everything in it that is a text, for a closer review. */
  texts: SkillFile[]
  /** What neither the scan nor a model can read. */
  unread: string[]
  /** An installed skill has its name. */
  isInstalled: boolean
}

export interface SkillRisk {
  severity: 'danger' | 'warning' | 'safe'
  category: string
  /** Words of whoever found it, or a key of the page's texts for findings. */
  detail: string
  file: string
  line?: number | undefined
  /** How many more places have the same risk. */
  more?: number | undefined
}

export interface MarketSkill {
  id: string
  name: string
  owner: string
  repo: string
  /** Its rank in the public skills directory; 0 when it has none. */
  rank: number
  stars?: number | undefined
  /** 0 when nobody counts them. */
  downloads: number
  github: string
  description?: string | undefined
  source_path?: string | undefined
}

export interface MarketPage {
  /** Over all pages. */
  total: number
  skills: MarketSkill[]
  /**
   * Set when these are the skills that come with the application, with the reason; its `error` is empty when the public
   * skills directory was not even asked.
   */
  offline?: Pick<Failed, 'error' | 'code'> | undefined
}

export interface SkillVersion {
  version: number
  description: string
  created_at: string
  created_by: string
}

export type SkillSyncStatus = 'unpublished' | 'local_modified' | 'remote_updated' | 'synced'

export interface PublishConflict extends Failed {
  code: 'CONFLICT'
  remote_updated_at?: string
  local_modified_at?: string
}
