/*
 * Chooses the component that draws a message, by its role first and then by its source. The choice
 * sits behind `memo` with its own comparison, so a list that is drawn again skips the messages
 * whose props have stayed the same.
 */
import { memo } from 'react'
import { isSummary } from '../../../base/api/context.ts'
import type { UnifiedMessage } from '../../../base/api/messages.ts'
import { JobResult } from '../../jobs/JobResult.tsx'
import { AssistantMessage } from '../assistant-message/AssistantMessage.tsx'
import { UserMessage } from '../user-message/UserMessage.tsx'
import { areToolResultsEqual, type ToolResults } from './renderable-messages.ts'
import { SummaryNote } from './SummaryNote.tsx'
import { TeamNotification } from './TeamNotification.tsx'

export interface MessageItemProps {
  message: UnifiedMessage
  /** Being written right now. */
  isStreaming: boolean
  isLastUserMessage: boolean
  toolResults: ToolResults | undefined
}

/** Redrawn only when this message changes: every piece of streamed text changes one. */
export const MessageItem = memo(MessageItemInner, areEqual)

function MessageItemInner({ message, isStreaming, isLastUserMessage, toolResults }: MessageItemProps) {
  if (message.role === 'assistant')
    return <AssistantMessage message={message} isStreaming={isStreaming} toolResults={toolResults} />
  // From here on the message is not the assistant's. Teams, jobs and summaries are sorted out
  // first; whatever is left shows as the user's own.
  if (message.source === 'team') return <TeamNotification content={message.content} />
  if (message.source === 'job') return <JobResult content={message.content} />
  if (isSummary(message)) return <SummaryNote content={message.content} />
  return <UserMessage message={message} isLast={isLastUserMessage} />
}

/**
 * A prop added to `MessageItemProps` must be compared here too, or its changes won't reach the
 * screen.
 */
function areEqual(before: MessageItemProps, after: MessageItemProps): boolean {
  return (
    before.message === after.message &&
    before.isStreaming === after.isStreaming &&
    before.isLastUserMessage === after.isLastUserMessage &&
    areToolResultsEqual(before.toolResults, after.toolResults)
  )
}
