/*
 * Plays the WhatsApp Cloud API for a bot under test. Calls need the bearer token, and an accepted
 * text gets an id at once, whether or not it will be delivered. `say` marks its sender as someone
 * the bot may write to, and texts to others are later reported as failed in place of being added
 * to `sent`. Messages and status reports both go out over the WebSocket, in the same nested
 * envelope.
 */
import {
  type ChatPlatform,
  newId,
  PICTURE,
  type PlatformReply,
  type SentMessage,
  startPlatformServer,
  VOICE,
} from './platform-server.ts'

const TOKEN = 'whatsapp-geheim'
const TOO_MANY: PlatformReply = [
  400,
  { error: { message: '(#4) Application request limit reached', type: 'OAuthException', code: 4 } },
]

export interface WhatsApp extends ChatPlatform {
  /** Tells the bot what has become of the last message that the platform took from it. */
  report(status: 'delivered' | 'failed'): void
}

export async function startWhatsApp(): Promise<WhatsApp> {
  const sent: SentMessage[] = []
  /** The platform lets a business write to nobody who has not written first. */
  const writers = new Set<string>()
  let isValid = true
  // The id of the last text that was accepted, including one to somebody who has not written.
  // `report` refers to it, so it makes sense only after the bot has sent something.
  let latest = ''
  /** The ids of all messages, whoever wrote them, by their text. */
  const ids = new Map<string, string>()
  const refuse = (status: number, code: number, message: string) =>
    [status, { error: { code, message } }] as [number, object]

  const server = await startPlatformServer(({ path, headers, json }) => {
    if (!isValid || headers.authorization !== `Bearer ${TOKEN}`)
      return refuse(401, 190, 'Error validating access token: The session has been invalidated')
    // A picture takes two steps: the call with its id gives an address, and this address gives the
    // bytes. Without a `user-agent` header the download falls through to the refusal for unknown
    // paths.
    if (path === '/media' && headers['user-agent']) return PICTURE
    if (path === '/voice' && headers['user-agent']) return VOICE
    if (path === '/v18.0/picture') return { url: `${server.address}/media`, mime_type: 'image/png' }
    if (path === '/v18.0/voice') return { url: `${server.address}/voice`, mime_type: 'audio/ogg' }
    if (path === '/v18.0/555') return { id: '555', display_phone_number: '+1 555' }
    // An unknown path is refused here with 400, so the shared server's 404 is not used.
    if (path !== '/v18.0/555/messages') return refuse(400, 100, 'Unsupported get request')
    const { body } = json.text
    if (!body?.trim()) return refuse(400, 100, 'The parameter text["body"] is required.')
    if (body.length > 4096)
      return refuse(400, 100, 'Param text["body"] must be at most 4096 characters long.')
    latest = newId('wamid.')
    // If the same text is sent twice, the later id replaces the earlier one, and a reply to these
    // words refers to the later message.
    ids.set(body, latest)
    if (writers.has(json.to)) sent.push({ chatId: json.to, text: body })
    // A message to somebody who has never written is accepted too, and only reported as failed later.
    else setTimeout(report, 50, 'failed', latest)
    return { messages: [{ id: latest }] }
  }, TOO_MANY)

  // For 'delivered' the errors are undefined, and `JSON.stringify` leaves the field out.
  const report = (status: 'delivered' | 'failed', id: string) => {
    const errors = status === 'failed' ? [{ code: 131047, title: 'Re-engagement message' }] : undefined
    server.tell({ entry: [{ changes: [{ value: { statuses: [{ id, status, errors }] } }] }] })
  }

  return {
    env: { WHATSAPP_API_URL: server.address },
    type: 'whatsapp-bot',
    config: { phoneNumberId: '555', accessToken: TOKEN, wsUrl: server.socketAddress },
    say(
      text,
      {
        chatId = '4917',
        messageId = newId('wamid.'),
        from = 'Ada',
        picture,
        voice,
        file,
        place,
        repliesTo,
      } = {},
    ) {
      // From here on the bot's texts to this chat are added to `sent`. Without a `say` before it,
      // such a text ends as a failed report.
      writers.add(chatId)
      // Looks the quoted text up before the new message is stored under its own, so a reply that
      // repeats the words of its parent still points to the parent. Unknown words get a new id
      // that belongs to no message.
      const parent = repliesTo && (ids.get(repliesTo.text ?? '') ?? newId('wamid.'))
      ids.set(text, messageId)
      // Picture goes before voice, voice before file, and file before place. The text becomes the
      // caption of a picture or a file and is dropped for a voice message or a location.
      const content = picture
        ? { type: 'image', image: { id: 'picture', caption: text } }
        : voice
          ? { type: 'audio', audio: { id: 'voice', mime_type: 'audio/ogg; codecs=opus', voice: true } }
          : file
            ? { type: 'document', document: { id: 'file', caption: text, filename: file } }
            : place
              ? { type: 'location', location: { latitude: 52.5, longitude: 13.4 } }
              : { type: 'text', text: { body: text } }
      const message = {
        id: messageId,
        from: chatId,
        timestamp: String(Math.floor(Date.now() / 1000)),
        ...(parent && { context: { from: '555', id: parent } }),
        ...content,
      }
      // The sender's name stands beside the message and not in it; the two are linked by `wa_id`,
      // which equals the message's `from`.
      const contacts = [{ wa_id: chatId, profile: { name: from } }]
      server.tell({ entry: [{ changes: [{ value: { contacts, messages: [message] } }] }] })
      return messageId
    },
    sent,
    report: (status) => report(status, latest),
    // Calls get a 401 from now on, media included. The WebSocket stays open, so `say` still
    // reaches the bot.
    withdraw: () => {
      isValid = false
    },
    ...server.common,
  }
}
