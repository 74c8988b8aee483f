/** What somebody has written to the bot, as the platform tells it. */
import type { PluginQuote } from '#shared/services/bots.ts'
import { describeQuoted, joinText, noteFile, UNHEARD_VOICE } from '../notes.ts'

export const ROBOT_TOPIC = '/v1.0/im/bot/messages/get'

export interface RobotMessage {
  msgtype?: string
  text?: {
    content?: string
    /** The message that this one answers. Of a card, the platform tells no words. */
    repliedMsg?: { senderId?: string; content?: { text?: string } }
  }
  /** Set for all types of messages except plain texts. */
  content?: {
    downloadCode?: string
    fileName?: string
    /** Of a voice message: what the platform has understood. */
    recognition?: string
    richText?: { text?: string; downloadCode?: string }[]
  }
  msgId?: string
  createAt?: number | string
  conversationId?: string
  /** "1" is a chat with one person. */
  conversationType?: string
  conversationTitle?: string
  senderStaffId?: string
  senderId?: string
  senderNick?: string
  /** The `senderId` of the bot's own messages. */
  chatbotUserId?: string
  sessionWebhook?: string
  sessionWebhookExpiredTime?: number
}

export function readContent({ msgtype, text, content }: RobotMessage): { text: string; pictures: string[] } {
  const parts = content?.richText ?? []
  // Files, videos and recordings have a `downloadCode`, too.
  const shown = msgtype === 'picture' ? [content] : parts
  const pictures = shown.flatMap((part) => part?.downloadCode ?? [])
  const words = [
    unwrap(text?.content),
    parts.map((part) => part.text ?? '').join(''),
    content?.recognition,
    msgtype === 'audio' && !content?.recognition ? UNHEARD_VOICE : undefined,
    msgtype === 'file' || msgtype === 'video' ? noteFile(content?.fileName ?? msgtype) : undefined,
  ]
  return { text: joinText(...words).trim(), pictures }
}

export function readQuote({ text, chatbotUserId }: RobotMessage): PluginQuote | undefined {
  const { senderId, content } = text?.repliedMsg ?? {}
  const isOwn = senderId !== undefined && senderId === chatbotUserId
  return text?.repliedMsg && { senderName: '', isOwn, content: describeQuoted(content?.text?.trim(), false) }
}

/** Some clients wrap the text in an object once more. */
function unwrap(text: string | undefined): string | undefined {
  if (!text?.trimStart().startsWith('{')) return text
  try {
    const { content } = JSON.parse(text)
    return typeof content === 'string' ? content : text
  } catch {
    return text
  }
}
