import { forgetOldest } from '#shared/forget-oldest.ts'
import type { PluginQuote } from '#shared/services/bots.ts'
import { VOICE_NOTE } from '#shared/voice-note.ts'
import { NotYet, OwnerNeeded } from '../failures.ts'
import { describeQuoted, joinText, noteFile, notePlace } from '../notes.ts'
import { checkOwnAddress } from '../own-address.ts'
import { isPicture, readPictures } from '../pictures.ts'
import type { OpenPlatform } from '../platform.ts'
import { listenToRelay } from '../relay.ts'
import { addressOf, askJson, type PlatformRequest, toOwnTime } from '../request.ts'
import { splitText } from '../split-text.ts'

/** Where pictures and recordings lie. */
const MEDIA = ['fbsbx.com', 'fbcdn.net', 'whatsapp.net']
const LONGEST_MESSAGE = 4096
/** People mostly answer to a message soon after it was sent. */
const KNOWN_MESSAGES = 500
/** The access token has expired or was withdrawn. */
const BAD_TOKEN = 190
/** There are too many requests by the app, by the business or to one person, or WhatsApp is out of order for a moment. */
const BUSY = [2, 4, 80007, 130429, 131016, 131056]

interface Webhook {
  entry?: {
    changes?: {
      value?: {
        messages?: Message[]
        contacts?: { wa_id?: string; profile?: { name?: string } }[]
        statuses?: Status[]
      }
    }[]
  }[]
}

/** What has become of a message that was taken. */
interface Status {
  /** Of the message. */
  id?: string
  status?: 'sent' | 'delivered' | 'read' | 'failed'
  errors?: { code?: number; title?: string }[]
}

interface Message {
  id?: string
  from?: string
  /** In seconds. */
  timestamp?: string
  text?: { body?: string }
  image?: { id: string; caption?: string }
  audio?: { id: string; mime_type?: string }
  document?: { id: string; caption?: string; filename?: string; mime_type?: string }
  video?: { caption?: string }
  location?: { latitude?: number; longitude?: number; name?: string; address?: string }
  sticker?: object
  /** The message that it answers. */
  context?: { id?: string }
  /** What somebody has chosen, in place of writing it. */
  button?: { text?: string }
  interactive?: { button_reply?: { title?: string }; list_reply?: { title?: string } }
}

interface Answer {
  error?: { message?: string; code?: number }
  messages?: { id?: string }[]
  /** Of a picture or a recording. */
  url?: string
}

