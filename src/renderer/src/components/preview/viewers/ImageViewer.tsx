import { ImageOff, Maximize, RotateCw, ZoomIn, ZoomOut } from 'lucide-react'
import { type CSSProperties, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { Toolbar } from '../../ui/Toolbar.tsx'
import { shortName } from '../file-name.ts'
import { useFileAddress } from '../use-file-address.ts'
import type { ViewerProps } from '../viewer-props.ts'

const SMALLEST = 0.25
const LARGEST = 5
const STEP = 0.25
const QUARTER = 90

export function ImageViewer({ filePath, sshConnectionId, version }: ViewerProps) {
  const { t } = useTranslation('layout', { keyPrefix: 'preview.picture' })
  const { address, error } = useFileAddress({ filePath, sshConnectionId }, version)
  const [scale, setScale] = useState(1)
  /** It goes on growing, so that the picture never turns back. */
  const [turns, setTurns] = useState(0)
  const [size, setSize] = useState({ width: 0, height: 0 })
  const [failed, setFailed] = useState<string>()
  const name = shortName(filePath)

  if (error || (address && failed === address)) {
    return <EmptyState className="h-full text-danger" icon={<ImageOff />} title={error ?? t('failed')} />
  }
  const isOnSide = turns % 2 === 1
  const box = {
    width: (isOnSide ? size.height : size.width) * scale,
    height: (isOnSide ? size.width : size.height) * scale,
  }
  return (
    <div className="flex h-full flex-col">
      <Toolbar label={t('tools')} className="viewer-toolbar">
        <IconButton
          label={t('smaller')}
          icon={<ZoomOut />}
          disabled={scale <= SMALLEST}
          onClick={() => setScale(scale - STEP)}
        />
        <span className="viewer-facts">{Math.round(scale * 100)}%</span>
        <IconButton
          label={t('larger')}
          icon={<ZoomIn />}
          disabled={scale >= LARGEST}
          onClick={() => setScale(scale + STEP)}
        />
        <IconButton label={t('rotate')} icon={<RotateCw />} onClick={() => setTurns(turns + 1)} />
        <IconButton
          label={t('reset')}
          icon={<Maximize />}
          onClick={() => {
            setScale(1)
            setTurns(turns - (turns % 4))
          }}
        />
        <span className="ml-auto truncate text-xs text-ink-faint">{name}</span>
      </Toolbar>
      <div className="picture-view">
        <div className="picture-box" style={box}>
          {address && (
            <img
              src={address}
              alt={name}
              draggable={false}
              decoding="async"
              style={{ '--turn': `${turns * QUARTER}deg`, '--scale': scale } as CSSProperties}
              onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) =>
                setSize({ width, height })
              }
              onError={() => setFailed(address)}
            />
          )}
        </div>
      </div>
    </div>
  )
}
