/*
 * Draws one run of a sub-agent as a step that unfolds. The closed step tells its name, state,
 * number of calls and duration; inside are the iterations, the latest text and the list of tool
 * calls. It keeps no open state of its own: the parent passes isExpanded and changes it through
 * onToggle.
 */
import { Bot } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useFollowEnd } from '../../../hooks/use-follow-end.ts'
import type { SubAgentState } from '../../../stores/agent/sub-agents.ts'
import { formatElapsed } from '../../chat/format-elapsed.ts'
import { Badge } from '../../ui/Badge.tsx'
import { Step } from '../../ui/Step.tsx'
import { ToolCallList } from '../ToolCallList.tsx'

/**
 * Counted in characters from the end of the text, so that a long run does not fill the panel with
 * all it has written.
 */
const SHOWN_TEXT = 1000

interface SubAgentDetailItemProps {
  run: SubAgentState
  isExpanded: boolean
  onToggle(): void
}

export function SubAgentDetailItem({ run, isExpanded, onToggle }: SubAgentDetailItemProps) {
  const { t } = useTranslation(['layout', 'common'])
  const { name, isRunning, iteration, toolCalls, streamingText, startedAt, completedAt } = run
  // A run without completedAt has no duration, and both places that show one leave it out. Started
  // at 10000 and completed at 75000, it passes 65000 to formatElapsed.
  const elapsed = completedAt ? formatElapsed(completedAt - startedAt) : undefined
  // The negative slice keeps the newest part: of 1200 characters the first 200 are dropped. A text
  // of exactly 1000 is shown whole, without the ellipsis.
  const text = streamingText.length > SHOWN_TEXT ? `${streamingText.slice(-SHOWN_TEXT)}…` : streamingText
  // The hook watches the shortened text. Its content still shifts as the run writes on, even once
  // its length no longer grows.
  const box = useFollowEnd<HTMLParagraphElement>(text, isRunning)
  return (
    <Step
      mark={<Bot aria-hidden />}
      tone={isRunning ? 'agent' : undefined}
      name={name}
      badge={
        <Badge tone={isRunning ? 'agent' : undefined} live={isRunning}>
          {t(isRunning ? 'common:status.running' : 'common:status.done')}
        </Badge>
      }
      facts={
        <>
          <span>
            {toolCalls.length} {t('common:unit.calls', { count: toolCalls.length })}
          </span>
          {elapsed && <span>{elapsed}</span>}
        </>
      }
      open={isExpanded}
      onOpenChange={onToggle}
    >
      <p className="text-xs text-ink-faint">
        {[
          t('detailPanel.iterations', { count: iteration }),
          t('detailPanel.toolCalls', { count: toolCalls.length }),
          ...(elapsed ? [elapsed] : []),
        ].join(' · ')}
      </p>
      {text && (
        <p ref={box} className="workspace-text max-h-48">
          {text}
        </p>
      )}
      {toolCalls.length > 0 && (
        <>
          <h4 className="workspace-heading mt-3">{t('detailPanel.toolCallsLabel')}</h4>
          <ToolCallList calls={toolCalls} />
        </>
      )}
    </Step>
  )
}
