/** A message from a bot's chat, as the conversation keeps it and models read it. */
import { nanoid } from 'nanoid'
import type { PluginSessionTask } from '#shared/services/bots.ts'
import type { ContentBlock, UnifiedMessage } from '../../base/api/messages.ts'
import { oneLine, withoutOwnTags } from './outside-text.ts'

export function toChatMessage(task: PluginSessionTask, seesPictures: boolean): UnifiedMessage {
  const { images = [], isInit } = task
  const said = isInit ? task.content : quote(task) + withoutOwnTags(task.content).replace(QUOTING, '(')
  const text = task.chatType === 'group' && !isInit ? sign(said, task) : said
  const message = { id: nanoid(), role: 'user' as const, source: 'bot' as const, createdAt: Date.now() }
  if (!images.length) return { ...message, content: text }
  const pictures = images.map(
    ({ mediaType, base64 }): ContentBlock => ({
      type: 'image',
      source: { type: 'base64', mediaType, data: base64 },
    }),
  )
  return seesPictures
    ? { ...message, content: [...pictures, { type: 'text', text }] }
    : { ...message, content: `${text}\n${NOT_SEEN}` }
}

const NOT_SEEN = '[User sent an image, but the current model does not support vision.]'

/** How a quote begins. Nobody may begin like this himself, and put words into somebody else's mouth. */
const QUOTING = /\[(?=\s*in reply to)/gi

/** Puts the quoted message before the text, under the name of whoever wrote it: the sender shows it, but has not said it. */
function quote({ repliesTo }: PluginSessionTask): string {
  if (!repliesTo) return ''
  const { senderName, isOwn, content } = repliesTo
  const name = oneLine(senderName).replace(/["“”„]/g, "'")
  const whom = isOwn ? 'what you have written' : name ? `what "${name}" has written` : 'this message'
  return `[In reply to ${whom}:]\n${withoutOwnTags(content).replace(/^/gm, '> ')}\n\n`
}

/** In a group it counts who has said something, and nobody can speak for another by beginning a line with his name. */
function sign(text: string, { senderName, senderId }: PluginSessionTask): string {
  const name = oneLine(senderName || senderId || '') || 'unknown'
  return /[\n\r\u2028\u2029]/.test(text) ? `${name}:\n${text.replace(/^/gm, '  ')}` : `${name}: ${text}`
}
