import type { Done, Failed, OrFailed } from '../answers.ts'

export interface FsService {
  /** A text, or a picture by its extension. A failure comes as the JSON text `{"error": …}` in place of the content. */
  readFile(args: { path: string; offset?: number; limit?: number }): string | ImageFile
  writeFile(args: { path: string; content: string }): Done | Failed
  readFileBinary(args: { path: string }): OrFailed<{ data: string }>
  writeFileBinary(args: { path: string; data: string }): Done | Failed
  listDir(args: { path: string }): OrFailed<DirEntry[]>
  makeDir(args: { path: string }): Done | Failed
  deletePath(args: { path: string }): Done | Failed
  movePath(args: { from: string; to: string }): Done | Failed
  selectFolder(): Picked
  selectFile(args?: { filters?: FileFilter[] }): Picked
  selectSaveFile(args?: { defaultPath?: string; filters?: FileFilter[] }): Picked
  saveImage(args: {
    dataUrl: string
    defaultName: string
  }): OrFailed<{ success: true; filePath: string } | { canceled: true }>
  listDesktopDirectories(): OrFailed<{ desktopPath: string; directories: DesktopDirectory[] }>
  globFiles(args: { pattern: string; path?: string }): OrFailed<string[]>
  grepFiles(args: { pattern: string; path?: string; include?: string }): OrFailed<GrepAnswer>
  watchFile(args: { path: string }): Done | Failed
  unwatchFile(args: { path: string }): Done
  readDocument(args: { path: string }): OrFailed<{ content: string; name: string }>
}

export interface FsEvents {
  fileChanged: { path: string }
}

export interface ImageFile {
  type: 'image'
  mediaType: string
  data: string
}

export interface DirEntry {
  name: string
  type: 'directory' | 'file'
  path: string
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

export interface GrepAnswer {
  results: GrepMatch[]
  truncated: boolean
  timedOut: boolean
  searchTime: number
}

export interface GrepMatch {
  file: string
  line: number
  text: string
}
