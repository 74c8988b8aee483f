import type { Done, Failed, OrFailed } from '../answers.ts'
import type { FileOperations } from './file-operations.ts'

/** The files of this machine, and the dialogs in which its user chooses among them. */
export interface FsService extends FileOperations {
  /**
   * A text, or a picture by its extension. A failure comes as the JSON text `{"error": …}` in place of the content:
   * whoever has to tell the two apart asks for `readText`.
   */
  readFile(args: { path: string; offset?: number; limit?: number }): string | ImageFile
  /** Changes arrive as `fileChanged`, until the first `unwatchFile` for this path. */
  watchFile(args: { path: string }): Done | Failed
  unwatchFile(args: { path: string }): Done
  selectFolder(): Picked
  /** `defaultPath` is the folder to start in. */
  selectFile(args?: { filters?: FileFilter[]; defaultPath?: string }): Picked
  selectSaveFile(args?: { defaultPath?: string; filters?: FileFilter[] }): Picked
  saveImage(args: {
    dataUrl: string
    defaultName: string
  }): OrFailed<{ success: true; filePath: string } | { canceled: true }>
  /** Such as "C:\\"; elsewhere "/" alone. */
  listDrives(): string[]
  listDesktopDirectories(): OrFailed<{ desktopPath: string; directories: DesktopDirectory[] }>
}

export interface FsEvents {
  fileChanged: { path: string }
}

export interface ImageFile {
  type: 'image'
  mediaType: string
  data: string
}

export interface DesktopDirectory {
  name: string
  path: string
  isDesktop: boolean
}

export interface FileFilter {
  name: string
  /** Without their dots; "*" stands for every file. */
  extensions: string[]
}

export type Picked = { path: string; canceled?: undefined } | { canceled: true; path?: undefined }
