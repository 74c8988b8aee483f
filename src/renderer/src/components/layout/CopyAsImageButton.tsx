/*
 * A button that copies the conversation as an image, and shows that it is busy meanwhile.
 */
import { Image } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useChatStore } from '../../stores/chat-store.ts'
import { copyAsImage } from '../chat/picture/copy-as-image.ts'
import { IconButton } from '../ui/Button.tsx'

export function CopyAsImageButton() {
  const { t } = useTranslation('layout')
  // Any streaming answer disables the button, whichever session it belongs to.
  const isStreaming = useChatStore((state) => state.streamingMessageId !== null)
  const [isCapturing, setCapturing] = useState(false)

  const copy = async () => {
    // Set before the wait, so that label and busy state change while the image is made.
    setCapturing(true)
    await copyAsImage()
    setCapturing(false)
  }
  return (
    <IconButton
      label={isCapturing ? t('layout.exporting') : t('layout.exportImage')}
      icon={<Image />}
      busy={isCapturing}
      disabled={isStreaming}
      onClick={() => void copy()}
    />
  )
}
