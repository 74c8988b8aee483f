/*
 * Draws a small ring that fills with the share of the context window in use, and gives the figures
 * in a tooltip. The numbers come from useContextShare, and one formatted set feeds both the
 * tooltip and the spoken label.
 */
import { useTranslation } from 'react-i18next'
import { formatTokens } from '../../../base/api/usage.ts'
import { withNote } from '../../../locales/combine.ts'
import { Tooltip } from '../../ui/Tooltip.tsx'
import { useContextShare } from '../use-context-share.ts'

const SIZE = 26
const LINE = 2.5
/**
 * Half of the line lies outside the radius: (26 - 2.5) / 2 = 11.75, and 11.75 + 1.25 ends exactly
 * at the edge, 13.
 */
const RADIUS = (SIZE - LINE) / 2
/**
 * About 73.8. The upper circle is one dash of this length, shifted to hide the unused part: at 25
 * percent the offset is about 55.4, which leaves 18.5 drawn.
 */
const CIRCUMFERENCE = 2 * Math.PI * RADIUS

/** How full the model's context was at the last request. */
export function ContextRing({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation('common')
  const share = useContextShare(sessionId)
  if (!share) return null
  const { used, limit, percent, tone } = share
  const figures = {
    used: formatTokens(used),
    limit: formatTokens(limit),
    percent: percent.toFixed(1),
    left: formatTokens(Math.max(0, limit - used)),
  }
  const lines = [
    t('contextWindow'),
    withNote(`${figures.used} / ${figures.limit}`, `${figures.percent}%`),
    t('contextLeft', { tokens: figures.left }),
  ]
  const circle = { cx: SIZE / 2, cy: SIZE / 2, r: RADIUS, strokeWidth: LINE }
  return (
    <Tooltip content={<span className="whitespace-pre-line">{lines.join('\n')}</span>}>
      <span
        className="context-ring"
        data-tone={tone}
        role="img"
        aria-label={t('contextShare', figures)}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard, too, asks for the figures
        tabIndex={0}
      >
        <svg viewBox={`0 0 ${SIZE} ${SIZE}`} aria-hidden="true">
          <circle {...circle} />
          <circle
            {...circle}
            strokeDasharray={CIRCUMFERENCE}
            strokeDashoffset={CIRCUMFERENCE * (1 - percent / 100)}
          />
        </svg>
        <span aria-hidden>{Math.round(percent)}%</span>
      </span>
    </Tooltip>
  )
}
