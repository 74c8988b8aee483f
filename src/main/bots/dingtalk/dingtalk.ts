import { nanoid } from 'nanoid'
import { listenInProcess } from '../own-process.ts'
import { joinText, readPictures } from '../pictures.ts'
import type { OpenPlatform } from '../platform.ts'
import { askJson, getPlatformTime } from '../request.ts'
import { countBytes, cutText, splitText } from '../split-text.ts'
import { type Answer, createDingTalkApi } from './api.ts'
import { type RobotMessage, readContent } from './robot-message.ts'

const LONGEST_MESSAGE_BYTES = 18_000
const CLIENT = new URL('./events-process.ts', import.meta.url)
/** The variable of the card template that gets the text. */
const STREAM_KEY = 'content'

/** From the latest message of a chat. */
interface Chat {
  isGroup: boolean
  senderId: string
  webhook?: { url: string; until: number } | undefined
}

export const openDingTalk: OpenPlatform = ({ id, config }, hear) => {
  const { appKey = '', appSecret = '', cardTemplateId } = config
  const { token, call } = createDingTalkApi(appKey, appSecret)
  const chats = new Map<string, Chat>()

  const hearMessage = (message: RobotMessage) => {
    const { text, pictures } = readContent(message)
    const chatId = String(message.conversationId ?? '')
    if (!chatId || (!text && !pictures.length)) return
    const isGroup = message.conversationType !== '1'
    const senderId = String(message.senderStaffId || message.senderId || '')
    const { sessionWebhook: url, sessionWebhookExpiredTime: until } = message
    chats.set(chatId, {
      isGroup,
      senderId,
      webhook: url && until ? { url, until } : chats.get(chatId)?.webhook,
    })
    const head = { chatId, messageId: String(message.msgId ?? '') }
    hear({ ...head, timestamp: Number(message.createAt) || undefined }, async () => {
      const { images, notes } = await readPictures(pictures, async (downloadCode) => {
        const wish = { downloadCode, robotCode: appKey }
        const { downloadUrl = '' } = await call('picture', 'robot/messageFiles/download', wish)
        return { url: downloadUrl }
      })
      return {
        ...head,
        content: joinText(text, ...notes),
        images,
        chatName: message.conversationTitle,
        chatType: isGroup ? 'group' : 'p2p',
        senderId,
        senderName: message.senderNick ?? '',
      }
    })
  }

  /** False when it has not taken the message: then there is the other way. */
  const sendByWebhook = async (url: string, content: string): Promise<boolean> => {
    const json = { msgtype: 'text', text: { content } }
    const { status, errcode, errmsg } = await askJson<Answer>({
      url,
      method: 'POST',
      json,
      silenceMs: 10_000,
    })
    if (status < 300 && !Number(errcode)) return true
    console.warn('[DingTalk] Webhook reply failed, falling back to REST API:', errmsg ?? status)
    return false
  }

  const send = async (chatId: string, content: string) => {
    const webhook = chats.get(chatId)?.webhook
    if (webhook && getPlatformTime() < webhook.until && (await sendByWebhook(webhook.url, content)))
      return { messageId: '' }
    const { processQueryKey = '' } = await call('sendMessage', 'robot/groupMessages/send', {
      msgParam: JSON.stringify({ content }),
      msgKey: 'sampleText',
      openConversationId: chatId,
      robotCode: appKey,
    })
    return { messageId: processQueryKey }
  }

  const openGrowingMessage = async (chatId: string, text: string) => {
    const chat = chats.get(chatId)
    const isDirect = chat?.isGroup === false
    const space = isDirect ? 'IM_ROBOT' : 'IM_GROUP'
    const outTrackId = `qv-${nanoid()}`
    await call('createAndDeliverCard', 'card/instances/createAndDeliver', {
      cardTemplateId,
      outTrackId,
      openSpaceId: `dtv1.card//${space}.${isDirect ? chat.senderId : chatId}`,
      callbackType: 'STREAM',
      cardData: { cardParamMap: { [STREAM_KEY]: text || '⏳ Thinking...' } },
      ...(isDirect
        ? { imRobotOpenDeliverModel: { spaceType: space }, imRobotOpenSpaceModel: { supportForward: false } }
        : {
            imGroupOpenDeliverModel: { robotCode: appKey },
            imGroupOpenSpaceModel: { supportForward: true },
          }),
    })
    return {
      cut: (text: string) => cutText(text, LONGEST_MESSAGE_BYTES, countBytes),
      async show(content: string, isLast: boolean) {
        const update = { outTrackId, guid: `${id}-${nanoid()}`, key: STREAM_KEY, content }
        const how = { isFull: true, isFinalize: isLast, isError: false }
        const options = { method: 'PUT', mayRepeat: true } as const
        await call('streamingUpdate', 'card/streaming', { ...update, ...how }, options)
      },
    }
  }

  return {
    async listen(signal) {
      token.forget()
      await token.get()
      return listenInProcess(CLIENT, { appKey, appSecret }, signal, (message) =>
        hearMessage(message as RobotMessage),
      )
    },
    split: (text) => splitText(text, LONGEST_MESSAGE_BYTES, countBytes),
    send,
    reply: ({ chatId }, text) => send(chatId, text),
    async listGroups() {
      const { groups = [] } = await call('listGroups', 'robot/groups/lists', {
        robotCode: appKey,
        statusCode: 0,
        maxResults: 50,
      })
      return groups.map((raw) => ({
        id: raw.openConversationId ?? '',
        name: raw.name ?? '',
        memberCount: raw.memberCount,
        raw,
      }))
    },
    ...(cardTemplateId && { openGrowingMessage }),
  }
}
