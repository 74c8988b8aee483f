/*
 * Plays the Feishu platform for a bot under test, with HTTP calls for what the bot asks and a
 * WebSocket for what people write to it. A bot first fetches a token and a socket address with its
 * secret; the other calls need the latest token. `say` registers a chat and pushes an event frame,
 * which goes out a second time if no acknowledgement arrives. What the bot writes passes through
 * `take` into `sent`, and a later card update changes that same entry. Refusals are mostly JSON
 * with a code other than 0 under HTTP status 200.
 */
import { decodeFrame, encodeFrame } from './feishu-frames.ts'
import {
  type ChatPlatform,
  newId,
  PICTURE,
  type PlatformReply,
  type PlatformRequest,
  type QuotedMessage,
  type SentMessage,
  startPlatformServer,
  VOICE,
} from './platform-server.ts'

const APP = { app_id: 'cli_0123456789abcdef', app_secret: 'feishu-geheim' }
const BOT = 'ou_bot'
/** Events that the bot has not acknowledged by then are sent again. */
const ACKNOWLEDGED_MS = 3000
/**
 * Compared with the length of the JSON string that the bot sends, so the limit is 30720 characters
 * of JSON and not of visible text.
 */
const LARGEST_CARD = 30 * 1024
/** How an uploaded file has to be sent, by the type that the upload gave it. */
const MESSAGE_TYPES: Record<string, string> = { opus: 'audio', mp4: 'media', pdf: 'file', stream: 'file' }

/**
 * A card exists before any message shows it. Once it is sent, `message` points to the entry in
 * `sent`, so that updates of the card reach that entry.
 */
interface Card {
  text: string
  sequence: number
  message?: SentMessage
}

export interface Feishu extends ChatPlatform {
  /** All that the bot has asked the platform for. */
  requests: PlatformRequest[]
}

