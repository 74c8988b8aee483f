import { errorMessage } from '#shared/error-message.ts'
import { forgetOldest } from '#shared/forget-oldest.ts'
import { VOICE_NOTE } from '#shared/voice-note.ts'
import { describeQuoted, joinText } from '../notes.ts'
import { listenInProcess } from '../own-process.ts'
import { readPictures } from '../pictures.ts'
import type { GrowingMessage, OpenPlatform } from '../platform.ts'
import { countBytes, cutMarkdown, splitMarkdown, splitText } from '../split-text.ts'
import { createFeishuApi, getFeishuAddress, type HistoryItem, Refused } from './api.ts'
import { type Mention, readMessage } from './read-message.ts'

/** The platform takes 150 KB of a request, and shows no more than 30 KB of a card or a rich text. */
const LONGEST_MESSAGE_BYTES = 100_000
const LONGEST_CARD_BYTES = 25_000
/** Markdown that a plain message would show as it was typed. Lists are missing, since they look well there, too. */
const MARKDOWN = /^#{1,6} |^\||```|\*\*|`[^`\n]+`|\]\(/m
/** People mostly answer to a card soon after it was sent. */
const KNOWN_CARDS = 200
const CLIENT = new URL('./events-process.ts', import.meta.url)

interface MessageEvent {
  message?: {
    chat_id?: string
    message_id?: string
    /** The message that this one answers. */
    parent_id?: string
    message_type?: string
    /** Other than "p2p", it is a group of one kind or another. */
    chat_type?: string
    /** JSON text. */
    content?: string
    mentions?: Mention[]
  }
  sender?: { sender_id?: { open_id?: string; user_id?: string }; sender_type?: string }
}

interface VoiceContent {
  file_key?: string
  file_name?: string
  media_type?: string
  duration?: number
}

export const openFeishu: OpenPlatform = ({ name, config }, hear) => {
  const { appId = '', appSecret = '' } = config
  const api = createFeishuApi(appId, appSecret)
  const chatNames = new Map<string, string>()
  const userNames = new Map<string, string>()
  /** The texts of the latest cards by message: the platform tells nobody the words of a card. */
  const cardTexts = new Map<string, string>()
  let ownId = ''

  /** In a group the bot only answers messages that mention it or all members. */
  const isCalled = (mentions: Mention[]) =>
    mentions.some(
      ({ key, id, name: called }) =>
        key === '@_all' || (ownId ? id?.open_id === ownId : Boolean(name) && called === name),
    )

  const remember = async (
    names: Map<string, string>,
    id: string,
    find: () => Promise<string | undefined>,
  ) => {
    const found = names.get(id) || (await find())
    if (found) names.set(id, found)
    return found
  }

  const nameUser = (id: string, type: string) => remember(userNames, id, () => api.getUserName(id, type))

  /** Reads the message that somebody answers to. Its pictures are found by that message's own id. */
  const readParent = async (id: string) => {
    const { msg_type = 'text', sender = {}, body, mentions = [] } = (await api.getMessage(id)) ?? {}
    const isOwn = sender.id === appId
    const { text, pictures } = readMessage(msg_type, body?.content ?? '', mentions)
    const { images } = await readPictures(pictures, (key) => api.findResource(id, key, 'image'))
    const senderName = (sender.sender_type === 'user' && (await nameUser(sender.id ?? '', 'open_id'))) || ''
    const words = msg_type === 'audio' ? VOICE_NOTE : cardTexts.get(id) || text
    return { images, quote: { senderName, isOwn, content: describeQuoted(words, images.length > 0) } }
  }

  const hearMessage = ({ message = {}, sender }: MessageEvent) => {
    const { chat_id: chatId = '', message_id: messageId = '', message_type: type = 'text' } = message
    const { content = '{}', mentions = [], parent_id: parentId } = message
    const chatType = (message.chat_type || 'p2p') === 'p2p' ? 'p2p' : 'group'
    // Two bots that call each other would go on for ever.
    if (sender?.sender_type === 'app') return
    if (chatType === 'group' && !isCalled(mentions)) return
    const { open_id, user_id } = sender?.sender_id ?? {}
    const senderId = open_id || user_id || ''
    const voice: VoiceContent = type === 'audio' ? Object(parse(content)) : {}
    const { text, pictures } =
      type === 'audio' ? { text: '', pictures: [] } : readMessage(type, content, mentions)
    if (!text && !pictures.length && !voice.file_key) return

    const head = { chatId, messageId, senderId }
    hear(head, async () => {
      const [{ images, notes }, senderName, ownName, parent] = await Promise.all([
        readPictures(pictures, (key) => api.findResource(messageId, key, 'image')),
        nameUser(senderId, open_id ? 'open_id' : 'user_id'),
        remember(chatNames, chatId, async () => (await api.getChatInfo(chatId))?.name),
        parentId ? readParent(parentId) : undefined,
      ])
      return {
        ...head,
        content: joinText(text, ...notes, voice.file_key && VOICE_NOTE),
        images: [...images, ...(parent?.images ?? [])],
        repliesTo: parent?.quote,
        audio: voice.file_key
          ? {
              fileKey: voice.file_key,
              fileName: voice.file_name,
              mediaType: voice.media_type,
              durationMs: typeof voice.duration === 'number' ? voice.duration : undefined,
            }
          : undefined,
        chatName: ownName || (chatType === 'p2p' ? senderName : undefined),
        chatType,
        senderName: senderName || senderId,
      }
    })
  }

  return {
    feishu: api,
    findVoice: (fileKey, messageId) => api.findResource(messageId, fileKey, 'file'),
    async listen(signal) {
      api.token.forget()
      await api.token.get()
      ownId = await api.getBotInfo().then(
        ({ openId }) => openId,
        (error) => {
          console.warn('[Feishu] A group can only call the bot by its name here:', errorMessage(error))
          return ownId
        },
      )
      const credentials = { appId, appSecret, domain: getFeishuAddress() }
      return listenInProcess(CLIENT, credentials, signal, (event) => hearMessage(event as MessageEvent))
    },

    split(text) {
      if (readEnvelope(text)) return [text]
      return MARKDOWN.test(text)
        ? splitMarkdown(text, LONGEST_CARD_BYTES, countJsonBytes)
        : splitText(text, LONGEST_MESSAGE_BYTES, countBytes)
    },
    send(chatId, text) {
      const envelope = readEnvelope(text)
      return envelope
        ? api.sendMessage(chatId, envelope.type, envelope.content)
        : sendDrawn(text, (type, content) => api.sendMessage(chatId, type, content))
    },
    reply: ({ messageId }, text) =>
      sendDrawn(text, (type, content) => api.replyMessage(messageId, type, content)),
    async getMessages(chatId, count) {
      const items = await api.getMessages(chatId, count)
      return items.map((raw) => ({
        id: raw.message_id ?? '',
        senderId: raw.sender?.sender_id ?? raw.sender?.id ?? '',
        senderName: '',
        chatId,
        content: readHistoryText(raw),
        timestamp: Number.parseInt(raw.create_time ?? '', 10) || Date.now(),
        raw,
      }))
    },
    async listGroups() {
      const chats = await api.listChats()
      return chats.map((raw) => ({
        id: raw.chat_id ?? '',
        name: raw.name ?? '',
        memberCount: raw.member_count,
        raw,
      }))
    },

    async openGrowingMessage(chatId, text, replyTo): Promise<GrowingMessage> {
      const cardId = await api.createCard(toCardText(text) || '⏳ Thinking...', name || 'AI Assistant')
      const { messageId } = await (replyTo ? api.replyCard(replyTo, cardId) : api.sendCard(chatId, cardId))
      let sequence = 0
      return {
        cut: (text) => cutMarkdown(text, LONGEST_CARD_BYTES, countJsonBytes),
        show(text, isLast) {
          cardTexts.set(messageId, text)
          forgetOldest(cardTexts, KNOWN_CARDS)
          return api.updateCard(cardId, toCardText(text), ++sequence, isLast)
        },
      }
    },
  }
}

