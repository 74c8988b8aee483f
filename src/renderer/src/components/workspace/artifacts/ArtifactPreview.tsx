/*
 * Shows one file of the conversation under a caption that folds it away. The path is first
 * resolved to a file name, which `Content` watches for changes. The type of viewer then decides:
 * images are drawn as pictures, other files that are read as bytes get a note instead, and the
 * rest appears as text.
 */
import { ChevronDown, ChevronUp } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { shortenText } from '../../../base/cut-text.ts'
import { findViewer } from '../../../features/viewers.ts'
import { previewFile } from '../../../stores/ui/preview.ts'
import type { FileName } from '../../preview/file-name.ts'
import { useFileAddress } from '../../preview/use-file-address.ts'
import { useFileWatcher } from '../../preview/use-file-watcher.ts'
import { IconButton } from '../../ui/Button.tsx'
import { PanelCaption } from '../../ui/PanelHeader.tsx'
import { usePicture } from '../../ui/picture/use-picture.ts'
import { useArtifactFile } from './use-artifact-file.ts'

/** The file as it is now, however often the agent goes on writing it. */
export function ArtifactPreview({ path }: { path: string }) {
  const { t } = useTranslation('tavrin')
  // While this is false, `Content` is not mounted, so the file is not watched from here either.
  const [isOpen, setOpen] = useState(true)
  const file = useArtifactFile(path)
  return (
    <>
      <PanelCaption title={t('artifacts.preview')} isRuled>
        <IconButton
          label={t('artifacts.preview')}
          aria-expanded={isOpen}
          icon={isOpen ? <ChevronUp /> : <ChevronDown />}
          size="sm"
          onClick={() => setOpen(!isOpen)}
        />
      </PanelCaption>
      {isOpen && (
        <div className="artifact-preview">
          <Content {...file} />
        </div>
      )}
    </>
  )
}

/** In characters. The preview panel shows the rest of a longer text. */
const LONGEST_SHOWN = 100_000
const LONGEST_SIDE = 1024

function Content(name: FileName) {
  const { t } = useTranslation('tavrin')
  const { viewerType } = previewFile(name.filePath)
  const readsBytes = findViewer(viewerType)?.readsBytes?.(name.filePath) ?? false
  const file = useFileWatcher(name, readsBytes)
  // An error takes the place of the content only while there is no `saved` one; otherwise the text
  // stays in view.
  if (file?.error && file.saved === undefined) return <NoPreview reason={file.error} />
  // This must come before the test of `readsBytes`, or an image whose viewer reads bytes would end
  // as a note. The version is passed on for the address of the picture, and is 0 until the watcher
  // has a file.
  if (viewerType === 'image') return <Picture {...name} version={file?.version ?? 0} />
  if (readsBytes) return <NoPreview />
  if (file?.saved === undefined) return <p className="artifact-note">{t('artifacts.loading')}</p>
  const text = String(file.text)
  // A NUL character is taken as the sign of a binary file that no viewer has claimed.
  if (text.includes('\0')) return <NoPreview />
  return <pre>{shortenText(text, LONGEST_SHOWN) || ' '}</pre>
}

function Picture({ version, ...name }: FileName & { version: number }) {
  const { address, error } = useFileAddress(name, version)
  const picture = usePicture(address, LONGEST_SIDE)
  // A string in place of a picture means that there is nothing to draw. While `picture` is
  // undefined, the image merely has no source yet.
  if (error || typeof picture === 'string') return <NoPreview reason={error} />
  return <img srcSet={picture?.source} alt="" draggable={false} />
}

function NoPreview({ reason }: { reason?: string | undefined }) {
  const { t } = useTranslation('tavrin')
  return (
    <div className="artifact-note">
      {t('artifacts.noPreview')}
      {reason && <small>{reason}</small>}
    </div>
  )
}
