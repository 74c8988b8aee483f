/*
 * Renders one assistant message with a streaming thought, a finished thought, a group of reads and
 * the separate calls. Both lists go through `show`, which looks up a card by tool name and falls
 * back to the general card.
 */
import type { ReactNode } from 'react'
import { ThinkingBlock } from '../components/chat/thinking/ThinkingBlock.tsx'
import type { ToolCallView } from '../components/chat/tool-call/call-view.ts'
import { ToolCallCard } from '../components/chat/tool-call/ToolCallCard.tsx'
import { ToolCallGroup } from '../components/chat/tool-call/ToolCallGroup.tsx'
import { MessageFrame } from '../components/ui/MessageFrame.tsx'
import { toolCards } from '../features/tool-cards.ts'
import { CALLS, READS } from './tool-calls.ts'

/** Every kind of tool call, in each of its states. */
export function CallSamples() {
  // The first thought starts 6 seconds before the current render; the second has fixed times,
  // 15,000 - 1,000 ms, so it lasted 14 seconds.
  return (
    <div className="ui-conversation">
      <div className="ui-column flex flex-col gap-7">
        <MessageFrame speaker="assistant" avatar="C" name="Model">
          <div className="ui-steps">
            <ThinkingBlock thinking={THOUGHTS} isStreaming startedAt={Date.now() - 6000} />
            <ThinkingBlock thinking={THOUGHTS} startedAt={1000} completedAt={15_000} />
            <ToolCallGroup toolName="Read" items={READS}>
              {READS.map(show)}
            </ToolCallGroup>
            {CALLS.map(show)}
          </div>
        </MessageFrame>
      </div>
    </div>
  )
}

function show(call: ToolCallView, index: number): ReactNode {
  // The variable needs its capital letter: JSX would take a lowercase name for an HTML tag.
  const Card = toolCards.get(call.name) ?? ToolCallCard
  // `isLive` comes after the spread, so the status decides it even if the call carries a field of
  // that name. The index can be the key because the lists are fixed.
  return <Card key={index} {...call} isLive={call.status === 'running'} cards={toolCards} />
}

const THOUGHTS =
  'Reminders are sent by a job at 8:00. If the clock goes back, `8:00` comes once, so that is not it.\n\nThe retry after a timeout does not look whether'
