/*
 * Shows the name of the chosen skill as a badge with a labelled remove button beside it; the chip
 * keeps no state, and a click only calls the `onRemove` of its owner.
 */
import { Sparkles, X } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Badge } from '../../ui/Badge.tsx'
import { IconButton } from '../../ui/Button.tsx'

/** The skill that the next message asks for. */
export function SkillChip({ name, onRemove }: { name: string; onRemove(): void }) {
  const { t } = useTranslation('chat', { keyPrefix: 'composer' })
  return (
    <div className="composer-skill">
      <Badge tone="accent">
        <Sparkles aria-hidden />
        <span className="truncate">{name}</span>
      </Badge>
      <IconButton size="sm" label={t('removeSkill', { name })} icon={<X />} onClick={onRemove} />
    </div>
  )
}
