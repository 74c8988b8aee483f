/** Model servers take the usual picture formats; any other makes them refuse the whole conversation. */
import { findPictureType, isUsualPictureType } from '#shared/picture-type.ts'
import { fittedOf } from './fitted-pictures.ts'
import type { ImageBlock, TextBlock } from './messages.ts'
import type { Refusals } from './refusals.ts'

/** What cannot go as a picture is named in a text, so that the model does not answer as if it had seen it. */
export function toSendableImage(block: ImageBlock, refused: Refusals['blocks']): ImageBlock | TextBlock {
  if (refused.has(block)) return { type: 'text', text: '[Image left out: the service does not take it]' }
  const { source } = fittedOf(block)
  if (source.type !== 'base64') return source.url ? block : { type: 'text', text: '[Image missing]' }
  const { data } = source
  if (!data) return { type: 'text', text: '[Image missing]' }
  // Some stored pictures have their type under the name that the servers use.
  const stated = source.mediaType || (source as { media_type?: string }).media_type || 'image/png'
  // Files are often named after another format than theirs, which the servers notice and refuse.
  const mediaType = findPictureType(data) ?? stated
  return isUsualPictureType(mediaType)
    ? { type: 'image', source: { type: 'base64', mediaType, data } }
    : { type: 'text', text: `[Image left out: the type ${stated} is not supported]` }
}