export const openWhatsApp: OpenPlatform = ({ config }, hear, tellOwner, tellLost) => {
  const { phoneNumberId = '', accessToken, wsUrl } = config
  const address = `${addressOf('WHATSAPP_API', 'https://graph.facebook.com')}/v18.0`
  const number = `${address}/${encodeURIComponent(phoneNumberId)}`
  const headers = { Authorization: `Bearer ${accessToken}` }

  /** The latest messages by their ids, which are all that the platform tells of one that somebody answers. */
  const known = new Map<string, Message & { isOwn?: boolean }>()
  const remember = (id: string, message: Message & { isOwn?: boolean }) => {
    known.set(id, message)
    forgetOldest(known, KNOWN_MESSAGES)
  }

  const call = async (what: string, request: PlatformRequest): Promise<Answer> => {
    const { status, error, ...answer } = await askJson<Answer>({ ...request, headers })
    if (!error) return answer
    const reason = error.message ?? error.code ?? `status ${status}`
    if (BUSY.includes(error.code ?? 0)) throw new NotYet(`WhatsApp ${what} failed: ${reason}`)
    if (status < 500 && (what === 'auth' || error.code === BAD_TOKEN))
      throw new OwnerNeeded(`WhatsApp auth failed: ${reason}`)
    throw new Error(`WhatsApp ${what} failed: ${reason}`)
  }
  const findMedia = async (id: string) => {
    const { url = '' } = await call('media', { url: `${address}/${encodeURIComponent(id)}` })
    return { url: checkOwnAddress(url, address, MEDIA), headers }
  }
  const send = async (to: string, body: string) => {
    const json = { messaging_product: 'whatsapp', to, type: 'text', text: { body } }
    const { messages } = await call('sendMessage', { url: `${number}/messages`, method: 'POST', json })
    const messageId = messages?.[0]?.id ?? ''
    remember(messageId, { text: { body }, isOwn: true })
    return { messageId }
  }

  const hearMessage = (message: Message, name?: string) => {
    const { id, from = '', timestamp, audio, context } = message
    const parent = known.get(context?.id ?? '')
    remember(String(id), message)
    const head = { chatId: String(from), messageId: String(id ?? ''), senderId: String(from) }
    hear({ ...head, timestamp: toOwnTime(address, Number(timestamp) * 1000) }, async () => {
      const pictures = [message, parent].flatMap((each) => findPicture(each)?.id ?? [])
      const { images, notes } = await readPictures(pictures, findMedia)
      return {
        ...head,
        content: joinText(findWords(message), ...notes, ...describeShared(message), audio && VOICE_NOTE),
        images,
        audio: audio && { fileKey: audio.id, mediaType: audio.mime_type },
        chatType: 'p2p',
        senderName: name ?? '',
        repliesTo: context?.id ? quote(parent, name) : undefined,
      }
    })
  }

  /** WhatsApp takes some messages, and tells only later that it refuses them. */
  const hearStatus = ({ id, status, errors = [] }: Status) => {
    if (status === 'delivered') tellOwner(undefined)
    if (status !== 'failed') return
    const reason = errors.map(({ title, code }) => title ?? code).join('; ')
    console.warn('[WhatsApp] A message was not delivered:', reason)
    tellOwner({ problem: 'undelivered', reason })
    if (id) tellLost(id, reason)
  }

  return {
    async listen(signal) {
      await call('auth', { url: number, signal })
      return listenToRelay({ address, wsUrl }, signal, hear, (message) => {
        const changes = (message as Webhook).entry?.flatMap((entry) => entry.changes ?? []) ?? []
        const values = changes.flatMap(({ value }) => value ?? [])
        for (const { messages = [], contacts = [], statuses = [] } of values) {
          for (const each of statuses) hearStatus(each)
          for (const each of messages) {
            const contact = contacts.find(({ wa_id }) => wa_id === each.from) ?? contacts[0]
            hearMessage(each, contact?.profile?.name)
          }
        }
        return values.length > 0
      })
    },
    findVoice: findMedia,
    split: (text) => splitText(text, LONGEST_MESSAGE),
    send,
    reply: ({ chatId }, text) => send(chatId, text),
  }
}

const findPicture = ({ image, document }: Message = {}) =>
  image ?? (isPicture(document?.mime_type) ? document : undefined)

/**
 * Only the bot and one person write in such a chat, so `name` is right for whatever the bot has not written. A message from
 * before the last start is not known here, but stands in the conversation.
 */
function quote(parent: (Message & { isOwn?: boolean }) | undefined, name = ''): PluginQuote {
  if (!parent) return { senderName: '', isOwn: false, content: '[An earlier one of this chat]' }
  const words = joinText(findWords(parent), ...describeShared(parent), parent.audio && VOICE_NOTE)
  return {
    senderName: name,
    isOwn: parent.isOwn === true,
    content: describeQuoted(words, findPicture(parent) !== undefined),
  }
}

const findWords = ({ text, image, document, video, button, interactive }: Message) =>
  text?.body ??
  (image ?? document ?? video)?.caption ??
  button?.text ??
  (interactive?.button_reply ?? interactive?.list_reply)?.title

/** Notes for what has no words of its own. Whoever sends it waits for an answer, too. */
function* describeShared({ document, video, location, sticker }: Message) {
  if (document && !isPicture(document.mime_type)) yield noteFile(document.filename)
  if (video) yield noteFile('video')
  if (location) yield notePlace(location.name, location.address, location.latitude, location.longitude)
  if (sticker) yield '[User sent a sticker]'
}
