import { createElement } from 'react'
import { toolCards } from '../../../features/tool-cards.ts'
import type { ToolUseBlock } from '../../../lib/api/messages.ts'
import type { StoredResult } from './call-view.ts'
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
  const cards = calls.map((call) => {
    const Card = toolCards.get(call.name) ?? ToolCallCard
    return createElement(Card, { ...call, key: call.toolUseId, isLive })
  })
  const [first] = calls
  if (!first || calls.length === 1) return cards
  return (
    <ToolCallGroup toolName={first.name} items={calls}>
      {cards}
    </ToolCallGroup>
  )
}
