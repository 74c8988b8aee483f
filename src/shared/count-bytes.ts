const encoder = new TextEncoder()

/** In UTF-8. Most texts need one byte for each letter, and encoding them once more takes far longer than a look. */
export const countBytes = (text: string): number =>
  /^[\0-\x7f]*$/.test(text) ? text.length : encoder.encode(text).length
