import type { Done, OrFailed } from '../answers.ts'

/**
 * Shows files from an origin of their own: they may be anybody's, and nothing in them reaches the application or an
 * address outside.
 */
export interface PreviewService {
  /**
   * Answers an address for a frame, a picture or a player, good until the page leaves or closes it. A frame has to be
   * sandboxed (`sandbox="allow-scripts"`).
   */
  open(args: PreviewRequest): OrFailed<{ address: string }>
  close(args: { address: string }): Done
}

export interface PreviewRequest {
  path: string
  /** Pictures, styles and fonts that the file refers to load from here; by default the folder it lies in. */
  folder?: string | undefined
  /** Shown in place of what the file holds, for edits that are not saved. */
  text?: string
  /** The saved connection on whose server the files lie; without one they lie on this machine. */
  connectionId?: string | undefined
}
