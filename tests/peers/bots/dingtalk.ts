import {
  type ChatPlatform,
  newId,
  PICTURE,
  type QuotedMessage,
  type SentMessage,
  startPlatformServer,
} from './platform-server.ts'

const APP = { appKey: 'ding1', appSecret: 'dingtalk-geheim' }
const TOPIC = '/v1.0/im/bot/messages/get'
const LONGEST_TEXT_BYTES = 20_000
const LONGEST_PARAM_BYTES = 15_000

interface Options {
  /** The bot's owner has made a card template, so that an answer can grow in its card. */
  streams?: boolean
  /** The app may make cards, and not write into them. */
  lacksRight?: boolean
}

export interface DingTalk extends ChatPlatform {
  /** From now on the platform refuses the token that it gave last. */
  endToken(): void
  /** From now on the platform refuses the web addresses that came with messages, to which the bot can reply. */
  endWebhooks(): void
}

export async function startDingTalk({ streams, lacksRight }: Options = {}): Promise<DingTalk> {
  const sent: SentMessage[] = []
  const groups = new Set<string>()
  const cards = new Map<string, SentMessage>()
  let isValid = true
  let token = ''
  let hasWebhooks = true
  const refuse = (status: number, code: string, message: string) =>
    [status, { code, message }] as [number, object]

  const server = await startPlatformServer(
    ({ path, query, headers, json }) => {
      if (path === '/webhook') {
        if (!hasWebhooks) return { errcode: 300005, errmsg: 'session is expired' }
        const { content } = json.text
        if (Buffer.byteLength(content) > LONGEST_TEXT_BYTES)
          return { errcode: 460101, errmsg: 'message too long' }
        sent.push({ chatId: query.get('chat') ?? '', text: content })
        return { errcode: 0, errmsg: 'ok' }
      }
      if (path === '/v1.0/oauth2/accessToken' || path === '/v1.0/gateway/connections/open') {
        const [key, secret] = [json.appKey ?? json.clientId, json.appSecret ?? json.clientSecret]
        if (!isValid || key !== APP.appKey || secret !== APP.appSecret)
          return refuse(400, 'invalidClientIdOrSecret', '无效的clientId或者clientSecret')
        if (path.endsWith('open')) return { endpoint: `${server.socketAddress}/connect`, ticket: newId() }
        token = newId('token-')
        return { accessToken: token, expireIn: 7200 }
      }
      if (path === '/v1.0/picture') return PICTURE
      if (headers['x-acs-dingtalk-access-token'] !== token)
        return refuse(400, 'InvalidAuthentication', '不合法的access_token')
      if (path === '/v1.0/robot/messageFiles/download')
        return { downloadUrl: `${server.address}/v1.0/picture` }
      if (path === '/v1.0/card/instances/createAndDeliver') {
        const card = {
          chatId: json.openSpaceId.replace(/^dtv1\.card\/\/\w+\./, ''),
          text: json.cardData.cardParamMap.content,
        }
        cards.set(json.outTrackId, card)
        sent.push(card)
        return { success: true, result: {} }
      }
      if (path === '/v1.0/card/streaming' || path === '/v1.0/card/instances') {
        const card = cards.get(json.outTrackId)
        if (!card) return refuse(400, 'card.notExist', 'card not exist')
        if (lacksRight && json.key)
          return refuse(403, 'Forbidden.AccessDenied.AccessTokenPermissionDenied', '应用尚未开通所需的权限')
        card.text = json.key ? json.content : json.cardData.cardParamMap.content
        return { success: true, result: true }
      }
      if (path === '/v1.0/robot/groups/query') return { openConversationIds: [...groups], hasMore: false }
      if (path === '/v1.0/im/groups/baseInfos/query')
        return { success: true, result: { title: 'Orders', memberCount: 3 } }
      const isToPeople = path === '/v1.0/robot/oToMessages/batchSend'
      if (!isToPeople && path !== '/v1.0/robot/groupMessages/send') return undefined
      if (Buffer.byteLength(json.msgParam) > LONGEST_PARAM_BYTES)
        return refuse(400, 'invalidParameter.msgParam.tooLong', 'msgParam is too long')
      if (!isToPeople && !groups.has(json.openConversationId))
        return refuse(400, 'invalidParameter.openConversationId', 'openConversationId error')
      const { content } = JSON.parse(json.msgParam)
      sent.push({ chatId: isToPeople ? json.userIds.join() : json.openConversationId, text: content })
      return { processQueryKey: newId(), flowControlledStaffIdList: [], invalidStaffIdList: [] }
    },
    refuse(403, 'Forbidden.AccessDenied.QpsLimitForAppkeyAndApi', '触发QPS限流'),
    (socket) => socket.send(JSON.stringify({ type: 'SYSTEM', headers: { topic: 'CONNECTED' }, data: '' })),
  )

  return {
    env: { DINGTALK_API_URL: server.address },
    type: 'dingtalk-bot',
    config: { ...APP, cardTemplateId: streams ? 'template.schema' : '' },
    say(
      text,
      { chatId = 'cid1', messageId = newId('msg'), from = 'Ada', inGroup, picture, file, repliesTo } = {},
    ) {
      if (inGroup) groups.add(chatId)
      const richText = [{ text }, { type: 'picture', downloadCode: 'picture' }]
      const content = picture
        ? { msgtype: 'richText', content: { richText } }
        : file
          ? { msgtype: 'file', content: { fileName: file, downloadCode: 'file', spaceId: '1', fileId: '2' } }
          : { msgtype: 'text', text: { content: text, ...(repliesTo && quote(repliesTo)) } }
      const data = {
        ...content,
        msgId: messageId,
        createAt: Date.now(),
        conversationId: chatId,
        conversationType: inGroup ? '2' : '1',
        ...(inGroup && { conversationTitle: 'Orders' }),
        senderStaffId: chatId,
        senderNick: from,
        chatbotUserId: BOT,
        sessionWebhook: `${server.address}/webhook?chat=${chatId}`,
        sessionWebhookExpiredTime: Date.now() + 60_000,
      }
      const headers = { topic: TOPIC, messageId: newId(), contentType: 'application/json' }
      server.tell({ specVersion: '1.0', type: 'CALLBACK', headers, data: JSON.stringify(data) })
      return messageId
    },
    sent,
    endToken() {
      token = ''
    },
    endWebhooks() {
      hasWebhooks = false
    },
    withdraw() {
      isValid = false
      token = ''
      for (const socket of server.sockets) socket.close()
    },
    ...server.common,
  }
}

const BOT = '$:LWCP_v1:$bot'

const quote = ({ from, text }: QuotedMessage) => ({
  isReplyMsg: true,
  repliedMsg: {
    msgId: newId('msg'),
    msgType: text ? 'text' : 'picture',
    senderId: from === 'the bot' ? BOT : `$:LWCP_v1:$${from}`,
    createdAt: Date.now() - 3_600_000,
    ...(text && { content: { text } }),
  },
})
