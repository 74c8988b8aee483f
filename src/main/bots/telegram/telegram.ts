import { VOICE_NOTE } from '#shared/voice-note.ts'
import { OwnerNeeded } from '../failures.ts'
import { joinText, readPictures } from '../pictures.ts'
import type { OpenPlatform } from '../platform.ts'
import { listenToRelay } from '../relay.ts'
import { addressOf, askJson } from '../request.ts'
import { splitText } from '../split-text.ts'

const LONGEST_MESSAGE = 4096
/** In a group, people choose "/help@OrdersBot" from a list. The names of all bots end like this. */
const COMMAND_TO_BOT = /^(\/\w+)@\w+bot\b/i

interface Update {
  message?: {
    message_id?: number
    /** In seconds. */
    date?: number
    text?: string
    /** Of a picture. */
    caption?: string
    /** The same one in several sizes, the largest last. */
    photo?: { file_id: string }[]
    voice?: Sound
    /** Sent as a file. */
    audio?: Sound
    contact?: { phone_number?: string; first_name?: string }
    location?: { latitude?: number; longitude?: number }
    sticker?: { emoji?: string }
    chat?: { id?: number; type?: string; title?: string }
    from?: { id?: number; is_bot?: boolean; first_name?: string; last_name?: string }
  }
}

interface Sound {
  file_id: string
  mime_type?: string
}

interface Answer {
  ok?: boolean
  result?: { message_id?: number; file_path?: string }
  description?: string
  error_code?: number
}

export const openTelegram: OpenPlatform = ({ config: { botToken, wsUrl } }, hear) => {
  const address = addressOf('TELEGRAM_API', 'https://api.telegram.org')

  const call = async (method: string, json?: object) => {
    const url = `${address}/bot${botToken}/${method}`
    const answer = await askJson<Answer>(json ? { url, method: 'POST', json } : { url })
    if (answer.ok === true) return answer.result
    const reason = answer.description ?? answer.error_code ?? `status ${answer.status}`
    // For a token that it does not know at all, it knows no such address.
    if (answer.status === 401 || answer.status === 404)
      throw new OwnerNeeded(`Telegram auth failed: ${reason}`)
    throw new Error(`Telegram ${method} failed: ${reason}`)
  }
  const send = async (json: object) => {
    const result = await call('sendMessage', json)
    return { messageId: String(result?.message_id ?? '') }
  }
  const findFile = async (fileId: string) => {
    const file = await call(`getFile?file_id=${encodeURIComponent(fileId)}`)
    return { url: `${address}/file/bot${botToken}/${file?.file_path}` }
  }

  const hearUpdate = ({ message }: Update): boolean => {
    if (!message) return false
    const { chat, from, date, text, caption, photo, voice, audio } = message
    if (from?.is_bot) return true
    const head = { chatId: String(chat?.id ?? ''), messageId: String(message.message_id ?? '') }
    hear({ ...head, timestamp: (date ?? 0) * 1000 }, async () => {
      const largest = photo?.at(-1)
      const { images, notes } = await readPictures(largest ? [largest.file_id] : [], findFile)
      const sound = voice ?? audio
      return {
        ...head,
        content: joinText(
          (text ?? caption)?.replace(COMMAND_TO_BOT, '$1'),
          ...notes,
          ...describeShared(message),
          sound && VOICE_NOTE,
        ),
        images,
        audio: sound && { fileKey: sound.file_id, mediaType: sound.mime_type },
        chatName: chat?.title,
        chatType: chat?.type === 'private' ? 'p2p' : 'group',
        senderId: String(from?.id ?? ''),
        senderName: [from?.first_name, from?.last_name].filter(Boolean).join(' '),
      }
    })
    return true
  }

  return {
    async listen(signal) {
      await call('getMe')
      return listenToRelay(wsUrl, signal, hear, (message) => hearUpdate(message as Update))
    },
    findVoice: findFile,
    split: (text) => splitText(text, LONGEST_MESSAGE),
    send: (chatId, text) => send({ chat_id: chatId, text }),
    reply: ({ chatId, messageId }, text) =>
      send({ chat_id: chatId, text, reply_to_message_id: Number.parseInt(messageId, 10) }),
  }
}

/** Whoever sends these waits for an answer, too. */
function* describeShared({ contact, location, sticker }: NonNullable<Update['message']>) {
  if (contact) yield `[User shared a phone number: ${contact.phone_number} (${contact.first_name})]`
  if (location) yield `[User shared a place: ${location.latitude}, ${location.longitude}]`
  if (sticker) yield `[User sent a sticker: ${sticker.emoji ?? '?'}]`
}
