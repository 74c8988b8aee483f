/*
 * Draws one skill on offer as a list item with its origin, description, figures and either an
 * install button or a mark that it is installed. It keeps no state: the caller decides what is
 * installed and does the installing.
 */
import { Check, Download, Star, WandSparkles } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { MarketSkill, SkillSyncStatus } from '#shared/services/skills.ts'
import { withValue } from '../../locales/combine.ts'
import { Badge } from '../ui/Badge.tsx'
import { Button } from '../ui/Button.tsx'
import { SyncMark } from './SyncMark.tsx'
import { useDescription } from './use-description.ts'

interface SkillCardProps {
  skill: MarketSkill
  /**
   * Decides between the badge and the button, so an installed skill can't be installed again from
   * its card.
   */
  isInstalled: boolean
  /** How the installed skill differs from the shared one. */
  syncState?: SkillSyncStatus | undefined
  /**
   * Gets no argument, so the caller has to bind the skill itself.
   */
  onInstall(): void
}

export function SkillCard({ skill, isInstalled, syncState, onInstall }: SkillCardProps) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const describe = useDescription()
  // Stars may be missing and then count as 0. Figures of 0 are left out below, so a card with 12
  // downloads, no stars and rank 0 shows only the 12.
  const { name, owner, repo, downloads, rank, stars = 0 } = skill
  // An empty or missing description is not passed to describe, and its paragraph is left out.
  const description = skill.description && describe(skill.description)
  // The install button's label for screen readers includes the skill's name, as the visible word
  // is the same on every card.
  return (
    <li className="skill-card">
      <header>
        <div className="min-w-0 flex-1">
          <b>
            <span className="truncate" title={name}>
              {name}
            </span>
            <SyncMark state={syncState} />
          </b>
          <small className="truncate">
            {owner}/{repo}
          </small>
        </div>
        <span className="skill-tile">
          <WandSparkles aria-hidden />
        </span>
      </header>
      {description && <p title={description}>{description}</p>}
      <footer>
        <span className="facts">
          {downloads > 0 && (
            <span>
              <Download aria-hidden />
              {downloads}
            </span>
          )}
          {stars > 0 && (
            <span>
              <Star aria-hidden />
              {stars}
            </span>
          )}
          {rank > 0 && <span>{t('rank', { rank })}</span>}
        </span>
        {isInstalled ? (
          <Badge>
            <Check aria-hidden />
            {t('alreadyInstalled')}
          </Badge>
        ) : (
          <Button size="sm" variant="ghost" aria-label={withValue(t('install'), name)} onClick={onInstall}>
            {t('install')}
          </Button>
        )}
      </footer>
    </li>
  )
}
