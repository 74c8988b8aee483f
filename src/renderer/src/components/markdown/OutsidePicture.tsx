/*
 * Shows a line with a button in place of a picture, and counts the clicks on it: the count decides
 * whether `useOutsidePicture` gets the address, and the source or error that it answers decides
 * what is drawn.
 */
import { ImageDown, ImageIcon } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useOutsidePicture } from '../../hooks/use-outside-picture.ts'
import { Button } from '../ui/Button.tsx'
import { Picture } from '../ui/picture/Picture.tsx'

/** A picture from outside loads only when the user asks for it: its address alone can carry away what the model has read. */
export function OutsidePicture({ address, name }: { address: string; name: string }) {
  const { t } = useTranslation('chat')
  const [attempt, setAttempt] = useState(0)
  // While the count is 0, the hook gets no address. A click after an error raises it from 1 to 2,
  // so the hook sees a new attempt though the address is the same.
  const { source, error } = useOutsidePicture(attempt ? address : undefined, attempt)
  if (source) return <Picture address={source} name={name} title={address} />
  return (
    <span className="ui-picture-line">
      <ImageIcon aria-hidden />
      <span className="truncate">{name}</span>
      <Button
        size="sm"
        icon={<ImageDown aria-hidden />}
        title={address}
        busy={attempt > 0 && error === undefined}
        onClick={() => setAttempt(attempt + 1)}
      >
        {t('answer.loadPicture', { host: new URL(address).host })}
      </Button>
      {error !== undefined && (
        <span role="alert" className="w-full text-danger">
          {t('answer.pictureFailed', { error })}
        </span>
      )}
    </span>
  )
}
