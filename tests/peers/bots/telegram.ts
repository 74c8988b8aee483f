/*
 * Plays the Telegram Bot API for a bot under test. Calls arrive by HTTP with the token in the
 * path, and accepted messages are added to `sent`; updates go out over the shared server's
 * WebSocket, whose address is part of `config`. `say` builds an update from its options, and
 * `grow` moves a group to another id, after which calls to the old id are refused with the new
 * one. Refusals carry the same number as HTTP status and as `error_code`.
 */
import {
  type ChatPlatform,
  idOf,
  newId,
  PICTURE,
  type PlatformReply,
  type QuotedMessage,
  type SentMessage,
  startPlatformServer,
  VOICE,
} from './platform-server.ts'

const TOKEN = '123456:geheim'
/** A group that was made a larger one, and so has another id now. */
export const GROWN_GROUP = '-7'
/** A channel in which the bot's owner publishes. */
export const CHANNEL = '-1001234567890'
const BOT = { id: 1, is_bot: true, first_name: 'Orders', username: 'OrdersBot' }
const TOO_MANY: PlatformReply = [
  429,
  {
    ok: false,
    error_code: 429,
    description: 'Too Many Requests: retry after 1',
    parameters: { retry_after: 1 },
  },
]

export interface Telegram extends ChatPlatform {
  /** The platform makes a group a larger one, which has another id. */
  grow(chatId: string, nextId: string): void
}

