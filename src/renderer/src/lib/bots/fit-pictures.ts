/**
 * People send photos as their phones take them. Some model servers refuse a conversation with a large one, and from then on
 * see no picture of it at all.
 */
import type { PluginImage } from '#shared/services/bots.ts'
import { drawElsewhere } from '../../base/drawing-room.ts'
import { fromBase64 } from '../../base/from-base64.ts'
import { toBase64 } from '../../base/to-base64.ts'

/** Smaller ones go as they are. */
const SMALL_BYTES = 800_000
/** In base64 it is a third more, and some take 5 MB. */
const MOST_BYTES = 3_500_000
/** Such a file begins with it. */
const JPEG = 0xff
/** No model looks closer. */
const LONGEST_SIDE = 2000

export async function fitPictures(images: PluginImage[], signal: AbortSignal): Promise<PluginImage[]> {
  const fitting: PluginImage[] = []
  for (const image of images) {
    const bytes = fromBase64(image.base64)
    const smaller = bytes.length > SMALL_BYTES && (await makeSmaller(bytes, image.mediaType, signal))
    fitting.push(smaller || image)
  }
  return fitting
}

/** Undefined where the browser cannot: the model's server may take it as it is. */
async function makeSmaller(
  bytes: Uint8Array<ArrayBuffer>,
  mediaType: string,
  signal: AbortSignal,
): Promise<PluginImage | undefined> {
  const draw = async (type: string) => {
    const drawn = await drawElsewhere(new Blob([bytes], { type }), LONGEST_SIDE, signal)
    return drawn === 'tooLong' ? undefined : drawn?.picture
  }
  try {
    // Not every platform tells what it is.
    let picture = await draw(bytes[0] === JPEG ? 'image/jpeg' : mediaType)
    // A photo is far smaller as JPEG, which knows nothing transparent.
    if (picture && picture.size > MOST_BYTES) picture = await draw('image/jpeg')
    if (!picture || picture.size >= bytes.length) return undefined
    return { base64: await toBase64(picture), mediaType: picture.type }
  } catch (error) {
    if (!signal.aborted) console.warn('[PluginAutoReply] A picture could not be made smaller:', error)
    return undefined
  }
}
