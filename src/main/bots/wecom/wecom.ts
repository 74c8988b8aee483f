/*
 * Joins a bot to WeCom: callbacks that come through the relay become messages for `hear`, and
 * answers go out as text over the platform's HTTP interface. Sending and loading pictures share
 * one token, which `listen` fetches anew before it begins to listen, so wrong credentials fail
 * there and not at the first message. Failures are sorted by `errcode`: `NotYet` for a busy
 * platform, `OwnerNeeded` for what the owner has to correct, and a plain error for the rest.
 */
import { NotYet, OwnerNeeded } from '../failures.ts'
import { joinText, noteFile, notePlace, UNHEARD_VOICE } from '../notes.ts'
import { readPictures } from '../pictures.ts'
import type { OpenPlatform } from '../platform.ts'
import { listenToRelay } from '../relay.ts'
import { addressOf, askJson, type PlatformRequest, toOwnTime } from '../request.ts'
import { countBytes, splitText } from '../split-text.ts'
import { createToken } from '../token.ts'

/** WeCom cuts off longer messages without a word. */
const LONGEST_MESSAGE_BYTES = 2048
const BAD_TOKEN = [40001, 40014, 42001]
/** WeCom takes messages only from IP addresses that the app's owner has entered there. */
const UNKNOWN_ADDRESS = 60020
/** The `agentId` is none, or that of another app than the secret. */
const BAD_AGENT = [40056, 301002]
/** The platform is busy, or is asked too often. */
const BUSY = [-1, 45009, 45033]

/**
 * The keys also decide which types `hearCallback` accepts besides text and images, so a new entry
 * here is heard without further changes.
 */
const NOTES: Record<string, (callback: Callback) => string> = {
  voice: () => UNHEARD_VOICE,
  video: () => noteFile('video'),
  location: ({ Label, Location_X, Location_Y }) => notePlace(Label, Location_X, Location_Y),
}

/** What the platform calls back with, as an object. */
interface Callback {
  MsgType?: string
  Content?: string
  MediaId?: string
  /** Of a place. */
  Label?: string
  Location_X?: string
  Location_Y?: string
  MsgId?: string | number
  ChatId?: string
  FromUserName?: string
  /** In seconds. */
  CreateTime?: string | number
}

interface Answer {
  errcode?: number
  errmsg?: string
  access_token?: string
  expires_in?: number
  msgid?: string
}

export const openWeCom: OpenPlatform = ({ config }, hear, tellOwner) => {
  const { corpId = '', secret = '', agentId = '', wsUrl } = config
  const address = `${addressOf('WECOM_API', 'https://qyapi.weixin.qq.com')}/cgi-bin`

  const token = createToken(async () => {
    const query = new URLSearchParams({ corpid: corpId, corpsecret: secret })
    const answer = await askJson<Answer>({ url: `${address}/gettoken?${query}` })
    const reason = `WeCom auth failed: ${answer.errmsg ?? `status ${answer.status}`}`
    // Has to come before the next check, which would blame the owner for a busy platform: 45009 is
    // not 0 either. An answer without `errcode` counts as 0 here, so a bare status 502 is caught
    // by its status.
    if (BUSY.includes(answer.errcode ?? 0) || answer.status >= 500) throw new NotYet(reason)
    if (answer.errcode !== 0 || !answer.access_token) throw new OwnerNeeded(reason)
    return { value: answer.access_token, seconds: answer.expires_in ?? 7200 }
  })

  const addressWithToken = async (path: string, query: Record<string, string> = {}) =>
    `${address}/${path}?${new URLSearchParams({ access_token: await token.get(), ...query })}`

  const call = async (
    path: string,
    request: Omit<PlatformRequest, 'url'>,
    isSecond = false,
  ): Promise<Answer> => {
    // The address is built for each attempt, so that a repeated call carries the new token.
    const answer = await askJson<Answer>({ ...request, url: await addressWithToken(path) })
    if (answer.errcode === 0) {
      tellOwner(undefined)
      return answer
    }
    if (BAD_TOKEN.includes(answer.errcode ?? 0) && !isSecond) {
      // `isSecond` allows one repetition. If the new token is refused as well, the call ends in
      // the plain error below.
      token.forget()
      return call(path, request, true)
    }
    const reason = `WeCom sendMessage failed: ${answer.errmsg ?? answer.errcode ?? `status ${answer.status}`}`
    if (BAD_AGENT.includes(answer.errcode ?? 0)) throw new OwnerNeeded(reason)
    // Telling the owner does not end the call: 60020 is not in `BUSY`, so a plain error follows.
    if (answer.errcode === UNKNOWN_ADDRESS) tellOwner({ problem: 'unknownAddress', reason })
    throw BUSY.includes(answer.errcode ?? 0) ? new NotYet(reason) : new Error(reason)
  }

  const send = async (touser: string, content: string) => {
    // WeCom would take "@all" for the whole company, and "|" for a list of people.
    if (/^\s*@all\s*$|\|/i.test(touser)) throw new Error('A WeCom bot writes to one person at a time.')
    const json = { touser, msgtype: 'text', agentid: Number.parseInt(agentId, 10), text: { content } }
    const { msgid = '' } = await call('message/send', { method: 'POST', json })
    return { messageId: msgid }
  }

  const hearCallback = (callback: Callback): boolean => {
    const { MsgType = '', Content, MediaId, ChatId, FromUserName = '' } = callback
    if (!['text', 'image', ...Object.keys(NOTES)].includes(MsgType)) return false
    // Without a `ChatId`, the chat goes by the id of its sender, which is also what `reply` then
    // writes to.
    const head = {
      chatId: String(ChatId || FromUserName),
      messageId: String(callback.MsgId ?? ''),
      senderId: FromUserName,
    }
    // `CreateTime` is in seconds, so 1700000000 becomes 1700000000000 milliseconds. The content is
    // made in a function, so pictures are loaded only when it is called.
    hear({ ...head, timestamp: toOwnTime(address, Number(callback.CreateTime) * 1000) }, async () => {
      const pictures = MsgType === 'image' && MediaId ? [MediaId] : []
      const { images, notes } = await readPictures(pictures, async (media_id) => ({
        url: await addressWithToken('media/get', { media_id }),
      }))
      return {
        ...head,
        content: joinText(Content, ...notes, NOTES[MsgType]?.(callback)),
        images,
        chatType: ChatId ? 'group' : 'p2p',
        senderName: FromUserName,
      }
    })
    return true
  }

  return {
    async listen(signal) {
      token.forget()
      await token.get()
      return listenToRelay({ address, wsUrl }, signal, hear, (message) => hearCallback(message as Callback))
    },
    // The limit counts bytes, not characters: at three bytes each in UTF-8, 682 Chinese characters
    // fill a message.
    split: (text) => splitText(text, LONGEST_MESSAGE_BYTES, countBytes),
    send,
    reply: ({ chatId }, text) => send(chatId, text),
  }
}
