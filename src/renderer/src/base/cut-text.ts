/** The end of a text that was cut. */
export const CUT_NOTE = /\n\.\.\. \[truncated, \d+ chars total\]$/

/** Cuts a text for models, or for what is kept of their work. */
export const cutText = (text: string, limit: number) =>
  text.length > limit ? `${beginningOf(text, limit)}\n... [truncated, ${text.length} chars total]` : text

/** Cuts a text for people. */
export const shortenText = (text: string, limit: number) =>
  text.length > limit ? `${beginningOf(text, limit)}…` : text

/** Never ends in half an emoji, which some model servers refuse. */
export const beginningOf = (text: string, length: number) =>
  text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')