export async function startFeishu(): Promise<Feishu> {
  const sent: SentMessage[] = []
  const requests: PlatformRequest[] = []
  const cards = new Map<string, Card>()
  // The name of each chat by its id, and an empty name for a chat with one person. Ask with `has`
  // whether a chat exists, as the empty name is falsy.
  const chats = new Map<string, string>()
  // The message object itself is the key, so two messages with the same text keep their own ids.
  const ids = new Map<SentMessage, string>()
  /** Messages that were replied to, by the id under which the bot can ask for them. */
  const quoted = new Map<string, QuotedMessage>()
  // The timers that send a frame again, by the `message_id` in the frame's headers, which is not
  // the id of the chat message.
  const unacknowledged = new Map<string, NodeJS.Timeout>()
  let isValid = true
  let token = ''
  // The picture of the latest `say`. It is served for whichever message the bot names, so an
  // earlier picture of another content can't be fetched any more.
  let picture: Buffer = PICTURE
  const refuse = (code: number, msg: string) => ({ code, msg })
  const done = (data: object) => ({ code: 0, msg: 'success', data })

  // Checks and records a message for both a new one and a reply. A refused message returns before
  // anything is stored, so `sent` holds just what was accepted.
  const take = (
    chatId: string,
    { msg_type, content }: { msg_type: string; content: string },
    replyTo?: string,
  ): PlatformReply => {
    const given = JSON.parse(content)
    if (msg_type === 'text' && !given.text?.trim()) return refuse(230001, 'invalid message content')
    const card = cards.get(given.data?.card_id)
    // An uploaded file's key is its upload type, so the key tells how the file must be sent:
    // 'opus' sent as 'audio' passes, and sent as 'file' is refused. For other keys the type is
    // compared with itself and passes.
    if (msg_type !== (MESSAGE_TYPES[given.file_key] ?? msg_type))
      return refuse(230055, 'The type of file upload does not match the type of message being sent.')
    if (msg_type === 'interactive' && !card) return refuse(230099, 'Failed to create card content')
    // Joins the paragraphs of a post and takes the first element, which decides whether the post
    // counts as Markdown.
    const [drawn] = given.zh_cn?.content?.flat() ?? []
    if (msg_type === 'post' && content.length > LARGEST_CARD)
      return refuse(230025, 'The length exceeds its limit.')
    // The words come from the card, else from a post that starts with Markdown, else from the
    // plain text. Anything else, such as a file, is recorded as the JSON that the bot sent.
    const message: SentMessage = {
      chatId,
      text: card?.text ?? (drawn?.tag === 'md' ? drawn.text : msg_type === 'text' ? given.text : content),
      ...(drawn?.tag === 'md' && { isDrawn: true }),
      ...(replyTo && { replyTo }),
    }
    if (card) card.message = message
    sent.push(message)
    const message_id = newId('om_')
    ids.set(message, message_id)
    return done({ message_id })
  }

  const server = await startPlatformServer(
    (request) => {
      requests.push(request)
      const { method, path, query, headers, json } = request
      // The token call and the socket call spell the secret differently, so both names are tried.
      // A request without JSON has neither and is not known.
      const isKnown = isValid && (json?.app_secret ?? json?.AppSecret) === APP.app_secret
      if (path === '/callback/ws/endpoint') {
        if (!isKnown) return refuse(514, 'app_id or app_secret is invalid')
        const timing = { PingInterval: 120, ReconnectCount: -1, ReconnectInterval: 120, ReconnectNonce: 30 }
        return done({ URL: `${server.socketAddress}/?device_id=1&service_id=1`, ClientConfig: timing })
      }
      const call = path.replace('/open-apis/', '')
      if (call === 'auth/v3/tenant_access_token/internal') {
        if (!isKnown) return refuse(10014, 'app secret invalid')
        // A new token replaces the old one, so a call that still carries the old one is refused.
        token = newId('t-')
        return { code: 0, msg: 'ok', tenant_access_token: token, expire: 7200 }
      }
      // The two calls above come before this check because the bot has no token yet when it makes
      // them.
      if (headers.authorization !== `Bearer ${token}`)
        return [400, refuse(99991663, 'Invalid access token for authorization.')]
      if (call === 'bot/v3/info') return { code: 0, msg: 'ok', bot: { open_id: BOT, app_name: 'Desk' } }
      if (call.startsWith('contact/v3/users/'))
        return done({ user: { name: call.endsWith('ou_bob') ? 'Bob' : 'Ada' } })
      // Has to stand before the listing below, which takes the same path with whatever method is
      // left.
      if (call === 'im/v1/messages' && method === 'POST') {
        if (query.get('receive_id_type') !== 'chat_id') return refuse(99992402, 'field validation failed')
        // A chat exists from the first `say` in it, so the bot can't open one by itself.
        if (!chats.has(json.receive_id)) return refuse(230002, 'Bot/User can NOT be out of the chat.')
        return take(json.receive_id, json)
      }
      if (call === 'im/v1/messages') {
        // The platform lists the oldest messages first, unless it is asked for the latest.
        const items = ['first', 'latest'].map((text) => ({
          message_id: text,
          body: { content: JSON.stringify({ text }) },
        }))
        return done({
          items: query.get('sort_type') === 'ByCreateTimeDesc' ? items.reverse() : items.slice(0, 1),
        })
      }
      // Finds a message that `say` quoted through `repliesTo`. Other paths are not in the map and
      // go on to the checks below.
      const parent = method === 'GET' && quoted.get(call.replace('im/v1/messages/', ''))
      if (parent) return done({ items: [toItem(parent)] })
      const [, replyTo] = call.match(/^im\/v1\/messages\/([^/]+)\/reply$/) ?? []
      // `say` puts the chat after the last @ of a message id, so the id alone tells where a reply
      // belongs: 'om_5@oc_1' goes to 'oc_1'.
      if (replyTo) return take(replyTo.replace(/^.*@/, ''), json, replyTo)
      if (/^im\/v1\/messages\/[^/]+\/resources\/picture$/.test(call)) return picture
      if (/^im\/v1\/messages\/[^/]+\/resources\/voice$/.test(call)) return VOICE
      if (call.startsWith('im/v1/chats/')) {
        const id = call.split('/')[3] ?? ''
        if (call.endsWith('/members'))
          return done({ items: [{ member_id: 'ou_ada', name: 'Ada' }], has_more: false })
        return chats.has(id)
          ? done({ name: chats.get(id), chat_mode: chats.get(id) ? 'group' : 'p2p', chat_type: 'private' })
          : refuse(232011, 'no such chat')
      }
      if (call === 'im/v1/images') return done({ image_key: 'img_1' })
      if (call === 'im/v1/files') {
        // The upload is a multipart form, of which just the `file_type` field is read. That type
        // becomes the file's key, and `take` looks it up in `MESSAGE_TYPES`.
        const [, type = ''] = String(request.body).match(/name="file_type"\r\n\r\n(\w+)/) ?? []
        return done({ file_key: type })
      }
      if (call === 'cardkit/v1/cards') {
        const id = newId('card_')
        // Starts at 0, so the first update needs a sequence of at least 1.
        cards.set(id, { text: readCard(json.data), sequence: 0 })
        return done({ card_id: id })
      }
      // People can only be called by their `open_id`, and the platform names those whom it does not know.
      if (/^im\/v1\/messages\/[^/]+\/urgent_(app|sms)$/.test(call) && method === 'PATCH')
        return query.get('user_id_type') === 'open_id'
          ? done({ invalid_user_id_list: json.user_id_list.filter((id: string) => id !== 'ou_ada') })
          : refuse(99992402, 'field validation failed')
      if (call === 'drive/v1/files')
        return done({
          files: ['docx', 'bitable'].map((type) => ({ token: `${type}_1`, name: type, type })),
          has_more: false,
        })
      const table = call.match(/^bitable\/v1\/apps\/bitable_1\/tables\/tbl\/records(\/batch_\w+)?$/)
      // A path that ends in a batch call has to be a POST, and the plain list of records must not
      // be one; other pairs fall through. The answer repeats the JSON that was sent, or is an
      // empty list if there was none.
      if (table && (method === 'POST') === (table[1] !== undefined)) return done(json ?? { items: [] })
      const card = cards.get(call.replace('cardkit/v1/cards/', ''))
      if (card) {
        // All refusals come before the first change, so a refused update leaves the card, its
        // sequence and the sent message as they were.
        if (json.card.data.length > LARGEST_CARD) return refuse(200860, 'card content exceeds limit')
        // Finds Markdown images that point to a web address. An image named by an uploaded key,
        // such as `![](img_1)`, passes.
        if (/!\[[^\]]*\]\(http/.test(readCard(json.card.data)))
          return refuse(11310, 'card contains invalid image keys')
        // The sequence must grow with each update: after 3, another 3 or a 2 is refused, while 4
        // or 7 is taken.
        if (json.sequence <= card.sequence) return refuse(300317, 'sequence number compare failed')
        card.sequence = json.sequence
        card.text = readCard(json.card.data)
        // Changes the entry that already stands in `sent`, so a growing answer stays one message
        // there.
        if (card.message) card.message.text = card.text
        return done({})
      }
      return undefined
    },
    [400, refuse(99991400, 'request trigger frequency limit')],
    (socket) => {
      socket.on('message', (data) => {
        const { method, headers } = decodeFrame(data as Buffer)
        // A ping gets its pong at once. A frame with another method is taken as an acknowledgement
        // and stops the timer of the frame that it names; an unknown id stops nothing.
        if (method === 0)
          return socket.send(encodeFrame({ method: 0, headers: { type: 'pong' }, payload: '' }))
        clearTimeout(unacknowledged.get(headers.message_id ?? ''))
      })
    },
  )

  // Sends an event now and once more after `ACKNOWLEDGED_MS`, unless the bot acknowledges it
  // first. Both times it is the same frame with the same `event_id`, by which a bot can tell that
  // it is a repetition.
  const push = (message: { message_id: string } & Record<string, unknown>, sender_type = 'user') => {
    const sender = { sender_id: { open_id: 'ou_ada', user_id: 'ada' }, sender_type }
    const payload = JSON.stringify({
      schema: '2.0',
      header: { event_id: newId(), event_type: 'im.message.receive_v1', app_id: APP.app_id },
      event: { sender, message },
    })
    const id = newId('frame_')
    const headers = { type: 'event', message_id: id, sum: '1', seq: '0', trace_id: id }
    const frame = encodeFrame({ method: 1, headers, payload })
    // Reads the open sockets when it runs, so the second delivery also reaches a bot that has
    // connected since the first.
    const deliver = () => {
      for (const socket of server.sockets) socket.send(frame)
    }
    unacknowledged.set(id, setTimeout(deliver, ACKNOWLEDGED_MS))
    deliver()
  }

  // Stops the timers first, so that none stays pending once the server is gone. It stands after
  // `server.common` in the returned object and so replaces the common `close`.
  const close = async () => {
    for (const timer of unacknowledged.values()) clearTimeout(timer)
    await server.common.close()
  }
  return {
    env: { FEISHU_API_URL: server.address },
    type: 'feishu-bot',
    config: { appId: APP.app_id, appSecret: APP.app_secret },
    say(text, options = {}) {
      const { chatId = 'oc_1', messageId = newId('om_'), inGroup, mentionsBot = true, byBot } = options
      // Has to happen before the event goes out, since the bot may ask for the chat or answer in
      // it as soon as it hears of the message.
      chats.set(chatId, inGroup ? 'Orders' : '')
      const message_id = `${messageId}@${chatId}`
      // Groups whose messages are ordered by topics have a type of their own.
      const chat_type = inGroup ? (mentionsBot ? 'group' : 'topic_group') : 'p2p'
      const mentions = inGroup
        ? [{ key: '@_user_1', id: { open_id: mentionsBot ? BOT : 'ou_bob' }, name: 'Bob' }]
        : []
      // In a group the text names a person by a placeholder, and `mentions` says under the same
      // key who that is.
      const words = inGroup ? `@_user_1 ${text}` : text
      const post = {
        title: '',
        content: [[{ tag: 'text', text: words }], [{ tag: 'img', image_key: 'picture' }]],
      }
      picture = Buffer.isBuffer(options.picture) ? options.picture : PICTURE
      // If several options are given, the first of picture, voice, file and place wins. With a
      // picture the words go along in the same post; the others leave the text out.
      const [message_type, content] = options.picture
        ? ['post', post]
        : options.voice
          ? ['audio', { file_key: 'voice', duration: 900 }]
          : options.file
            ? ['file', { file_key: 'file', file_name: options.file }]
            : options.place
              ? ['location', { name: '', latitude: '52.5', longitude: '13.4' }]
              : ['text', { text: words }]
      const { repliesTo } = options
      // The bot's message is found by its text, and the latest one wins if several have the same.
      // If there is none, the quoted message gets a new id.
      const own = repliesTo?.from === 'the bot' && sent.findLast((message) => message.text === repliesTo.text)
      const parent_id = repliesTo && ((own && ids.get(own)) || newId('om_'))
      // Lets the bot fetch the quoted message by this id, because the event carries `parent_id`
      // but not the words.
      if (parent_id) quoted.set(parent_id, repliesTo)
      const message = { message_id, parent_id, chat_id: chatId, chat_type, message_type, mentions }
      push({ ...message, content: JSON.stringify(content) }, byBot ? 'app' : 'user')
      // The caller gets the id without the chat. Passing it in again for the same chat makes the
      // same `message_id`, though with a new `event_id`.
      return messageId
    },
    requests,
    sent,
    // Clearing the token cuts off a bot that already had one, and `isValid` keeps it from getting
    // another or a new socket address. Open sockets are closed as well.
    withdraw() {
      isValid = false
      token = ''
      for (const socket of server.sockets) socket.close()
    },
    ...server.common,
    close,
  }
}

/**
 * Reads the first element of the card's body and ignores the rest. A card without one throws.
 */
const readCard = (json: string): string => JSON.parse(json).body.elements[0].content

/**
 * A quoted message as the platform gives it to the bot. The bot's own messages are cards here, whose words it shows to
 * nobody.
 */
const toItem = ({ from, text }: QuotedMessage) => ({
  msg_type: from === 'the bot' ? 'interactive' : text ? 'text' : 'image',
  sender:
    from === 'the bot'
      ? { id: APP.app_id, id_type: 'app_id', sender_type: 'app' }
      : { id: `ou_${from.toLowerCase()}`, id_type: 'open_id', sender_type: 'user' },
  body: {
    content: JSON.stringify(
      from === 'the bot' ? { title: null, elements: [] } : text ? { text } : { image_key: 'picture' },
    ),
  },
})
