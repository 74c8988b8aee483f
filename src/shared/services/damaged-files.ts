/** Nothing is thrown away: a file that cannot be read any more is kept under another name, and the user is told. */
export interface DamagedFileEvents {
  setAside: DamagedFile
}

export interface DamagedFile {
  /** "conversations" were rescued as far as they could be read; "settings" begin anew. */
  content: 'conversations' | 'settings'
  /** Where the damaged file is now. */
  keptAs: string
}
