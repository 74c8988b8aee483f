import { ImagePlus } from 'lucide-react'
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../ui/Button.tsx'
import { ACCEPTED_IMAGE_TYPES } from './image-attachments.ts'

export function AttachButton({ onImages }: { onImages(files: File[]): void }) {
  const { t } = useTranslation('chat', { keyPrefix: 'input' })
  const picker = useRef<HTMLInputElement>(null)
  return (
    <>
      <IconButton icon={<ImagePlus />} label={t('attachImages')} onClick={() => picker.current?.click()} />
      <input
        ref={picker}
        type="file"
        hidden
        multiple
        accept={ACCEPTED_IMAGE_TYPES.join(',')}
        onChange={({ target }) => {
          onImages([...(target.files ?? [])])
          // Without this, choosing the same picture again would be no change, and `onChange` would not be called.
          target.value = ''
        }}
      />
    </>
  )
}
