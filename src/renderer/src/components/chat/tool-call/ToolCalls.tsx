import { createElement, memo } from 'react'
import { toolCards } from '../../../features/tool-cards.ts'
import type { ToolUseBlock } from '../../../lib/api/messages.ts'
import type { StoredResult, ToolCallView } from './call-view.ts'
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
}

/** The calls of an answer; they stand in a `<div className="ui-steps">` with their neighbours. */
export function ToolCalls({ blocks, results, isLive = false }: ToolCallsProps) {
  const calls = useToolCalls(blocks, results)
  const cards = calls.map((call) => <Card key={call.toolUseId} {...call} isLive={isLive} />)
  const [first] = calls
  if (!first || calls.length === 1) return cards
  return (
    <ToolCallGroup toolName={first.name} items={calls}>
      {cards}
    </ToolCallGroup>
  )
}

/** Hundreds of calls may stand together, and each of them changes several times. */
const Card = memo(function Card(call: ToolCallView & { isLive: boolean }) {
  return createElement(toolCards.get(call.name) ?? ToolCallCard, call)
})
