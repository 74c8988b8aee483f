/*
 * Plays the WeCom platform for a bot under test. The bot trades its corp id and secret for a
 * token, which the other calls carry in their query, and then fetches media or sends text. `say`
 * passes messages to the bot over the WebSocket. Refusals come with HTTP status 200, so a bot has
 * to read `errcode` to notice them.
 */
import {
  type ChatPlatform,
  newId,
  PICTURE,
  type SentMessage,
  startPlatformServer,
} from './platform-server.ts'

const SECRET = 'wecom-geheim'

export interface WeCom extends ChatPlatform {
  /**
   * Sets whether the bot's address is one of those that its owner has entered on the platform, which takes messages from no
   * others.
   */
  knowAddress(isKnown: boolean): void
}

export async function startWeCom(): Promise<WeCom> {
  const sent: SentMessage[] = []
  let isValid = true
  let token = ''
  let isKnown = true
  const refuse = (errcode: number, errmsg: string) => ({ errcode, errmsg })

  const server = await startPlatformServer(
    ({ path, query, json }) => {
      if (path === '/cgi-bin/gettoken') {
        if (query.get('corpid') !== 'ww1') return refuse(40013, 'invalid corpid')
        if (!isValid || query.get('corpsecret') !== SECRET) return refuse(40001, 'invalid credential')
        // Just the latest token counts; fetching another one makes the one before it invalid.
        token = newId('token-')
        return { errcode: 0, errmsg: 'ok', access_token: token, expires_in: 7200 }
      }
      // Stands below the token call, which has to work without a token, and covers all paths after
      // it.
      if (query.get('access_token') !== token) return refuse(40014, 'invalid access_token')
      if (path === '/cgi-bin/media/get') return PICTURE
      if (path !== '/cgi-bin/message/send') return undefined
      if (!isKnown) return refuse(60020, 'not allow to access from your ip, from ip: 203.0.113.7')
      // The id must arrive as a number, although `config` hands it to the bot as the string
      // '1000002'.
      if (json.agentid !== 1000002) return refuse(40056, 'invalid agentid')
      const { content } = json.text
      if (!content?.trim()) return refuse(44004, 'empty content')
      // The platform cuts off what is too long, and still says that it was sent.
      const text = new TextDecoder().decode(Buffer.from(content).subarray(0, 2048))
      // The cut counts bytes and may fall inside a character. Of a text in three-byte characters,
      // 682 fit whole into 2046 bytes, and the two bytes left over are decoded as one replacement
      // sign.
      sent.push({ chatId: json.touser, text })
      return { errcode: 0, errmsg: 'ok', msgid: newId() }
    },
    refuse(45009, 'api freq out of limit'),
  )

  return {
    env: { WECOM_API_URL: server.address },
    type: 'wecom-bot',
    config: { corpId: 'ww1', secret: SECRET, agentId: '1000002', wsUrl: server.socketAddress },
    // `chatId` is the sender here, and the bot's answer is recorded under the user it is addressed
    // to. Picture goes before voice, voice before place, and all three leave the text out.
    say(text, { chatId = 'ada', messageId = newId(), picture, voice, place } = {}) {
      const content = picture
        ? { MsgType: 'image', MediaId: 'picture' }
        : voice
          ? { MsgType: 'voice', MediaId: 'voice', Format: 'amr' }
          : place
            ? { MsgType: 'location', Location_X: '52.5', Location_Y: '13.4', Scale: '15', Label: '' }
            : { MsgType: 'text', Content: text }
      const times = { CreateTime: String(Math.floor(Date.now() / 1000)) }
      server.tell({ ToUserName: 'ww1', FromUserName: chatId, MsgId: messageId, ...times, ...content })
      return messageId
    },
    // Affects sending alone: tokens and media are still handed out to an unknown address.
    knowAddress(next) {
      isKnown = next
    },
    sent,
    // `isValid` stops new tokens, and clearing `token` ends the one in use.
    withdraw: () => {
      isValid = false
      token = ''
    },
    ...server.common,
  }
}
