/** A message of the user as it is stored and sent. */
import { nanoid } from 'nanoid'
import {
  blocksOf,
  type ContentBlock,
  type ReminderBlock,
  type TextBlock,
  type UnifiedMessage,
} from '../../base/api/messages.ts'
import { remind } from '../../base/api/reminders.ts'
import type { PendingSessionMessage } from './pending-messages.ts'

const QUEUED_MESSAGE_SYSTEM_REMIND = `<system-reminder>
A new user message was queued while you were still processing the previous request.
This message was inserted after that run finished.
Treat the following user query as the latest instruction and respond to it directly.
</system-reminder>`

const QUEUED_IMAGE_ONLY_TEXT = '[User attached images without additional text.]'

interface WrittenMessage extends Pick<PendingSessionMessage, 'text' | 'images' | 'source' | 'beside'> {
  /**
   * The run before was ended for this message. The model is told so by `tellHalfAnswers`, and to finish first what is left.
   */
  hasInterrupted?: boolean
}

export function toUserMessage(message: WrittenMessage): UnifiedMessage {
  const { source, beside } = message
  return write(toContent(message), beside && { beside }, source)
}

/** The pictures that the user had attached stay. */
export function wordDifferently(
  asked: UnifiedMessage,
  text: string,
  reminder: Partial<ReminderBlock>,
): UnifiedMessage {
  const pictures = blocksOf(asked).filter(({ type }) => type === 'image')
  return write(pictures.length ? [...pictures, say(text)] : text, reminder)
}

/**
 * Both exported functions end here, so each message gets an id and a time of its own. A reworded
 * one is therefore a new message, and it carries no `source`.
 */
function write(
  content: UnifiedMessage['content'],
  reminder: Partial<ReminderBlock> | undefined,
  source?: UnifiedMessage['source'],
): UnifiedMessage {
  const message: UnifiedMessage = {
    id: nanoid(),
    role: 'user',
    content,
    createdAt: Date.now(),
    ...(source && { source }),
  }
  // A reminder whose values are all empty counts as none, and the message stays as it was built.
  return reminder && Object.values(reminder).some(Boolean) ? remind(message, reminder) : message
}

/**
 * Text without pictures stays a plain string unless it was queued; anything else becomes a list of
 * blocks.
 */
function toContent({ text, images, source, hasInterrupted }: WrittenMessage): UnifiedMessage['content'] {
  const pictures = images.map(({ mediaType, dataUrl }): ContentBlock => {
    // Keeps what follows the first comma: `data:image/png;base64,AAAA` gives `AAAA`. Without a
    // comma `indexOf` gives -1, and the whole string is kept.
    const data = dataUrl.slice(dataUrl.indexOf(',') + 1)
    return { type: 'image', source: { type: 'base64', mediaType, data } }
  })
  if (source === 'queued') {
    const said = text.trim() || (images.length ? QUEUED_IMAGE_ONLY_TEXT : text)
    // The reminder says that the earlier run finished, which does not hold for an interrupted one,
    // so it is left out there.
    return [...(hasInterrupted ? [] : [say(QUEUED_MESSAGE_SYSTEM_REMIND)]), say(said), ...pictures]
  }
  if (!images.length) return text
  // Pictures without text go alone, so that no empty text block is sent beside them.
  return text ? [...pictures, say(text)] : pictures
}

const say = (text: string): TextBlock => ({ type: 'text', text })
