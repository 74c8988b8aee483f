/*
 * Connects a bot to Discord: events come in over a gateway connection, and what the bot sends or
 * looks up goes out as HTTP requests that share one token and one way of judging answers. `listen`
 * asks for the bot's own id before it connects, because filtering messages, stripping mentions and
 * marking quotes as the bot's own all compare with that id. A message that passes the filter is
 * announced at once with its chat, sender and time; a function handed along with it loads the
 * pictures, the quote and the channel name.
 */
import type { PluginQuote } from '#shared/services/bots.ts'
import { VOICE_NOTE } from '#shared/voice-note.ts'
import { OwnerNeeded } from '../failures.ts'
import { describeQuoted, joinText, noteFile } from '../notes.ts'
import { checkOwnAddress } from '../own-address.ts'
import { isPicture, readPictures } from '../pictures.ts'
import type { OpenPlatform } from '../platform.ts'
import { addressOf, askJson, toOwnTime } from '../request.ts'
import { splitMarkdown } from '../split-text.ts'
import { createGateway } from './gateway.ts'

/** Where pictures and recordings lie. */
const MEDIA = ['discordapp.com', 'discordapp.net']
/** Discord turns away clients that do not name themselves in this form. */
const USER_AGENT = 'DiscordBot (Zenthari, 1.0)'
/**
 * Counts for one message. `send` and `reply` do not check it, so longer text has to go through
 * `split` first.
 */
const LONGEST_MESSAGE = 2000

interface Message {
  id: string
  channel_id: string
  /** Left out of direct messages. */
  guild_id?: string
  content?: string
  timestamp?: string
  author?: { id: string; username?: string; global_name?: string; bot?: boolean }
  mentions?: { id: string }[]
  attachments?: { url: string; content_type?: string; filename?: string }[]
  /**
   * The message that this one answers, if it still exists. In servers, the platform shows bots no words that are not for
   * them.
   */
  referenced_message?: Message | null
}

interface Answer {
  id?: string
  name?: string
  message?: string
  /** Set only when Discord refuses a request. */
  code?: number
}

export const openDiscord: OpenPlatform = ({ config: { botToken = '' } }, hear) => {
  const address = `${addressOf('DISCORD_API', 'https://discord.com')}/api/v10`
  const gateway = addressOf('DISCORD_GATEWAY', 'wss://gateway.discord.gg')
  const channelNames = new Map<string, string>()
  let ownId = ''

  const call = async (what: string, path: string, json?: object, signal?: AbortSignal): Promise<Answer> => {
    const headers = { Authorization: `Bot ${botToken}`, 'User-Agent': USER_AGENT }
    const answer = await askJson<Answer>({
      url: `${address}/${path}`,
      headers,
      ...(json && { method: 'POST', json }),
      ...(signal && { signal }),
    })
    // Both tests are needed: a refusal is known by its `code`, but an error answer without one
    // still shows in the status.
    if (answer.code === undefined && answer.status < 400) return answer
    const reason = answer.message ?? answer.code ?? `status ${answer.status}`
    // As `OwnerNeeded`, this stops the bot, since no further attempt helps against a refused
    // token. Other refusals are plain errors and fail only the request at hand.
    if (answer.status === 401) throw new OwnerNeeded(`Discord auth failed: ${reason}`)
    throw new Error(`Discord ${what} failed: ${reason}`)
  }
  const send = async (chatId: string, json: { content: string; message_reference?: object }) => {
    // An answer never calls everybody on the server, whatever somebody has the agent write.
    const quietly = { ...json, allowed_mentions: { parse: ['users'] } }
    const { id = '' } = await call('sendMessage', `channels/${encodeURIComponent(chatId)}/messages`, quietly)
    return { messageId: id }
  }
  const findMedia = async (url: string) => ({ url: checkOwnAddress(url, address, MEDIA) })
  const findChannelName = async (id: string) => {
    const known = channelNames.get(id)
    if (known) return known
    // A failed request counts as a channel without a name, so the message itself still gets
    // through. Nothing is stored then, and the next message from that channel asks again.
    const { name } = await call('channel', `channels/${encodeURIComponent(id)}`).catch((): Answer => ({}))
    if (name) channelNames.set(id, name)
    return name
  }

  const hearMessage = ({ id, channel_id, guild_id, author, mentions, ...message }: Message) => {
    // Two bots would answer each other for ever. The bot's own messages come back, too.
    if (!author || author.bot || author.id === ownId) return
    // In a server, only messages that mention the bot count. Direct messages have no `guild_id`
    // and need no mention.
    if (guild_id && !mentions?.some((mentioned) => mentioned.id === ownId)) return
    const head = { chatId: channel_id, messageId: id, senderId: author.id }
    hear({ ...head, timestamp: toOwnTime(address, Date.parse(message.timestamp ?? '')) }, async () => {
      const { attachments = [], referenced_message: parent } = message
      const pictures = findPictures(attachments)
      // The answered message's pictures are loaded too, after the message's own, so that a
      // question about an earlier picture brings that picture along.
      const { images, notes } = await readPictures(
        [...pictures, ...findPictures(parent?.attachments)].map(({ url }) => url),
        findMedia,
      )
      // Only the first recording becomes the voice message. With two recordings and a PNG, the
      // first is `voice`, the second ends up in `others` and is noted by name, and the PNG is in
      // `pictures`.
      const voice = attachments.find(({ content_type }) => content_type?.startsWith('audio/'))
      const others = attachments.filter((each) => each !== voice && !pictures.includes(each))
      const text = message.content?.replace(new RegExp(`<@!?${ownId}>`, 'g'), '').trim()
      return {
        ...head,
        content: joinText(
          text,
          ...notes,
          ...others.map(({ filename }) => noteFile(filename)),
          voice && VOICE_NOTE,
        ),
        images,
        audio: voice && { fileKey: voice.url, mediaType: voice.content_type },
        chatName: guild_id && (await findChannelName(channel_id)),
        chatType: guild_id ? 'group' : 'p2p',
        senderName: nameOf(author),
        repliesTo: parent ? quote(parent, ownId) : undefined,
      }
    })
  }

  const connect = createGateway(gateway, botToken, (name, data) => {
    if (name === 'MESSAGE_CREATE') hearMessage(data as Message)
  })

  return {
    async listen(signal) {
      // This also tries the token: a refused one ends `listen` here, before any gateway connection
      // is opened.
      const { id = '' } = await call('auth', 'users/@me', undefined, signal)
      ownId = id
      return connect(signal)
    },
    findVoice: findMedia,
    split: (text) => splitMarkdown(text, LONGEST_MESSAGE),
    send: (chatId, content) => send(chatId, { content }),
    reply: ({ chatId, messageId }, content) =>
      send(chatId, { content, message_reference: { message_id: messageId } }),
  }
}

const findPictures = (attachments: Message['attachments'] = []) =>
  attachments.filter(({ content_type }) => isPicture(content_type))

/**
 * With `||`, an empty display name falls back to the user name as well, which `??` would not do.
 */
const nameOf = (author: Message['author']) => author?.global_name || author?.username || ''

/**
 * Pictures are only reported as being there, because `hearMessage` already loads them. Other files
 * are noted by name among the words.
 */
function quote({ author, content, attachments = [] }: Message, ownId: string): PluginQuote {
  const pictures = findPictures(attachments)
  const files = attachments.filter((each) => !pictures.includes(each))
  const words = joinText(content, ...files.map(({ filename }) => noteFile(filename)))
  return {
    senderName: nameOf(author),
    isOwn: author?.id === ownId,
    content: describeQuoted(words, pictures.length > 0),
  }
}