export async function startTelegram(): Promise<Telegram> {
  const sent: SentMessage[] = []
  // Old ids of groups and their new ones, both as strings. `GROWN_GROUP` is in it from the start,
  // so a bot can run into the refusal without having seen the updates that `grow` sends.
  const grown = new Map([[GROWN_GROUP, '-1007']])
  let isValid = true
  const refuse = (code: number, description: string) =>
    [code, { ok: false, error_code: code, description }] as [number, object]

  const server = await startPlatformServer(({ path, query, json }) => {
    // The paths of files don't fit the pattern for methods below, so they have to be answered
    // before it, or they would end as 'Unauthorized'.
    if (path === `/file/bot${TOKEN}/photos/1.png`) return PICTURE
    if (path === `/file/bot${TOKEN}/voice/2.oga`) return VOICE
    // Splits '/bot123456:geheim/getMe' into the token and 'getMe'. A path of another form yields
    // no token and is refused like a wrong one.
    const method = path.match(/^\/bot([^/]+)\/(\w+)$/)
    if (!isValid || method?.[1] !== TOKEN) return refuse(401, 'Unauthorized')
    if (method[2] === 'getMe') return { ok: true, result: BOT }
    if (method[2] === 'getFile') {
      const isVoice = query.get('file_id') === 'voice'
      return { ok: true, result: { file_path: isVoice ? 'voice/2.oga' : 'photos/1.png' } }
    }
    // For a method that is not played here the shared server answers 404.
    if (!['sendMessage', 'getChat'].includes(method[2] ?? '')) return undefined
    const { chat_id, text, reply_to_message_id, message_thread_id: topic } = json
    // Comes before the other checks, so even an empty text to an old id gets the new id back. The
    // keys are strings, and a `chat_id` sent as a number would not be found.
    const nextId = grown.get(chat_id)
    if (nextId)
      return [
        400,
        {
          ok: false,
          error_code: 400,
          description: 'Bad Request: group chat was upgraded to a supergroup chat',
          parameters: { migrate_to_chat_id: Number(nextId) },
        },
      ]
    if (method[2] === 'getChat') return { ok: true, result: { id: Number(chat_id), type: typeOf(chat_id) } }
    if (!text?.trim()) return refuse(400, 'Bad Request: message text is empty')
    // A text of 4096 characters still passes, and one of 4097 is refused whole and not cut.
    if (text.length > 4096) return refuse(400, 'Bad Request: message is too long')
    if (!/^-?\d+$/.test(chat_id)) return refuse(400, 'Bad Request: chat not found')
    // A message in a topic is recorded under both ids: topic 3 of chat '-1007' becomes '-1007/3'.
    sent.push({
      chatId: topic ? `${chat_id}/${topic}` : chat_id,
      text,
      ...(reply_to_message_id && { replyTo: String(reply_to_message_id) }),
    })
    return { ok: true, result: { message_id: Number(newId()) } }
  }, TOO_MANY)

  return {
    env: { TELEGRAM_API_URL: server.address },
    type: 'telegram-bot',
    config: { botToken: TOKEN, wsUrl: `${server.socketAddress}/relay?key=relay-geheim` },
    say(
      text,
      {
        chatId = '42',
        messageId = newId(),
        from = 'Ada',
        inGroup,
        picture,
        voice,
        file,
        place,
        repliesTo,
      } = {},
    ) {
      const chat = {
        id: Number(chatId),
        type: inGroup ? 'group' : 'private',
        ...(inGroup && { title: 'Orders' }),
      }
      // The first option that is set wins, in the order picture, voice, file, place. A picture or
      // a file carries the text as its caption; a voice message or a location drops it.
      const content = picture
        ? { caption: text, photo: [{ file_id: 'small' }, { file_id: 'large' }] }
        : voice
          ? { voice: { file_id: 'voice', duration: 1, mime_type: 'audio/ogg' } }
          : file
            ? { caption: text, document: { file_id: 'file', file_name: file, mime_type: 'application/pdf' } }
            : place
              ? { location: { latitude: 52.5, longitude: 13.4 } }
              : { text }
      // The chat with one person has his id.
      const sender = { id: inGroup ? idOf(from) : chat.id, is_bot: false, first_name: from }
      // The quoted message travels whole inside the update, so the bot has nothing to fetch. It is
      // placed in the same chat as the reply.
      const reply = repliesTo && { reply_to_message: { ...quote(repliesTo), chat } }
      server.tell(toUpdate({ message_id: Number(messageId), from: sender, chat, ...reply, ...content }))
      return messageId
    },
    // Notes the new id before telling the bot, so that an answer to the old id is refused from
    // then on. Two updates follow: one in the old chat that names the new id, and one in the new
    // chat that names the old.
    grow(chatId, nextId) {
      grown.set(chatId, nextId)
      const [id, next] = [Number(chatId), Number(nextId)]
      const from = { id: idOf('Ada'), is_bot: false, first_name: 'Ada' }
      const group = { id, type: 'group', title: 'Orders' }
      server.tell(toUpdate({ message_id: Number(newId()), from, chat: group, migrate_to_chat_id: next }))
      const larger = { ...group, id: next, type: 'supergroup' }
      server.tell(toUpdate({ message_id: 1, from, chat: larger, migrate_from_chat_id: id }))
    },
    sent,
    withdraw: () => {
      isValid = false
    },
    ...server.common,
  }
}

/**
 * The order matters, as the prefixes overlap: `CHANNEL` starts with '-100' too, and '-1007' also
 * with '-'. So '-1007' is a supergroup, '-7' a group and '42' private.
 */
const typeOf = (chatId: string) =>
  chatId === CHANNEL
    ? 'channel'
    : chatId.startsWith('-100')
      ? 'supergroup'
      : chatId.startsWith('-')
        ? 'group'
        : 'private'

/**
 * The `update_id` is new each time, even when `say` repeats a `messageId`, so a bot can't
 * recognise the repetition by it.
 */
const toUpdate = (message: object) => ({
  update_id: Number(newId()),
  message: { date: Math.floor(Date.now() / 1000), ...message },
})

/**
 * Dates the quoted message an hour back and gives it a fresh id. Without a text it becomes a
 * photo.
 */
const quote = ({ from, text }: QuotedMessage) => ({
  message_id: Number(newId()),
  date: Math.floor(Date.now() / 1000) - 3600,
  from: from === 'the bot' ? BOT : { id: idOf(from), is_bot: false, first_name: from },
  ...(text ? { text } : { photo: [{ file_id: 'small' }, { file_id: 'large' }] }),
})
