/**
 * Copies the bytes in a plain loop: `Uint8Array.from` with a function for each letter would hold up the window for a second
 * at a photo.
 */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  for (let index = 0; index < letters.length; index++) bytes[index] = letters.charCodeAt(index)
  return bytes
}