/** Sends a text with Markdown as a rich text, and as a plain one if the platform refuses that. */
async function sendDrawn(
  text: string,
  send: (type: string, content: string) => Promise<{ messageId: string }>,
): Promise<{ messageId: string }> {
  const plain = JSON.stringify({ text: withoutCallToAll(text) })
  if (!MARKDOWN.test(text)) return send('text', plain)
  const content = [[{ tag: 'md', text: toCardText(text) }]]
  return send('post', JSON.stringify({ zh_cn: { content } })).catch((error) => {
    if (error instanceof Refused) return send('text', plain)
    throw error
  })
}

const countJsonBytes = (text: string) => countBytes(JSON.stringify(text))

/**
 * Disarms mentions of a whole group, whatever somebody has the agent write. There is a tool for that, which can be switched
 * off.
 */
function withoutCallToAll(text: string): string {
  let called = 0
  return text.replace(/<at\b([^>]*)/gi, (tag, people: string) => {
    called += people.split(',').length
    return /\ball\b/i.test(people) || called > MOST_CALLED ? `‹${tag.slice(1)}` : tag
  })
}

/** A text with more mentions could call a whole group one by one. */
const MOST_CALLED = 5

/** Turns pictures into links, since a card takes only those that were uploaded for it. Code stays as it is. */
const toCardText = (text: string) =>
  withoutCallToAll(text).replace(
    /(```[\s\S]*?(?:```|$)|`[^`\n]*`)|!\[([^\]]*)\]\(/g,
    (_, code, name) => code ?? `[${name || '🖼️'}](`,
  )

/**
 * Reads a text that is itself a message in the platform's form, such as a rich text or a card. Undefined for any other text,
 * and for a message that mentions the whole group or too many people.
 */
function readEnvelope(text: string): { type: string; content: string } | undefined {
  if (!text.trimStart().startsWith('{')) return undefined
  const { msg_type: type, content } = Object(parse(text))
  if (typeof type !== 'string' || !type || content === undefined || content === null) return undefined
  const whole = type === 'text' ? { text: String(Object(content).text ?? content) } : content
  const json = withoutCallToAll(JSON.stringify(whole))
  const called = json.match(/"tag":"at"/g) ?? []
  const isForAll = json.includes('"user_id":"all"') || called.length > MOST_CALLED
  return isForAll ? undefined : { type, content: json }
}

function readHistoryText({ body }: HistoryItem): string {
  const content = body?.content ?? ''
  return readMessage('post', content, []).text || content
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}
