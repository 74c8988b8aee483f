/** The conversation keeps its pictures as they are, so that its user can look closely. Models get them as large as they see them. */
import { fitPicture } from '../fit-picture.ts'
import { findPictures, type ImageBlock, type UnifiedMessage } from './messages.ts'

const fitted = new WeakMap<ImageBlock, ImageBlock>()

export const fittedOf = (picture: ImageBlock): ImageBlock => fitted.get(picture) ?? picture

export async function fitPictures(messages: UnifiedMessage[], signal: AbortSignal): Promise<void> {
  for (const picture of findPictures(messages)) {
    const { source } = picture
    if (source.type !== 'base64' || !source.data || fitted.has(picture)) continue
    const whole = { base64: source.data, mediaType: source.mediaType }
    const fitting = await fitPicture(whole, signal)
    if (signal.aborted) return
    const { base64, mediaType } = fitting
    const smaller: ImageBlock = { type: 'image', source: { type: 'base64', mediaType, data: base64 } }
    fitted.set(picture, fitting === whole ? picture : smaller)
  }
}
