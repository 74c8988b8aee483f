/**
 * People send photos as their phones take them. Some model servers refuse a conversation with a large one, and from then on
 * see no picture of it at all.
 */
import type { PluginImage } from '#shared/services/bots.ts'
import { drawElsewhere } from '../../base/drawing-room.ts'
import { toBase64 } from '../../base/to-base64.ts'

/** In base64. Smaller ones go as they are. */
const SMALL = 1024 * 1024
/** No model looks closer. */
const LONGEST_SIDE = 2000

export async function fitPictures(images: PluginImage[], signal: AbortSignal): Promise<PluginImage[]> {
  const fitting: PluginImage[] = []
  for (const image of images)
    fitting.push(image.base64.length > SMALL ? await makeSmaller(image, signal) : image)
  return fitting
}

async function makeSmaller(image: PluginImage, signal: AbortSignal): Promise<PluginImage> {
  const { base64, mediaType } = image
  try {
    const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
    const drawn = await drawElsewhere(new Blob([bytes], { type: mediaType }), LONGEST_SIDE, signal)
    if (!drawn || drawn === 'tooLong') return image
    const { picture } = drawn
    return picture.size < bytes.length ? { base64: await toBase64(picture), mediaType: picture.type } : image
  } catch (error) {
    // Its model's server may take it as it is.
    if (!signal.aborted) console.warn('[PluginAutoReply] A picture could not be made smaller:', error)
    return image
  }
}
