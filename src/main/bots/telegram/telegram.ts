import type { PluginQuote } from '#shared/services/bots.ts'
import { VOICE_NOTE } from '#shared/voice-note.ts'
import { OwnerNeeded } from '../failures.ts'
import { describeQuoted, joinText, noteFile, notePlace } from '../notes.ts'
import { isPicture, readPictures } from '../pictures.ts'
import type { OpenPlatform } from '../platform.ts'
import { listenToRelay } from '../relay.ts'
import { addressOf, askJson, toOwnTime } from '../request.ts'
import { splitText } from '../split-text.ts'

const LONGEST_MESSAGE = 4096
/** In a group, people choose "/help@OrdersBot" from a list. The names of all bots end like this. */
const COMMAND_TO_BOT = /^(\/\w+)@(\w+bot)\b/i

interface Message {
  message_id?: number
  /** In seconds. */
  date?: number
  text?: string
  /** Of a picture. */
  caption?: string
  /** The same one in several sizes, the largest last. */
  photo?: { file_id: string }[]
  voice?: Sound
  /** A sound that was sent as a file. */
  audio?: Sound
  /** Any other file, also a picture that was not to be made smaller. */
  document?: { file_id: string; file_name?: string; mime_type?: string }
  video?: { file_name?: string }
  video_note?: object
  contact?: { phone_number?: string; first_name?: string }
  location?: { latitude?: number; longitude?: number }
  sticker?: { emoji?: string }
  chat?: { id?: number; type?: string; title?: string }
  /** Set in a group that is ordered by topics, where an answer without `message_thread_id` would stand in another topic. */
  is_topic_message?: boolean
  message_thread_id?: number
  forum_topic_created?: { name?: string }
  /** The message that this one answers. In a topic, any other message names the one that began the topic. */
  reply_to_message?: Message
  /** The words that somebody has selected in the message to answer. */
  quote?: { text?: string }
  /** For somebody who writes as a group or channel, this is a name that all who do so share. */
  from?: { id?: number; is_bot?: boolean; first_name?: string; last_name?: string; username?: string }
  sender_chat?: { id?: number; title?: string }
  /** Set for what a channel has published: it comes into the channel's group by itself. */
  is_automatic_forward?: boolean
  /** The group has become a larger one, with another id. The old group tells the new id, and the new group the old one. */
  migrate_to_chat_id?: number
  migrate_from_chat_id?: number
}

interface Sound {
  file_id: string
  mime_type?: string
}

interface Answer {
  ok?: boolean
  result?: {
    message_id?: number
    file_path?: string
    username?: string
    /** Of a chat. */
    type?: string
  }
  description?: string
  error_code?: number
  parameters?: { migrate_to_chat_id?: number }
}

