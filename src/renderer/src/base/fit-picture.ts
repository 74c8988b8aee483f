/**
 * Photos and screenshots are often larger than any model sees. Some model servers refuse a conversation that holds such a
 * picture, and it then has to do without its pictures.
 */
import { drawElsewhere } from './drawing-room.ts'
import { fromBase64 } from './from-base64.ts'
import { measurePicture } from './measure-picture.ts'
import { toBase64 } from './to-base64.ts'

interface Picture {
  base64: string
  mediaType: string
}

/** Smaller files stay as they are, unless a side is too long. */
const SMALL_BYTES = 800_000
/** Some servers take 5 MB, counted in base64, which is a third longer than the file. */
const MOST_BYTES = 3_500_000
/** The first byte of each JPEG file. */
const JPEG = 0xff
/** Most models look no closer, and some servers refuse longer pictures once there are many. */
const LONGEST_SIDE = 2000

/**
 * Answers the same picture where it fits, and where the browser cannot make it smaller: the model's server may take it as it
 * is.
 */
export async function fitPicture(picture: Picture, signal: AbortSignal): Promise<Picture> {
  try {
    return (await needsDrawing(picture)) ? await makeSmaller(picture, signal) : picture
  } catch (error) {
    if (!signal.aborted) console.warn('[Pictures] A picture could not be made smaller:', error)
    return picture
  }
}

async function needsDrawing({ base64, mediaType }: Picture): Promise<boolean> {
  if ((base64.length * 3) / 4 > SMALL_BYTES) return true
  const size = await measurePicture(`data:${mediaType};base64,${base64}`)
  return size !== undefined && Math.max(size.width, size.height) > LONGEST_SIDE
}

async function makeSmaller(picture: Picture, signal: AbortSignal): Promise<Picture> {
  const bytes = fromBase64(picture.base64)
  const draw = async (type: string) => {
    const drawn = await drawElsewhere(new Blob([bytes], { type }), LONGEST_SIDE, signal)
    return drawn === 'tooLong' ? undefined : drawn
  }
  // A JPEG file does not always come with its own type.
  let drawn = await draw(bytes[0] === JPEG ? 'image/jpeg' : picture.mediaType)
  // JPEG makes a photo far smaller, but knows nothing transparent, so it is only tried when the picture is still too large.
  if (drawn && drawn.picture.size > MOST_BYTES) drawn = await draw('image/jpeg')
  // A picture of few colours may take more bytes once it was drawn anew.
  if (!drawn || (drawn.density === 1 && drawn.picture.size >= bytes.length)) return picture
  return { base64: await toBase64(drawn.picture), mediaType: drawn.picture.type }
}
