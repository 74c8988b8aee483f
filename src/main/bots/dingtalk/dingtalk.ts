import { nanoid } from 'nanoid'
import { keyOfChat } from '#shared/bot-chats.ts'
import { errorMessage } from '#shared/error-message.ts'
import type { PluginGroup } from '#shared/services/bots.ts'
import { findSessionByChat } from '../../db/sessions.ts'
import { NotYet, OwnerNeeded } from '../failures.ts'
import { joinText } from '../notes.ts'
import { listenInProcess } from '../own-process.ts'
import { readPictures } from '../pictures.ts'
import type { OpenPlatform } from '../platform.ts'
import { askJson, toOwnTime } from '../request.ts'
import { countBytes, cutMarkdown, splitText } from '../split-text.ts'
import { type Answer, createDingTalkApi, getAddress } from './api.ts'
import { type RobotMessage, readContent, readQuote } from './robot-message.ts'

/** The limit for a message to a group, whose text is counted as JSON. A webhook would take a little more. */
const LONGEST_MESSAGE_BYTES = 15_000
const LONGEST_CARD_BYTES = 18_000
const CLIENT = new URL('./events-process.ts', import.meta.url)
/** The variable of the card template that gets the text. */
const STREAM_KEY = 'content'

/** What the latest message of a chat has told about it. */
interface Chat {
  /** The other person, unless the chat is a group: the platform finds such a chat only by the person's id. */
  person: string | undefined
  webhook?: { url: string; until: number } | undefined
}

export const openDingTalk: OpenPlatform = ({ id, config }, hear, tellOwner) => {
  const address = getAddress()
  const { appKey = '', appSecret = '', cardTemplateId } = config
  const { token, call } = createDingTalkApi(appKey, appSecret)
  const chats = new Map<string, Chat>()
  /**
   * False once the platform has refused to write into a card, as without the right for it: each new card would stay as it
   * began.
   */
  let hasCards = true

  /** After a restart of the bot, `chats` is empty, but the stored conversation still knows the person. */
  const findChat = (chatId: string): Chat =>
    chats.get(chatId) ?? { person: findSessionByChat(keyOfChat(id, chatId))?.chat_person ?? undefined }

  const hearMessage = (message: RobotMessage) => {
    const { text, pictures } = readContent(message)
    const chatId = String(message.conversationId ?? '')
    if (!chatId || (!text && !pictures.length)) return
    const isGroup = message.conversationType !== '1'
    const senderId = String(message.senderStaffId || message.senderId || '')
    const { sessionWebhook: url, sessionWebhookExpiredTime: until } = message
    chats.set(chatId, {
      person: isGroup ? undefined : senderId,
      webhook: url && until ? { url, until: toOwnTime(address, until) } : chats.get(chatId)?.webhook,
    })
    const head = { chatId, messageId: String(message.msgId ?? ''), senderId }
    hear({ ...head, timestamp: toOwnTime(address, Number(message.createAt)) }, async () => {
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
        senderName: message.senderNick ?? '',
        repliesTo: readQuote(message),
      }
    })
  }

  /** False when the webhook has not taken the message, which then goes through the API. */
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
    const { webhook, person } = findChat(chatId)
    if (webhook && Date.now() < webhook.until && (await sendByWebhook(webhook.url, content)))
      return { messageId: '' }
    const message = { msgParam: toParam(content), msgKey: 'sampleText', robotCode: appKey }
    const { processQueryKey = '', ...left } = person
      ? await call('sendMessage', 'robot/oToMessages/batchSend', { ...message, userIds: [person] })
      : await call('sendMessage', 'robot/groupMessages/send', { ...message, openConversationId: chatId })
    // The platform reports a success even when the person does not get the message.
    if (left.flowControlledStaffIdList?.length)
      throw new NotYet('DingTalk sendMessage failed: this person gets too many messages.')
    if (left.invalidStaffIdList?.length)
      throw new Error('DingTalk sendMessage failed: this person does not see the bot any more.')
    return { messageId: processQueryKey }
  }

  const openGrowingMessage = async (chatId: string, text: string) => {
    if (!hasCards) throw new Error('DingTalk lets no card grow.')
    const { person } = findChat(chatId)
    const space = person ? 'IM_ROBOT' : 'IM_GROUP'
    const outTrackId = `qv-${nanoid()}`
    const { result } = await call('createAndDeliverCard', 'card/instances/createAndDeliver', {
      cardTemplateId,
      outTrackId,
      openSpaceId: `dtv1.card//${space}.${person ?? chatId}`,
      callbackType: 'STREAM',
      cardData: { cardParamMap: { [STREAM_KEY]: text || '⏳ Thinking...' } },
      ...(person
        ? { imRobotOpenDeliverModel: { spaceType: space }, imRobotOpenSpaceModel: { supportForward: false } }
        : {
            imGroupOpenDeliverModel: { robotCode: appKey },
            imGroupOpenSpaceModel: { supportForward: true },
          }),
    })
    const refusal = result?.deliverResults?.find(({ success }) => success === false)
    if (refusal) throw new Error(`DingTalk createAndDeliverCard failed: ${refusal.errorMsg}`)

    const options = { method: 'PUT', mayRepeat: true } as const
    const grow = (content: string, isLast: boolean) => {
      const update = { outTrackId, guid: `${id}-${nanoid()}`, key: STREAM_KEY, content }
      const how = { isFull: true, isFinalize: isLast, isError: false }
      return call('streamingUpdate', 'card/streaming', { ...update, ...how }, options)
    }
    /** Replaces the text of the card, which needs no more rights than to make one. */
    const replace = (content: string) => {
      const cardData = { cardParamMap: { [STREAM_KEY]: content } }
      const how = { cardUpdateOptions: { updateCardDataByKey: true } }
      return call('updateCard', 'card/instances', { outTrackId, cardData, ...how }, options)
    }
    return {
      cut: (text: string) => cutMarkdown(text, LONGEST_CARD_BYTES, countBytes),
      async show(content: string, isLast: boolean) {
        try {
          if (hasCards) return void (await grow(content, isLast))
        } catch (error) {
          if (error instanceof NotYet || error instanceof OwnerNeeded) throw error
          hasCards = false
          tellOwner({ problem: 'noCards', reason: errorMessage(error) })
        }
        if (isLast) await replace(content)
      },
    }
  }

  return {
    async listen(signal) {
      token.forget()
      await token.get()
      return listenInProcess(CLIENT, { appKey, appSecret }, signal, (message) =>
        hearMessage(typeof message === 'string' ? JSON.parse(message) : message),
      )
    },
    split: (text) => splitText(text, LONGEST_MESSAGE_BYTES, (piece) => countBytes(toParam(piece))),
    send,
    reply: ({ chatId }, text) => send(chatId, text),
    async listGroups() {
      const page = { robotCode: appKey, pageNumber: 0, pageSize: 50 }
      const { openConversationIds = [] } = await call('listGroups', 'robot/groups/query', page)
      const groups: PluginGroup[] = []
      for (const id of openConversationIds) {
        // The groups are looked up one after the other, since the platform takes few requests a second. Their names need a
        // right of their own.
        const raw = await call('groupInfo', 'im/groups/baseInfos/query', { openConversationId: id }).then(
          ({ result }) => result ?? {},
          () => ({}) as NonNullable<Answer['result']>,
        )
        groups.push({ id, name: raw.title ?? '', memberCount: raw.memberCount, raw })
      }
      return groups
    },
    ...(cardTemplateId && { openGrowingMessage }),
  }
}

const toParam = (content: string) => JSON.stringify({ content })