export const openTelegram: OpenPlatform = ({ config: { botToken, wsUrl } }, hear) => {
  const address = addressOf('TELEGRAM_API', 'https://api.telegram.org')
  let ownName: string | undefined

  /** The new ids of groups that have grown, by the old ones. */
  const nextIds = new Map<string, string>()

  const hearMove = (from: number | string | undefined, to: number | string | undefined) => {
    nextIds.set(String(from), String(to))
    hear({ chatId: String(to), messageId: '', formerId: String(from) }, () => undefined)
  }

  const call = async (method: string, json?: object, signal?: AbortSignal): Promise<Answer['result']> => {
    const url = `${address}/bot${botToken}/${method}`
    const answer = await askJson<Answer>({
      url,
      ...(json && { method: 'POST', json }),
      ...(signal && { signal }),
    })
    if (answer.ok === true) return answer.result
    // A group that has grown has another id from then on.
    const { migrate_to_chat_id: moved } = answer.parameters ?? {}
    if (json && moved) {
      hearMove(Object(json).chat_id, moved)
      return call(method, { ...json, chat_id: String(moved) })
    }
    const reason = answer.description ?? answer.error_code ?? `status ${answer.status}`
    // Telegram answers 404 for a token that it does not know at all.
    if (answer.status === 401 || answer.status === 404)
      throw new OwnerNeeded(`Telegram auth failed: ${reason}`)
    throw new Error(`Telegram ${method} failed: ${reason}`)
  }
  const send = async (chatId: string, message: object) => {
    const [chat_id = '', topic] = chatId.split('/')
    const place = {
      chat_id: nextIds.get(chat_id) ?? chat_id,
      ...(topic && { message_thread_id: Number(topic) }),
    }
    const result = await call('sendMessage', { ...place, ...message })
    return { messageId: String(result?.message_id ?? '') }
  }
  const findFile = async (fileId: string) => {
    const file = await call(`getFile?file_id=${encodeURIComponent(fileId)}`)
    return { url: `${address}/file/bot${botToken}/${file?.file_path}` }
  }

  const hearUpdate = ({ message }: { message?: Message }): boolean => {
    if (!message) return false
    const { chat, from, sender_chat: group, date, voice, audio, reply_to_message: parent } = message
    const words = message.text ?? message.caption ?? ''
    const { migrate_to_chat_id: nextId, migrate_from_chat_id: formerId, quote: chosen } = message
    if (nextId || formerId) {
      hearMove(formerId ?? chat?.id, nextId ?? chat?.id)
      return true
    }
    if ((from?.is_bot && !group) || message.is_automatic_forward) return true
    // A bot that is an administrator, or hears everything, also hears the commands for other bots.
    const [, , calledBot] = COMMAND_TO_BOT.exec(words) ?? []
    if (ownName && calledBot && calledBot.toLowerCase() !== ownName.toLowerCase()) return true
    const topic = message.is_topic_message ? `/${message.message_thread_id}` : ''
    const topicName = topic && parent?.forum_topic_created?.name
    const head = {
      chatId: `${chat?.id ?? ''}${topic}`,
      messageId: String(message.message_id ?? ''),
      senderId: String(group?.id ?? from?.id ?? ''),
    }
    hear({ ...head, timestamp: toOwnTime(address, (date ?? 0) * 1000) }, async () => {
      const quoted = parent && !parent.forum_topic_created ? parent : undefined
      const pictures = [message, quoted].flatMap((each) => findPicture(each)?.file_id ?? [])
      const { images, notes } = await readPictures(pictures, findFile)
      const sound = voice ?? audio
      return {
        ...head,
        content: joinText(
          words.replace(COMMAND_TO_BOT, '$1'),
          ...notes,
          ...describeShared(message),
          sound && VOICE_NOTE,
        ),
        images,
        audio: sound && { fileKey: sound.file_id, mediaType: sound.mime_type },
        chatName: [chat?.title, topicName].filter(Boolean).join(' / '),
        chatType: chat?.type === 'private' ? 'p2p' : 'group',
        senderName: nameSender(message),
        // Of a quoted message in another chat, the platform tells only the selected words.
        repliesTo: quoted || chosen ? quote(quoted ?? {}, chosen?.text, ownName) : undefined,
      }
    })
    return true
  }

  return {
    async listen(signal) {
      ownName = (await call('getMe', undefined, signal))?.username
      return listenToRelay({ address, wsUrl }, signal, hear, (message) =>
        hearUpdate(message as { message?: Message }),
      )
    },
    findVoice: findFile,
    isChannel: async (chatId) =>
      (await call('getChat', { chat_id: chatId.split('/')[0] }))?.type === 'channel',
    split: (text) => splitText(text, LONGEST_MESSAGE),
    send: (chatId, text) => send(chatId, { text }),
    reply: ({ chatId, messageId }, text) =>
      send(chatId, { text, reply_to_message_id: Number.parseInt(messageId, 10) }),
  }
}

const findPicture = ({ photo, document }: Message = {}) =>
  photo?.at(-1) ?? (isPicture(document?.mime_type) ? document : undefined)

const nameSender = ({ sender_chat, from }: Message) =>
  sender_chat?.title ?? [from?.first_name, from?.last_name].filter(Boolean).join(' ')

function quote(message: Message, chosen: string | undefined, ownName: string | undefined): PluginQuote {
  const { from, text, caption, voice, audio } = message
  const shared = [...describeShared(message), (voice ?? audio) && VOICE_NOTE]
  return {
    senderName: nameSender(message),
    isOwn: ownName !== undefined && from?.username === ownName,
    content:
      chosen || describeQuoted(joinText(text ?? caption, ...shared), findPicture(message) !== undefined),
  }
}

/** Notes for what has no words of its own. Whoever sends it waits for an answer, too. */
function* describeShared({ contact, location, sticker, document, video, video_note }: Message) {
  if (document && !isPicture(document.mime_type)) yield noteFile(document.file_name)
  if (video || video_note) yield noteFile(video?.file_name ?? 'video')
  if (contact) yield `[User shared a phone number: ${contact.phone_number} (${contact.first_name})]`
  if (location) yield notePlace(location.latitude, location.longitude)
  if (sticker) yield `[User sent a sticker: ${sticker.emoji ?? '?'}]`
}
