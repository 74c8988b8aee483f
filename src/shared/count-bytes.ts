const encoder = new TextEncoder()

/** The length of a text in UTF-8. Most texts are plain ASCII, and finding that out is far faster than encoding them. */
export const countBytes = (text: string): number =>
  /^[\0-\x7f]*$/.test(text) ? text.length : encoder.encode(text).length
