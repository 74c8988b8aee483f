/*
 * Draws a button for each picture and a single dialog that they share. A click puts the address of
 * its picture into `enlarged`, which both opens the dialog and tells it what to show; closing sets
 * it back to undefined.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ImageBlock } from '../../../base/api/messages.ts'
import { Dialog } from '../../ui/Dialog.tsx'
import { Picture } from '../../ui/picture/Picture.tsx'

/** The pictures of a message, small; each opens in a larger view. */
export function MessagePictures({ pictures }: { pictures: ImageBlock[] }) {
  const { t } = useTranslation('chat')
  const [enlarged, setEnlarged] = useState<string>()
  // Stands after the hooks, since React needs the same hooks to run at every drawing.
  if (!pictures.length) return null
  return (
    <div className="message-pictures">
      {pictures.map((picture, index) => {
        const address = addressOf(picture)
        return (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: the pictures of a message do not change
            key={index}
            type="button"
            aria-label={t('userMessage.imagePreview')}
            disabled={!address}
            onClick={() => setEnlarged(address)}
          >
            <Picture address={address} name="" />
          </button>
        )
      })}
      <Dialog
        open={enlarged !== undefined}
        onOpenChange={() => setEnlarged(undefined)}
        title={t('userMessage.imagePreview')}
        size="xl"
      >
        <div className="enlarged-picture">
          <Picture address={enlarged} name={t('userMessage.imagePreview')} />
        </div>
      </Dialog>
    </div>
  )
}

/**
 * Type "image/jpeg" with data "AAAA" gives "data:image/jpeg;base64,AAAA"; an empty type counts as
 * PNG. A missing url becomes an empty string, which disables the button.
 */
function addressOf({ source }: ImageBlock): string {
  if (source.type === 'base64') return `data:${source.mediaType || 'image/png'};base64,${source.data}`
  return source.url ?? ''
}
