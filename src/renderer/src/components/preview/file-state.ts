/** How a file that is shown, and perhaps edited, goes on when something happens to it on either side. */
import { type FileText, isSameText } from './file-text.ts'
import type { ChangedBytes } from './viewer-props.ts'

export interface FileState {
  /** What is shown: the file's text, or what the user has made of it. */
  text: FileText
  /** What the disk held when it was last heard of; undefined until the file has been read. */
  saved?: string | undefined
  isModified: boolean
  /** Somebody else has changed the file since the user began to. */
  isChangedOutside: boolean
  /** It could not be saved without losing some of it. */
  isReadOnly: boolean
  /** When it is not UTF-8. */
  encoding?: string | undefined
  isReading: boolean
  error?: string | undefined
  errorCode?: string | undefined
  changedBytes?: ChangedBytes | undefined
  version: number
}

export type FileEvent =
  | { type: 'reading' }
  | { type: 'failed'; error: string; code?: string | undefined }
  /** `isWanted`: the user has asked for what is on disk, in place of their own edits. */
  | { type: 'read'; text: string; isReadOnly: boolean; encoding?: string; isWanted: boolean }
  | { type: 'bytesRead'; hasChanged: boolean; isWanted: boolean }
  | { type: 'edited'; text: FileText }
  | { type: 'bytesEdited'; changed: ChangedBytes }
  | { type: 'discarded' }
  /** What was written, which may be older by now than what is shown. */
  | { type: 'saved'; text: FileText; changedBytes: ChangedBytes | undefined }

export const UNREAD: FileState = {
  text: '',
  isModified: false,
  isChangedOutside: false,
  isReadOnly: false,
  isReading: false,
  version: 0,
}

/** Longer ones would hold up whoever types. */
const LONGEST_COMPARED = 1024 * 1024

/** So it is again once all changes are taken back. */
const isAsSaved = (text: FileText, { saved }: FileState) =>
  text.length === saved?.length && text.length <= LONGEST_COMPARED && isSameText(text, saved)

const AS_ON_DISK = { isModified: false, isChangedOutside: false, changedBytes: undefined }

export function nextFileState(file: FileState, event: FileEvent): FileState {
  switch (event.type) {
    case 'reading':
      return { ...file, isReading: true }
    case 'failed':
      return { ...file, isReading: false, error: event.error, errorCode: event.code }
    case 'read': {
      const { text, isReadOnly, encoding } = event
      const read = { ...file, isReading: false, error: undefined, saved: text, isReadOnly, encoding }
      // A page that is shown begins anew, though its own text may be the same: it has other files as well.
      if (event.isWanted) return { ...read, ...AS_ON_DISK, text, version: file.version + 1 }
      if (!file.isModified || isSameText(text, file.text)) return { ...read, ...AS_ON_DISK, text }
      // What the user types is theirs, whoever else writes.
      return { ...read, isChangedOutside: file.isChangedOutside || text !== file.saved }
    }
    case 'bytesRead': {
      const read = { ...file, isReading: false, error: undefined }
      if (event.isWanted || !file.version) return { ...read, ...AS_ON_DISK, version: file.version + 1 }
      if (!event.hasChanged) return read
      return file.isModified ? { ...read, isChangedOutside: true } : { ...read, version: file.version + 1 }
    }
    case 'edited': {
      const { text } = event
      if (text === file.text) return file
      return isAsSaved(text, file) ? { ...file, ...AS_ON_DISK, text } : { ...file, text, isModified: true }
    }
    case 'bytesEdited':
      return { ...file, changedBytes: event.changed, isModified: true }
    case 'discarded':
      return { ...file, ...AS_ON_DISK, text: file.saved ?? '', version: file.version + 1 }
    case 'saved': {
      const isModified = event.text !== file.text || event.changedBytes !== file.changedBytes
      const changedBytes = isModified ? file.changedBytes : undefined
      return {
        ...file,
        saved: String(event.text),
        isModified,
        changedBytes,
        isChangedOutside: false,
        error: undefined,
      }
    }
  }
}
