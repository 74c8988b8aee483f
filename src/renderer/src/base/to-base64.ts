/** Done by the browser: converting a photo letter by letter would hold up the window. */
export async function toBase64(blob: Blob): Promise<string> {
  const reader = new FileReader()
  const read = new Promise((resolve, reject) => {
    reader.onload = resolve
    reader.onerror = () => reject(reader.error)
  })
  reader.readAsDataURL(blob)
  await read
  const address = String(reader.result)
  return address.slice(address.indexOf(',') + 1)
}
