/**
 * Collects what an answer holds while it is being written, for the conversation's record, for the next request of the run,
 * and for work that nobody sees. An attempt that breaks off can be read until the next one begins, and then counts for
 * nothing.
 */
import { blocksOf, type CutOff, type UnifiedMessage } from '../../base/api/messages.ts'
import {
  appendText,
  appendThinking,
  appendToolUse,
  beginText,
  beginToolUse,
  completeThinking,
  completeToolUse,
  markAside,
  sealThinking,
  setToolUseInput,
} from '../../stores/chat/content.ts'
import { type AgentEvent, isBeginning } from './types.ts'

export interface GrowingAnswer {
  message: UnifiedMessage
  /** What the message held when the round began. Another attempt goes on from there. */
  beforeRound: UnifiedMessage['content']
  hasBrokenOff: boolean
  cutOff?: CutOff | undefined
  explanation?: string | undefined
}

export const startAnswer = (message: UnifiedMessage): GrowingAnswer => ({
  message,
  beforeRound: message.content,
  hasBrokenOff: false,
})

export function growAnswer(answer: GrowingAnswer, event: AgentEvent, now = Date.now()): GrowingAnswer {
  const { message, beforeRound } = answer
  if (event.type === 'iteration_start') return startAnswer(message)
  if (event.type === 'attempt_failed')
    return { ...answer, message: completeThinking(message, now), hasBrokenOff: true }
  if (answer.hasBrokenOff && isBeginning(event))
    return growAnswer(startAnswer({ ...message, content: beforeRound }), event, now)
  const grown = growMessage(message, event, now)
  if (event.type === 'message_end') {
    const { cutOff, explanation } = event
    return {
      ...answer,
      message: markAside(grown, typeof beforeRound === 'string' ? 0 : beforeRound.length),
      cutOff,
      explanation,
    }
  }
  return grown === message ? answer : { ...answer, message: grown }
}

/** Adds to the message what the event says; an event about anything else changes nothing. */
export function growMessage(message: UnifiedMessage, event: AgentEvent, now: number): UnifiedMessage {
  switch (event.type) {
    case 'thinking_delta': {
      // A thought that comes behind something else is another one, with a signature of its own.
      const isSame = blocksOf(message).at(-1)?.type === 'thinking'
      return appendThinking(isSame ? message : completeThinking(message, now), event.thinking, now)
    }
    case 'thinking_sealed':
      return sealThinking(message, event.seal, now)
    case 'text_start':
      return beginText(completeThinking(message, now), event.phase)
    case 'text_delta':
      // A piece without a word does not end the thought: some models send a line break before they think on.
      return appendText(event.text.trim() ? completeThinking(message, now) : message, event.text)
    case 'tool_use_streaming_start': {
      const call = { id: event.toolCallId, name: event.toolName, input: {} }
      return appendToolUse(completeThinking(message, now), { type: 'tool_use', ...call, notBegun: true })
    }
    case 'tool_use_args_delta':
      return setToolUseInput(message, event.toolCallId, event.partialInput)
    case 'tool_use_generated':
      return completeToolUse(message, event.toolUseBlock)
    case 'tool_call_start':
      return beginToolUse(message, event.toolCall.id)
    case 'message_end':
      return completeThinking(message, now)
    default:
      return message
  }
}

/**
 * Whether the user has got nothing: a thought alone tells him nothing, and neither does what a broken-off attempt has left.
 */
export const isEmpty = ({ message: { content }, hasBrokenOff }: GrowingAnswer): boolean =>
  hasBrokenOff || (typeof content === 'string' ? !content : content.every(({ type }) => type === 'thinking'))
