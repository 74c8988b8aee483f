import {
  type ChatPlatform,
  newId,
  PICTURE,
  type PlatformReply,
  type SentMessage,
  startPlatformServer,
  VOICE,
} from './platform-server.ts'

const TOKEN = '123456:geheim'
/** It has another id now. */
export const GROWN_GROUP = '-7'
const TOO_MANY: PlatformReply = [
  429,
  {
    ok: false,
    error_code: 429,
    description: 'Too Many Requests: retry after 1',
    parameters: { retry_after: 1 },
  },
]

export async function startTelegram(): Promise<ChatPlatform> {
  const sent: SentMessage[] = []
  let isValid = true
  const refuse = (code: number, description: string) =>
    [code, { ok: false, error_code: code, description }] as [number, object]

  const server = await startPlatformServer(({ path, query, json }) => {
    if (path === `/file/bot${TOKEN}/photos/1.png`) return PICTURE
    if (path === `/file/bot${TOKEN}/voice/2.oga`) return VOICE
    const method = path.match(/^\/bot([^/]+)\/(\w+)$/)
    if (!isValid || method?.[1] !== TOKEN) return refuse(401, 'Unauthorized')
    if (method[2] === 'getMe') return { ok: true, result: { id: 1, is_bot: true, username: 'OrdersBot' } }
    if (method[2] === 'getFile') {
      const isVoice = query.get('file_id') === 'voice'
      return { ok: true, result: { file_path: isVoice ? 'voice/2.oga' : 'photos/1.png' } }
    }
    if (method[2] !== 'sendMessage') return undefined
    const { chat_id, text, reply_to_message_id, message_thread_id: topic } = json
    if (!text?.trim()) return refuse(400, 'Bad Request: message text is empty')
    if (text.length > 4096) return refuse(400, 'Bad Request: message is too long')
    if (!/^-?\d+$/.test(chat_id)) return refuse(400, 'Bad Request: chat not found')
    if (chat_id === GROWN_GROUP)
      return [
        400,
        {
          ok: false,
          error_code: 400,
          description: 'Bad Request: group chat was upgraded to a supergroup chat',
          parameters: { migrate_to_chat_id: -1007 },
        },
      ]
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
      { chatId = '42', messageId = newId(), from = 'Ada', inGroup, picture, voice, file, place } = {},
    ) {
      const chat = {
        id: Number(chatId),
        type: inGroup ? 'group' : 'private',
        ...(inGroup && { title: 'Orders' }),
      }
      const content = picture
        ? { caption: text, photo: [{ file_id: 'small' }, { file_id: 'large' }] }
        : voice
          ? { voice: { file_id: 'voice', duration: 1, mime_type: 'audio/ogg' } }
          : file
            ? { caption: text, document: { file_id: 'file', file_name: file, mime_type: 'application/pdf' } }
            : place
              ? { location: { latitude: 52.5, longitude: 13.4 } }
              : { text }
      const message = { message_id: Number(messageId), date: Math.floor(Date.now() / 1000), chat, ...content }
      server.tell({ update_id: 1, message: { ...message, from: { id: 7, is_bot: false, first_name: from } } })
      return messageId
    },
    sent,
    withdraw: () => {
      isValid = false
    },
    beBusy: server.beBusy,
    goAway: server.goAway,
    comeBack: server.comeBack,
    sendBroken: server.tell,
    listeners: () => server.sockets.size,
    close: server.close,
  }
}
