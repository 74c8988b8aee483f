/**
 * What operations answer that can fail in the course of things: a file is missing, a server says no. Whoever
 * asks looks at `answer.error`, whatever else the answer would hold.
 */
export type OrFailed<Result> = (Result & { error?: undefined }) | Failed

export interface Failed {
  success?: false
  error: string
  /** The system's own name for it, such as ENOENT, where the caller tells them apart. */
  code?: string
  /** From these, the page makes a text in the user's language: `reason` names it, and the other fields fill it in. */
  words?: FailureWords | undefined
}

export interface FailureWords {
  reason: string
  [value: string]: string | number
}

/** The result of an operation that only has to succeed. */
export interface Done {
  success: true
  error?: undefined
}
