import { ImageIcon } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { ExternalLink } from '../../ui/ExternalLink.tsx'

const WITHIN_TEXT = /^data:image\/(?:png|jpeg|gif|webp|svg\+xml)[;,]/i

/**
 * A picture that an answer names. One that the text itself holds is shown. One from outside is not loaded by itself:
 * its address alone can carry away what the model has read.
 */
export function AnswerPicture({
  address,
  description,
}: {
  address: string
  description?: string | undefined
}) {
  const { t } = useTranslation('chat')
  const name = description || t('answer.picture')
  if (WITHIN_TEXT.test(address)) return <img src={address} alt={name} draggable={false} />
  return (
    <span className="prose-picture">
      <ImageIcon aria-hidden />
      <ExternalLink href={address}>{name}</ExternalLink>
    </span>
  )
}
