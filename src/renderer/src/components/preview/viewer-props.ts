import type { ViewMode } from '../../stores/ui/preview.ts'
import type { FileText } from './file-text.ts'

/** One viewer lives as long as its file is shown; another file gets a new one. */
export interface ViewerProps {
  /** The path as it was opened, on this machine or on the server of `sshConnectionId`. */
  filePath: string
  sshConnectionId?: string | undefined
  /** The file's text as the user left it; empty for a viewer that reads the bytes by itself. */
  content: FileText
  /** Takes the whole new text after each edit. Without it the text must not be changed. */
  onContentChange?: ((text: FileText) => void) | undefined
  viewMode: ViewMode
  /** Grows whenever the user wants the file to be read again, and for viewers of bytes when it has changed on disk. */
  version: number
  /** What a viewer of bytes last gave to `onBytesChange` for this file, until it is saved or discarded. */
  changedBytes?: ChangedBytes | undefined
  /** The panel marks the file as modified, and saves it with the result of `build`. */
  onBytesChange(changed: ChangedBytes): void
}

/** The unsaved changes to a file that is no text. They outlive the viewer that has made them. */
export interface ChangedBytes {
  /** The whole file in base64. */
  build(): Promise<string>
  /** Whatever the viewer needs to show the changes when the file is opened again. */
  state: unknown
}
