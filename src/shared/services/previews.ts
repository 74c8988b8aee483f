import type { Done, OrFailed } from '../answers.ts'

/**
 * Shows files from a site of their own: they may be anybody's, and nothing in them reaches the application or an
 * address outside.
 */
export interface PreviewService {
  /**
   * Answers an address for a frame, a picture or a player, good until the page leaves or closes it. A frame has to be
   * sandboxed (`sandbox="allow-scripts allow-forms"`).
   */
  open(args: PreviewRequest): OrFailed<{ address: string }>
  close(args: { address: string }): Done
  /**
   * Fetches what `missing` has named, with all that it loads in turn: call this only when the user has agreed to it. The
   * frame has to load its page again.
   */
  loadMissing(args: { address: string }): OrFailed<Done>
  /** `null` when the user has cancelled. */
  answer(args: { address: string; value: string | null }): Done
}

export interface PreviewEvents {
  /** What the page's files load from outside, and what is not there. */
  missing: { address: string; files: string[] }
  /** A file beside the page that it has loaded, and whose changes it does not see by itself. */
  used: { address: string; path: string }
  /** The page stands still until it gets an answer. */
  question: { address: string; question: PageQuestion }
}

export interface PreviewRequest {
  path: string
  /** Whatever the file refers to loads from here; by default from the folder it lies in. */
  folder?: string | undefined
  /** Shown in place of what the file holds, for edits that are not saved. */
  text?: string
  /** The saved connection on whose server the files lie; without one they lie on this machine. */
  connectionId?: string | undefined
}

export interface PageQuestion {
  /** `leave`: the page leads to the address in `text`. */
  kind: 'alert' | 'confirm' | 'prompt' | 'leave'
  text: string
  /** What stands in the field of a prompt. */
  value: string
}
