import { ImageOff } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { OpenOutsideButton } from './OpenOutsideButton.tsx'
import { findRoom, usePicture } from './use-picture.ts'

export interface PictureProps {
  /** Undefined while the picture is still on its way. */
  address: string | undefined
  name: string
  title?: string
  /** The picture's file on this machine, which another program can show when it is too large here. */
  path?: string | undefined
}

/** In pixels. A picture within a text looks no sharper with more, even on a high-resolution screen. */
const LONGEST_SIDE = 2048

/** A picture that somebody else made, and that must not hold up the window. */
export function Picture({ address, name, title, path }: PictureProps) {
  const { t } = useTranslation('controls')
  const picture = usePicture(address, LONGEST_SIDE)
  if (picture !== 'tooLarge') {
    // A picture that cannot be read at all shows its name.
    const source = picture === 'failed' ? undefined : (picture?.source ?? findRoom(address))
    return <img srcSet={source} alt={name} title={title} loading="lazy" decoding="async" draggable={false} />
  }
  return (
    <span className="ui-picture-line" title={title}>
      <ImageOff aria-hidden />
      {name}
      <small>{t('picture.tooLarge')}</small>
      {path && <OpenOutsideButton path={path} />}
    </span>
  )
}
