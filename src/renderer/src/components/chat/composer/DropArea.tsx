import { Upload } from 'lucide-react'
import { type DragEvent, type ReactNode, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { getFilePath } from '../../../base/ipc/file-path.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { useAnsweringModel } from '../../models/use-answering-model.ts'
import { isPicture } from './image-attachments.ts'

interface DropAreaProps {
  onImages(files: File[]): void
  onPaths(paths: string[]): void
  children: ReactNode
}

/**
 * The frame of the composer, onto which files can be dropped. Pictures are attached if the model sees them; of other files,
 * the path goes into the message.
 */
export function DropArea({ onImages, onPaths, children }: DropAreaProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'input' })
  const supportsVision = useAnsweringModel().model?.supportsVision
  const [isOver, setOver] = useState(false)

  const onDragOver = (event: DragEvent) => {
    if (!event.dataTransfer.types.includes('Files')) return
    // Without this the browser would not hand the files over.
    event.preventDefault()
    setOver(true)
  }
  const onDragLeave = ({ currentTarget, relatedTarget }: DragEvent) => {
    if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false)
  }
  const onDrop = async (event: DragEvent) => {
    setOver(false)
    const files = [...event.dataTransfer.files]
    if (!files.length) return
    event.preventDefault()
    const pictures = files.filter((file) => supportsVision && isPicture(file))
    const others = files.filter((file) => !pictures.includes(file))
    const paths = await Promise.all(others.map(getFilePath))
    // A picture that was dragged from another page has no path, but can still be attached.
    pictures.push(...others.filter((file, index) => !paths[index] && isPicture(file)))
    if (pictures.length) onImages(pictures)
    const known = paths.filter((path) => path !== null)
    if (known.length) onPaths(known)
    // In an ordinary browser, files have no path here.
    if (known.length + pictures.length < files.length) toast.error(t('onlyPictures'))
    else if (known.length && useUIStore.getState().mode === 'chat') toast.warning(t('unreadInChat'))
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: pictures can be chosen and paths typed as well
    <div
      className="composer-card"
      data-over={isOver || undefined}
      onDragOver={onDragOver}
      onDragLeave={onDragLeave}
      onDrop={onDrop}
    >
      {children}
      {isOver && (
        <div className="composer-drop">
          <Upload aria-hidden />
          {t(supportsVision ? 'dropImages' : 'dropFiles')}
        </div>
      )}
    </div>
  )
}
