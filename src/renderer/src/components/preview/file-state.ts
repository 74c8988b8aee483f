/**
 * The state of a file that is shown and perhaps edited, and how it changes when something happens to the file on disk or in
 * the window.
 */
import { type FileText, isSameText } from './file-text.ts'
import type { ChangedBytes } from './viewer-props.ts'

export interface FileState {
  /** What is shown: the file's text, or what the user has made of it. */
  text: FileText
  /** The text on disk when it was last read or saved; undefined until the file has been read. */
  saved?: string | undefined
  isModified: boolean
  /** Somebody else has changed the file since the user began to. */
  isChangedOutside: boolean
  /** Saving the text would lose some of what the file holds. */
  isReadOnly: boolean
  /** Undefined for UTF-8. */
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
  /** `text` and `changedBytes` are what was written. The user may have changed more by now. */
  | { type: 'saved'; text: FileText; changedBytes: ChangedBytes | undefined }

export const UNREAD: FileState = {
  text: '',
  isModified: false,
  isChangedOutside: false,
  isReadOnly: false,
  isReading: false,
  version: 0,
}

/** In letters. Comparing longer texts with each key would hold up the typing. */
const LONGEST_COMPARED = 1024 * 1024

/** A file whose changes have all been taken back counts as unmodified again. */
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
      // A new `version` also reloads an HTML page whose own text is the same, since the files that it uses may have changed.
      if (event.isWanted) return { ...read, ...AS_ON_DISK, text, version: file.version + 1 }
      if (!file.isModified || isSameText(text, file.text)) return { ...read, ...AS_ON_DISK, text }
      // The user's edits stay, even when somebody else has changed the file.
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
