import { ImageOff } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { OpenOutsideButton } from './OpenOutsideButton.tsx'
import { findRoom, usePicture } from './use-picture.ts'

export interface PictureProps {
  /** Without one it is still on its way. */
  address: string | undefined
  name: string
  title?: string
  /** Of the file on this machine, which another program can show when it is too large here. */
  path?: string | undefined
}

/** As sharp as anybody can see it within a text, on a fine screen too. */
const LONGEST_SIDE = 2048

/** A picture that somebody else made, and that must not hold up the window. */
export function Picture({ address, name, title, path }: PictureProps) {
  const { t } = useTranslation('controls')
  const picture = usePicture(address, LONGEST_SIDE)
  if (picture !== 'tooLarge') {
    // One that cannot be read at all shows its name.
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
