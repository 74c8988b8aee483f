/*
 * Draws the box of one sub-agent call. The call's own output and status, and the record that the
 * agent store keeps under the call's id, are merged into one run view, and the badge, tone, facts,
 * copy button and body read from that view. Whether the calls and the result are open is kept here
 * and handed down to the body, which reports changes back. The end of the run is what opens the
 * result, if the reader follows the conversation.
 */
import { BrainCircuit, Maximize2 } from 'lucide-react'
import { useContext, useMemo, useState, useSyncExternalStore } from 'react'
import { useTranslation } from 'react-i18next'
import { formatTokens } from '../../../base/api/usage.ts'
import { useNow } from '../../../hooks/use-now.ts'
import { subAgentRegistry } from '../../../lib/agent/sub-agents/registry.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Badge } from '../../ui/Badge.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { RunBox } from '../../ui/ToneBox.tsx'
import { useNamedIcons } from '../../ui/use-named-icons.ts'
import { formatElapsed } from '../format-elapsed.ts'
import type { ToolCardProps } from '../tool-call/call-view.ts'
import { textOf } from '../tool-call/tool-input.ts'
import { FollowsEndContext, useOpenWhile } from '../use-open-while.ts'
import { SubAgentWork } from './SubAgentWork.tsx'
import { type SubAgentRunView, viewSubAgentRun } from './sub-agent-run.ts'
import './sub-agent.css'

/** Work that the agent has given to a sub-agent, from its first step to its result. */
export function SubAgentCard({
  toolUseId = '',
  name,
  input,
  output,
  status,
  failure,
  isLive,
  cards,
}: ToolCardProps) {
  const { t } = useTranslation('chat')
  // The active map is asked first, so a run that is in both maps shows as the active one. The
  // selector returns the stored object itself, so the card renders again only when that record is
  // replaced.
  const record = useAgentStore(
    ({ activeSubAgents, completedSubAgents }) => activeSubAgents[toolUseId] ?? completedSubAgents[toolUseId],
  )
  // SubAgentWork passes run.toolCalls on to hooks that take it as an input. Without the memo each
  // render would make a new array, and they would see a change where there is none.
  const run = useMemo(
    () => viewSubAgentRun({ output, status, failure, isLive }, record),
    [output, status, failure, isLive, record],
  )
  const isRunning = run.state === 'running'
  const [areCallsOpen, setCallsOpen] = useOpenWhile(isRunning, true)
  const [isResultOpen, setResultOpen] = useOpenAfter(isRunning)

  const agent = textOf(input.subagent_type) || name
  // The registry can change after the card was drawn, so the icon is read through a subscription.
  // The snapshot must stay equal between changes, or React would render again and again.
  const icon = useSyncExternalStore(subAgentRegistry.subscribe, () => subAgentRegistry.get(agent)?.icon)
  // BrainCircuit stands in both when the agent has no icon and when the lookup gives no component
  // for it.
  const Icon = useNamedIcons(icon !== undefined)(icon) ?? BrainCircuit
  return (
    <RunBox
      tone={run.state === 'failed' ? 'danger' : 'agent'}
      isQuiet={!isRunning && run.state !== 'failed'}
      icon={<Icon aria-hidden />}
      title={agent}
      badge={<StateBadge state={run.state} />}
      description={textOf(input.description || input.query || input.task || input.target)}
      facts={<RunFacts run={run} />}
      actions={
        <>
          {run.hasResult && run.text && (
            <CopyButton iconOnly label={t('subAgent.copyOutput')} text={run.text} />
          )}
          <IconButton
            size="sm"
            label={t('subAgent.viewDetails')}
            icon={<Maximize2 aria-hidden />}
            onClick={() => useUIStore.getState().openDetailPanel({ type: 'subagent', toolUseId })}
          />
        </>
      }
    >
      {(isRunning || run.toolCalls.length > 0 || run.text) && (
        <SubAgentWork
          name={agent}
          run={run}
          cards={cards}
          areCallsOpen={areCallsOpen}
          onCallsOpenChange={setCallsOpen}
          isResultOpen={isResultOpen}
          onResultOpenChange={setResultOpen}
        />
      )}
    </RunBox>
  )
}

/** A result is closed at first, and opens when the work ends while its reader follows the end of the conversation. */
function useOpenAfter(isActive: boolean) {
  const followsEnd = useContext(FollowsEndContext)
  const [isOpen, setOpen] = useState(false)
  const [wasActive, setWasActive] = useState(isActive)
  // State is set during the render, so React starts over before it draws the children and no frame
  // shows the old state. Storing isActive first makes the condition false on the next pass;
  // without that the render would loop. A card mounted after the run has ended sees no change and
  // stays closed.
  if (isActive !== wasActive) {
    setWasActive(isActive)
    if (!isActive && followsEnd()) setOpen(true)
  }
  return [isOpen, setOpen] as const
}

function StateBadge({ state }: Pick<SubAgentRunView, 'state'>) {
  const { t } = useTranslation('chat')
  switch (state) {
    case 'running':
      return (
        <Badge tone="agent" live>
          {t('subAgent.working')}
        </Badge>
      )
    case 'failed':
      return <Badge tone="danger">{t('subAgent.failed')}</Badge>
    case undefined:
      return null
    // "waiting", "done" and "stopped" serve as translation keys themselves, so a new state needs a
    // text of its own name under subAgent.
    default:
      return <Badge>{t(`subAgent.${state}`)}</Badge>
  }
}

function RunFacts({ run }: { run: SubAgentRunView }) {
  const { t } = useTranslation('chat')
  const { iterations, toolCalls, startedAt, elapsed, usage } = run
  // A ticking time is needed only between start and end. A view read from a stored result has no
  // startedAt and shows its stored elapsed time.
  const now = useNow(startedAt !== undefined && elapsed === undefined)
  // With startedAt 1000 and now 3500 this gives 2500. The lower bound of 0 covers a clock value
  // that is older than the start.
  const duration = elapsed ?? (startedAt && Math.max(0, now - startedAt))
  // Missing parts become falsy and are filtered out, so no stray separator is left. The number of
  // calls depends on iterations too: a view without them shows neither, while zero calls still
  // show as a text.
  const facts = [
    iterations !== undefined && t('subAgent.iter', { count: iterations }),
    iterations !== undefined && t('subAgent.calls', { count: toolCalls.length }),
    duration !== undefined && formatElapsed(duration),
    usage && `${formatTokens(usage.inputTokens + usage.outputTokens)} ${t('subAgent.tok')}`,
  ]
  return facts.filter(Boolean).join(' · ')
}
