/** The browser reads a picture's size without decoding the rest of it. */
export function measurePicture(address: string): Promise<{ width: number; height: number } | undefined> {
  const image = new Image()
  return new Promise((resolve) => {
    image.onload = () => resolve({ width: image.naturalWidth, height: image.naturalHeight })
    image.onerror = () => resolve(undefined)
    image.src = address
  })
}
