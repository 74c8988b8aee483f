import type { Done, Failed, OrFailed } from '../answers.ts'

/**
 * What can be asked about the files of a session, on this machine or on another one: `Place` says which, where a
 * service reaches several. Every failure comes as a value, with the system's `code` for it, such as ENOENT.
 */
export interface FileOperations<Place = unknown> {
  /**
   * The whole text; with `offset` (from 1) or `limit` those lines, each behind its number and a tab. Fails with the code
   * EFBIG when that would be more bytes than `most`. With `anyEncoding`, here and in `writeFile`, a text from before Unicode
   * is read, and written back, in its own encoding; without it, U+FFFD stands for its characters.
   *
   * `realPath`, here and below, is where the path led when the caller checked it. Whatever has become of the links
   * meanwhile, the file there is read or written, or this fails with the code MOVED.
   */
  readText(
    args: Place & {
      path: string
      realPath?: string
      offset?: number
      limit?: number
      most?: number
      anyEncoding?: boolean
    },
  ): OrFailed<{ content: string }>
  /**
   * With `replaces`, the SHA-256 of a text in hexadecimal digits (of a long one those of its pieces, one behind the
   * other), the file must still hold that text, or not exist; else this fails with the code CHANGED. With `keeps`,
   * that many letters at the start and the end of that text stay around `content`, and the file has to exist. With
   * `isNew`, here and below, nothing of this name may exist yet, or it fails with the code EEXIST.
   */
  writeFile(
    args: Place & {
      path: string
      realPath?: string
      content: string
      replaces?: string
      keeps?: { start: number; end: number }
      isNew?: boolean
      anyEncoding?: boolean
    },
  ): Done | Failed
  /** Base64, here and below. */
  readFileBinary(args: Place & { path: string; realPath?: string }): OrFailed<{ data: string }>
  writeFileBinary(args: Place & { path: string; data: string }): Done | Failed
  /**
   * The text of a document, be it a Word file, a workbook or text already; anything else fails with the code NOT_TEXT.
   * A Word file comes plain, or in the form that is asked for: Markdown keeps its headings, lists and tables, HTML also
   * the pictures, in markup that is as harmless as whoever wrote the file. Of a workbook each sheet comes as CSV. A PDF is read
   * only where its pages are asked for.
   */
  readDocument(
    args: Place & { path: string; realPath?: string; as?: DocumentForm },
  ): OrFailed<{ content: string; name: string }>
  /**
   * A link is a file, or with `followsLinks` what it leads to. With `most`, a large folder of a server comes in parts,
   * in no order: as long as one says `hasMore`, the next begins `from` as many entries as are there already.
   */
  listDir(
    args: Place & { path: string; followsLinks?: boolean; from?: number; most?: number },
  ): OrFailed<PackedFolder & { hasMore?: boolean }>
  makeDir(args: Place & { path: string; isNew?: boolean }): Done | Failed
  /** Deletes a link itself, and not what it leads to. */
  deletePath(args: Place & { path: string }): Done | Failed
  /** Never in the place of something else: that fails with the code EEXIST. */
  movePath(args: Place & { from: string; to: string }): Done | Failed
  /** Where the path leads once all links are followed, also when nothing exists there yet. */
  realPath(args: Place & { path: string }): OrFailed<{ path: string }>
  /**
   * Like `grepFiles`, fails when there is no such folder, and answers paths that start from it. The folders in `closed`,
   * given from the root, are not searched; servers have none. After `limitMs` a search ends with what it has found, or
   * fails.
   */
  globFiles(
    args: Place & { pattern: string; path?: string; closed?: string[]; limitMs?: number },
  ): OrFailed<GlobAnswer>
  grepFiles(
    args: Place & {
      pattern: string
      path?: string
      include?: string
      closed?: string[]
      limitMs?: number
    },
  ): OrFailed<GrepAnswer>
}

export type DocumentForm = 'text' | 'markdown' | 'html' | 'pages'

export interface DirEntry {
  name: string
  type: 'directory' | 'file'
  path: string
}

/** For `unpackFolder`. */
export interface PackedFolder {
  /** What stands before each name in the entry's path. */
  start: string
  /** All names, each behind a letter for its type, with a sign between them that no name can hold. */
  names: string
}

export interface GlobAnswer {
  paths: string[]
  /** Folders into which nobody has looked, although something wanted could lie there. */
  notSearched: string[]
}

export interface GrepAnswer extends GrepRest {
  /** At most 100. */
  results: GrepMatch[]
  truncated: boolean
  searchTime: number
  /**
   * Whether files in other encodings than UTF-8 were left out. Servers leave them out when the pattern has other letters
   * than English ones.
   */
  onlyUtf8?: boolean
}

/** What a search tells besides the lines that it has found. */
export interface GrepRest {
  /** Whether the time was over before all was looked at, be it only to count. */
  timedOut: boolean
  /** As for `GlobAnswer`. */
  notSearched: string[]
  /** Word and Excel files, PDF and their like, which were not searched since they are no plain text. */
  documents: string[]
  tooLarge: string[]
  /** How many lines fit that are not among the results, as far as a short time allows. */
  more: { file: string; lines: number }[]
}

export interface GrepMatch {
  /** Empty when `path` is the file itself. */
  file: string
  line: number
  text: string
}
