/**
 * How many milliseconds of sound an Ogg file with Opus in it holds, which is how platforms record voices, in all its channels
 * together. They are counted piece by piece: what a file says of itself may be a lie, and a few megabytes of silence fill all
 * memory once they are decoded. Undefined for every other file.
 */
export function countOpusMs(bytes: Uint8Array): number | undefined {
  const begins = (at: number, letters: string) =>
    [...letters].every((letter, index) => bytes[at + index] === letter.charCodeAt(0))
  if (!begins(28, 'OpusHead')) return undefined
  let ms = 0
  let isNewPacket = true
  let page = 0
  while (begins(page, 'OggS')) {
    const sizes = bytes.subarray(page + 27, page + 27 + (bytes[page + 26] ?? 0))
    page += 27 + sizes.length
    for (const size of sizes) {
      if (isNewPacket && !begins(page, 'Opus')) ms += msOf(bytes[page] ?? 0, bytes[page + 1] ?? 0)
      // A packet goes on after each piece of full size.
      isNewPacket = size < 255
      page += size
    }
  }
  const channels = bytes[37] ?? 1
  return page === bytes.length ? ms * channels : undefined
}

/** By the first two bytes of a packet: how long its frames are, and how many there are. */
function msOf(first: number, second: number): number {
  const kind = first >> 3
  const frameMs =
    kind < 12 ? [10, 20, 40, 60][kind % 4] : kind < 16 ? [10, 20][kind % 2] : [2.5, 5, 10, 20][kind % 4]
  const frames = [1, 2, 2, second & 63][first & 3]
  return (frameMs ?? 0) * (frames ?? 0)
}
