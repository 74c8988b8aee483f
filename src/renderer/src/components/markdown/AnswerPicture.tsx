/*
 * Picks the way to show a picture by testing its address in a fixed order: a data address is drawn
 * at once, a web address goes to `OutsidePicture`, and what is left goes to the part that the
 * context supplies, or else shows as a line with its name.
 */
import { ImageIcon } from 'lucide-react'
import { useContext } from 'react'
import { useTranslation } from 'react-i18next'
import { readOutsideAddress } from '../../lib/open-outside.ts'
import { Picture } from '../ui/picture/Picture.tsx'
import { MarkdownParts } from './markdown-parts.ts'
import { OutsidePicture } from './OutsidePicture.tsx'

const WITHIN_TEXT = /^data:image\/(?:png|jpeg|gif|webp|svg\+xml)[;,]/i

/** A picture that an answer names: shown when the text itself holds it, offered when it comes from outside. */
export function AnswerPicture({
  address,
  description,
}: {
  address: string
  description?: string | undefined
}) {
  const { t } = useTranslation('chat')
  const { Picture: LocalPicture } = useContext(MarkdownParts)
  const name = description || t('answer.picture')
  if (WITHIN_TEXT.test(address)) return <Picture address={address} name={name} />
  const outside = readOutsideAddress(address)
  // An outside address that does not begin with "http" falls through to the choices below.
  if (outside?.startsWith('http')) return <OutsidePicture address={outside} name={name} />
  if (LocalPicture) return <LocalPicture address={address} name={name} />
  return (
    <span className="ui-picture-line" title={address}>
      <ImageIcon aria-hidden />
      {name}
    </span>
  )
}
