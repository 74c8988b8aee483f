import type { WebSocket } from 'ws'
import {
  type ChatPlatform,
  idOf,
  newId,
  PICTURE,
  type QuotedMessage,
  type SentMessage,
  startPlatformServer,
  VOICE,
} from './platform-server.ts'

const TOKEN = 'discord-geheim'
const BOT = { id: '999', username: 'bot', bot: true }
const HEARTBEAT_MS = 41_250
/** Intents that a bot may only ask for with the platform's leave. */
const PRIVILEGED = (1 << 1) | (1 << 8) | (1 << 15)

interface Session {
  id: string
  events: { s: number; frame: object }[]
  socket?: WebSocket | undefined
}

export async function startDiscord(): Promise<ChatPlatform> {
  const sent: SentMessage[] = []
  const sessions = new Map<string, Session>()
  let isValid = true
  /** When messages were sent, by channel: the platform takes five of them in a second. */
  const recent = new Map<string, number[]>()

  const dispatch = (session: Session, t: string, d: object) => {
    const s = session.events.length + 1
    const frame = { op: 0, t, s, d }
    session.events.push({ s, frame })
    session.socket?.send(JSON.stringify(frame))
  }

  const server = await startPlatformServer(
    ({ method, path, headers, json }) => {
      if (path === '/cdn/picture.png') return PICTURE
      if (path === '/cdn/voice-message.ogg') return VOICE
      if (!headers['user-agent']?.includes('DiscordBot ('))
        return [403, { message: 'internal network error', code: 40333 }]
      if (!isValid || headers.authorization !== `Bot ${TOKEN}`)
        return [401, { message: '401: Unauthorized', code: 0 }]
      if (path === '/api/v10/users/@me') return BOT
      const [, channel = '', rest] = path.match(/^\/api\/v10\/channels\/(\d+)(\/messages)?$/) ?? []
      if (!channel) return [404, { message: 'Unknown Channel', code: 10003 }]
      if (method === 'GET' && !rest) return { id: channel, name: 'help-install' }
      if (!json.content?.trim()) return [400, { message: 'Cannot send an empty message', code: 50006 }]
      if (json.content.length > 2000) return [400, { message: 'Invalid Form Body', code: 50035 }]
      const times = (recent.get(channel) ?? []).filter((time) => time > Date.now() - 1000)
      if (times.length === 5)
        return [429, { message: 'You are being rate limited.', retry_after: 0.3, global: false }]
      recent.set(channel, [...times, Date.now()])
      const replyTo = json.message_reference?.message_id
      sent.push({ chatId: channel, text: json.content, ...(replyTo && { replyTo }) })
      const message = { id: newId(), channel_id: channel, content: json.content, author: BOT, mentions: [] }
      // The platform sends a bot its own messages as well.
      for (const session of sessions.values()) dispatch(session, 'MESSAGE_CREATE', message)
      return message
    },
    [429, { message: 'You are being rate limited.', retry_after: 0.3, global: false }],
    (socket) => {
      let session: Session | undefined
      const send = (frame: object) => socket.send(JSON.stringify(frame))
      send({ op: 10, d: { heartbeat_interval: HEARTBEAT_MS } })
      socket.on('message', (data) => {
        const { op, d } = JSON.parse(String(data))
        if (op === 1) return send({ op: 11 })
        if (op !== 2 && op !== 6) return socket.close(4001, 'Unknown opcode')
        if (session) return socket.close(4005, 'Already authenticated')
        if (!isValid || d.token !== TOKEN) return socket.close(4004, 'Authentication failed')
        if (op === 2) {
          if (d.intents & PRIVILEGED) return socket.close(4014, 'Disallowed intent(s)')
          session = { id: newId('session-'), events: [], socket }
          sessions.set(session.id, session)
          // The address that the platform names for a reconnect leads to a machine that is gone by then.
          const resume_gateway_url = 'ws://127.0.0.1:1'
          return dispatch(session, 'READY', { session_id: session.id, resume_gateway_url, user: BOT })
        }
        session = sessions.get(d.session_id)
        if (!session) return send({ op: 9, d: false })
        session.socket = socket
        for (const { s, frame } of session.events) if (s > d.seq) send(frame)
        dispatch(session, 'RESUMED', {})
      })
      socket.on('close', () => {
        if (session?.socket === socket) session.socket = undefined
      })
    },
  )

  /** The quoted message. In a server, the bot sees only the texts of its own messages and of those addressed to it. */
  const quote = ({ from, text = '' }: QuotedMessage, inGroup = false) => {
    const isOwn = from === 'the bot'
    const isShown = isOwn || !inGroup
    return {
      id: newId(),
      type: 0,
      content: isShown ? text : '',
      author: isOwn ? BOT : { id: String(idOf(from)), username: from },
      attachments:
        isShown && !text ? [{ url: `${server.address}/cdn/picture.png`, content_type: 'image/png' }] : [],
    }
  }

  return {
    env: { DISCORD_API_URL: server.address, DISCORD_GATEWAY_URL: server.socketAddress },
    type: 'discord-bot',
    config: { botToken: TOKEN },
    say(text, options = {}) {
      const {
        chatId = '77',
        messageId = newId(),
        from = 'Ada',
        byBot,
        inGroup,
        mentionsBot = true,
        picture,
        voice,
        file,
        repliesTo,
      } = options
      const isCalled = inGroup && mentionsBot
      const attachments = picture
        ? [{ url: `${server.address}/cdn/picture.png`, content_type: 'image/png' }]
        : voice
          ? [{ url: `${server.address}/cdn/voice-message.ogg`, content_type: 'audio/ogg', duration_secs: 1 }]
          : file
            ? [{ url: `${server.address}/cdn/${file}`, content_type: 'application/pdf', filename: file }]
            : []
      const message = {
        id: messageId,
        channel_id: chatId,
        ...(inGroup && { guild_id: '1' }),
        // Of a message that does not mention it, the bot only learns that it is there.
        content: voice || (inGroup && !mentionsBot) ? '' : `${isCalled ? `<@${BOT.id}> ` : ''}${text}`,
        timestamp: new Date().toISOString(),
        author: { id: String(idOf(from)), username: from, ...(byBot && { bot: true }) },
        mentions: isCalled ? [BOT] : [],
        attachments,
        ...(repliesTo && { type: 19, referenced_message: quote(repliesTo, inGroup) }),
      }
      for (const session of sessions.values()) dispatch(session, 'MESSAGE_CREATE', message)
      return messageId
    },
    sent,
    withdraw() {
      isValid = false
      for (const socket of server.sockets) socket.close(4004, 'Authentication failed')
    },
    ...server.common,
  }
}
