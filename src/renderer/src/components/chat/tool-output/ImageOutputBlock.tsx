/*
 * Draws each image block of a tool's result on a plate of its own, and passes over blocks of other
 * kinds. Images that come as data are turned into a data address, the others are loaded from their
 * own.
 */
import { Image } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { ImageBlock, ToolResultContent } from '../../../base/api/messages.ts'
import { AnswerPicture } from '../../markdown/AnswerPicture.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { Picture } from '../../ui/picture/Picture.tsx'

/** The pictures that a tool has given. */
export function ImageOutputBlock({ output }: { output: ToolResultContent }) {
  // A result that is mere text has no blocks to look through.
  if (typeof output === 'string') return null
  const images = output.filter((block) => block.type === 'image')
  // biome-ignore lint/suspicious/noArrayIndexKey: a result never changes
  return images.map((image, index) => <OutputImage key={index} source={image.source} />)
}

function OutputImage({ source }: Pick<ImageBlock, 'source'>) {
  const { t } = useTranslation('chat')
  // An empty media type counts as PNG too. It is used twice, in the data address and beside the
  // title, where an image with a URL shows none.
  const mediaType = source.type === 'base64' ? source.mediaType || 'image/png' : undefined
  return (
    <Plate icon={<Image aria-hidden />} title={t('toolCall.image')} facts={mediaType}>
      <div className="output-image">
        {source.type === 'base64' ? (
          <Picture address={`data:${mediaType};base64,${source.data}`} name={t('toolCall.toolOutput')} />
        ) : (
          <AnswerPicture address={source.url} description={t('toolCall.toolOutput')} />
        )}
      </div>
    </Plate>
  )
}
