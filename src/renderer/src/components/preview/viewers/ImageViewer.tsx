import { ImageOff, Maximize, RotateCw, ZoomIn, ZoomOut } from 'lucide-react'
import { type CSSProperties, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { OpenOutsideButton } from '../../ui/picture/OpenOutsideButton.tsx'
import { usePicture } from '../../ui/picture/use-picture.ts'
import { Spinner } from '../../ui/Spinner.tsx'
import { Toolbar } from '../../ui/Toolbar.tsx'
import { shortName } from '../file-name.ts'
import { useFileAddress } from '../use-file-address.ts'
import type { ViewerProps } from '../viewer-props.ts'

const SMALLEST = 0.25
const LARGEST = 5
const STEP = 0.25
const QUARTER = 90
/** In pixels. Larger pictures are made smaller, since no window shows more of them at once. */
const LONGEST_SIDE = 4096

export function ImageViewer({ filePath, sshConnectionId, version }: ViewerProps) {
  const { t } = useTranslation('layout', { keyPrefix: 'preview.picture' })
  const { address, error } = useFileAddress({ filePath, sshConnectionId }, version)
  const picture = usePicture(address, LONGEST_SIDE)
  const [view, room] = useRoom()
  /** The scale that the user has chosen. Until then, the whole picture is shown. */
  const [chosen, setScale] = useState<number>()
  /** Quarter turns, counted on beyond four: the picture would otherwise turn back all the way. */
  const [turns, setTurns] = useState(0)
  const name = shortName(filePath)

  if (error || picture === 'failed') {
    return <EmptyState className="h-full text-danger" icon={<ImageOff />} title={error ?? t('failed')} />
  }
  if (picture === 'tooLarge') {
    const action = !sshConnectionId && <OpenOutsideButton path={filePath} />
    return <EmptyState className="h-full" icon={<ImageOff />} title={t('tooLarge')} action={action} />
  }
  const { width = 0, height = 0 } = picture ?? {}
  const [across, down] = turns % 2 === 1 ? [height, width] : [width, height]
  const whole = Math.min(1, room.width / across, room.height / down) || 1
  const scale = chosen ?? whole
  return (
    <div className="flex h-full flex-col">
      <Toolbar label={t('tools')} className="viewer-toolbar">
        <IconButton
          label={t('smaller')}
          icon={<ZoomOut />}
          disabled={scale <= Math.min(SMALLEST, whole)}
          onClick={() => setScale(Math.max(Math.ceil(scale / STEP - 1) * STEP, Math.min(SMALLEST, whole)))}
        />
        <span className="viewer-facts">{Math.round(scale * 100)}%</span>
        <IconButton
          label={t('larger')}
          icon={<ZoomIn />}
          disabled={scale >= LARGEST}
          onClick={() => setScale(Math.floor(scale / STEP + 1) * STEP)}
        />
        <IconButton label={t('rotate')} icon={<RotateCw />} onClick={() => setTurns(turns + 1)} />
        <IconButton
          label={t('reset')}
          icon={<Maximize />}
          onClick={() => {
            setScale(undefined)
            setTurns(turns - (turns % 4))
          }}
        />
        <span className="ml-auto truncate text-xs text-ink-faint">{name}</span>
      </Toolbar>
      <div ref={view} className="picture-view" data-whole={chosen === undefined || undefined}>
        {picture ? (
          <div className="picture-box" style={{ width: across * scale, height: down * scale }}>
            <img
              srcSet={picture.source}
              alt={name}
              draggable={false}
              decoding="async"
              style={{ '--turn': `${turns * QUARTER}deg`, '--scale': scale } as CSSProperties}
            />
          </div>
        ) : (
          <div className="preview-loading">
            <Spinner />
          </div>
        )}
      </div>
    </div>
  )
}

function useRoom() {
  // State in place of a ref, since the view comes later where a picture fails at first.
  const [view, setView] = useState<HTMLDivElement | null>(null)
  const [room, setRoom] = useState({ width: 0, height: 0 })
  useEffect(() => {
    if (!view) return
    // `borderBoxSize` includes the scroll bars that appear around a larger picture.
    const observer = new ResizeObserver(([entry]) => {
      const [box] = entry?.borderBoxSize ?? []
      // Rounded down: with a part of a pixel, the picture would be wider than what is seen of it.
      if (box) setRoom({ width: Math.floor(box.inlineSize), height: Math.floor(box.blockSize) })
    })
    observer.observe(view)
    return () => observer.disconnect()
  }, [view])
  return [setView, room] as const
}
