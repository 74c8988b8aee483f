import { createElement, memo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ToolUseBlock } from '../../../base/api/messages.ts'
import { toolCards } from '../../../features/tool-cards.ts'
import { ErrorBoundary } from '../../errors/ErrorBoundary.tsx'
import { Button } from '../../ui/Button.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { StatusDot } from '../../ui/StatusDot.tsx'
import { Step } from '../../ui/Step.tsx'
import { type StoredResult, type ToolCallView, tellInterruption } from './call-view.ts'
import { changesPlan } from './group-calls.ts'
import { findShownCalls, SHOWN_AT_ONCE } from './shown-calls.ts'
import { ToolCallCard } from './ToolCallCard.tsx'
import { ToolCallGroup } from './ToolCallGroup.tsx'
import { useToolCalls } from './use-tool-calls.ts'

export interface ToolCallsProps {
  /** As `groupToolCalls` gives them: one call, or several of the same tool. */
  blocks: ToolUseBlock[]
  /** By the id of the call. */
  results?: ReadonlyMap<string, StoredResult> | undefined
  /** The message that holds them is being written right now. */
  isLive?: boolean
  /** Set while nothing follows these calls: the agent may still call the same tool again. */
  mayGrow?: boolean
}

/** The calls of an answer; they stand in a `<div className="ui-steps">` with their neighbours. */
export function ToolCalls({ blocks, results, isLive = false, mayGrow = false }: ToolCallsProps) {
  const calls = withOnePlan(useToolCalls(blocks, results))
  const { t } = useTranslation('chat')
  const [limit, setLimit] = useState(SHOWN_AT_ONCE)
  const { shown, earlierCount } = findShownCalls(calls, limit, isLive)
  const cards = shown.map((call) => (
    <Card key={call.toolUseId} {...(isLive ? call : tellInterruption(call))} isLive={isLive} />
  ))
  const [first] = calls
  if (!first || calls.length === 1 || changesPlan(first.name)) return cards
  return (
    <ToolCallGroup toolName={first.name} items={calls} mayGrow={mayGrow}>
      {earlierCount > 0 && (
        <Button variant="ghost" size="sm" className="self-start" onClick={() => setLimit(limit * 2)}>
          {t('toolGroup.showEarlier', { count: earlierCount })}
        </Button>
      )}
      {cards}
    </ToolCallGroup>
  )
}

/**
 * Joins the calls that change the plan into one line, which shows the plan as it is now. Those that have failed follow, and
 * say why.
 */
function withOnePlan(calls: ToolCallView[]): ToolCallView[] {
  const [first] = calls
  if (!first || !changesPlan(first.name)) return calls
  const failed = calls.filter(({ failure }) => failure)
  const plans = calls.filter((call) => !failed.includes(call))
  // Prefers a call with a result, since only that tells whether the plan is the agent's or a team's. The next call may take
  // a while to arrive.
  const lastPlan = plans.findLast(({ output }) => output) ?? plans.at(-1)
  // The id stays the same, so that the line stays open while the plan changes.
  return lastPlan ? [{ ...lastPlan, toolUseId: `plan ${first.toolUseId}` }, ...failed] : failed
}

/** A call that a bot's permissions don't allow looks the same for all tools. */
const cardOf = (call: ToolCallView) =>
  (call.failure?.reason === 'notPermitted' ? undefined : toolCards.get(call.name)) ?? ToolCallCard

/** Memoised: hundreds of calls may stand together, and each of them changes several times. */
const Card = memo(function Card(call: ToolCallView & { isLive: boolean }) {
  return (
    <ErrorBoundary fallback={<UndrawnCall {...call} />}>
      {createElement(cardOf(call), { ...call, cards: toolCards })}
    </ErrorBoundary>
  )
})

/** Models give a call whatever they like. One that its card cannot draw must not take the conversation with it. */
function UndrawnCall({ name, input, status }: ToolCallView) {
  const { t } = useTranslation('chat')
  return (
    <Step mark={<StatusDot status={status} label={t(`toolCall.callStatus.${status}`)} />} name={name}>
      <Plate>
        <pre className="output-text">{JSON.stringify(input, null, 2)}</pre>
      </Plate>
    </Step>
  )
}
