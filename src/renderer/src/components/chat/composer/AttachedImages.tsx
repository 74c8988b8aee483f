/*
 * Shows the pictures attached to a message that is being written, each with a button to remove it,
 * and a warning below them if the answering model cannot see pictures. The list belongs to the
 * caller: a click only hands the picture and its event to `onRemove`.
 */
import { EyeOff, X } from 'lucide-react'
import type { MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import type { ImageAttachment } from '../../../lib/agent/pending-messages.ts'
import { useAnsweringModel } from '../../models/use-answering-model.ts'
import { IconButton } from '../../ui/Button.tsx'
import { Picture } from '../../ui/picture/Picture.tsx'

interface AttachedImagesProps {
  images: ImageAttachment[]
  onRemove(image: ImageAttachment, event: MouseEvent<HTMLElement>): void
}

export function AttachedImages({ images, onRemove }: AttachedImagesProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'composer' })
  const { model } = useAnsweringModel()
  // A model without a value for `supportsVision` counts as blind too, while no model at all gives
  // no warning. The id stands in for an empty name.
  const blindModel = model && !model.supportsVision ? model.name || model.id : null
  if (!images.length) return null
  return (
    <div className="composer-images">
      <ul>
        {images.map((image, index) => (
          <li key={image.id}>
            <Picture address={image.dataUrl} name={t('picture', { number: index + 1 })} />
            <IconButton
              variant="destructive"
              size="sm"
              label={t('removePicture', { number: index + 1 })}
              icon={<X />}
              onClick={(event) => onRemove(image, event)}
            />
          </li>
        ))}
      </ul>
      {blindModel && (
        <p role="status" data-tone="warning">
          <EyeOff aria-hidden />
          {t('blindModel', { model: blindModel })}
        </p>
      )}
    </div>
  )
}
