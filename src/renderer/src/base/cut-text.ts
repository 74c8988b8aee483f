/** The end of a text that was cut. */
export const CUT_NOTE = /\n\.\.\. \[truncated, \d+ chars total\]$/

/** For models and for what is kept of their work. */
export const cutText = (text: string, limit: number) =>
  text.length > limit ? `${beginningOf(text, limit)}\n... [truncated, ${text.length} chars total]` : text

/** For people. */
export const shortenText = (text: string, limit: number) =>
  text.length > limit ? `${beginningOf(text, limit)}…` : text

/** Never half an emoji, which some model servers refuse. */
export const beginningOf = (text: string, length: number) =>
  text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')
