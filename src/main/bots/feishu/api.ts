/**
 * The requests that bots make to the platform's open interface. Each has a name, which appears in the error when it fails.
 */
import { NotYet, OwnerNeeded } from '../failures.ts'
import { addressOf, ask, askJson, type PlatformRequest } from '../request.ts'
import { createToken } from '../token.ts'
import { createTableCalls } from './tables.ts'

/** Codes for a token that the platform does not know any more. */
const BAD_TOKEN = [99991661, 99991663, 99991664, 99991668, 99991677]
/** Codes for too many requests. */
const TOO_MANY = [99991400, 11232, 11233, 11247, 230020]

/**
 * A `code` of 0 means success. The token and the `bot` stand beside `data`, not inside it, which
 * is why some callers need the whole answer and not only its `data`.
 */
interface Answer {
  code?: number
  msg?: string
  data?: Record<string, unknown>
  tenant_access_token?: string
  /** In seconds. */
  expire?: number
  bot?: { open_id?: string; app_name?: string }
}

/** The platform has refused the request: nothing of it has arrived. */
export class Refused extends Error {}

/**
 * Every field may be missing, so whoever reads an item supplies the fallbacks.
 */
export interface HistoryItem {
  message_id?: string
  msg_type?: string
  create_time?: string
  sender?: { sender_id?: string; id?: string; sender_type?: string }
  body?: { content?: string }
  mentions?: { key?: string; name?: string }[]
}

interface Page {
  items?: unknown[]
  page_token?: string
  has_more?: boolean
}

/**
 * A value that is undefined is left out of the address, so optional parameters can be passed on as
 * they are.
 */
type Query = Record<string, string | number | undefined>
/**
 * There is no `url` here: `send` builds it from the path and the query, and adds the
 * authorization.
 */
type Call = Pick<PlatformRequest, 'method' | 'json' | 'bytes' | 'headers' | 'silenceMs' | 'mayRepeat'> & {
  query?: Query
}

export type FeishuApi = ReturnType<typeof createFeishuApi>

export const getFeishuAddress = () => addressOf('FEISHU_API', 'https://open.feishu.cn')

/**
 * All calls of one instance share its `token`, so forgetting it after one refusal makes the others
 * use a new one, too.
 */
export function createFeishuApi(appId: string, appSecret: string) {
  const address = `${getFeishuAddress()}/open-apis`

  const token = createToken(async () => {
    const { code, msg, status, ...answer } = await askJson<Answer>({
      url: `${address}/auth/v3/tenant_access_token/internal`,
      method: 'POST',
      json: { app_id: appId, app_secret: appSecret },
      mayRepeat: true,
    })
    // An answer without `expire` counts as valid for 0 seconds.
    if (code === 0) return { value: answer.tenant_access_token ?? '', seconds: answer.expire ?? 0 }
    const reason = `Feishu auth failed: ${msg ?? `status ${status}`}`
    // A status of 502, or code 99991400 with any status, gives `NotYet`. Any other code with a
    // status below 500 gives `OwnerNeeded`, as waiting does not mend wrong credentials.
    throw status >= 500 || TOO_MANY.includes(code ?? 0) ? new NotYet(reason) : new OwnerNeeded(reason)
  })

  // Only prepares a request, and leaves the sending to `call` or to whoever fetches a resource. A
  // query of `{ page_size: 50, page_token: undefined }` becomes `?page_size=50`.
  const send = async (path: string, { query = {}, headers, ...call }: Call): Promise<PlatformRequest> => {
    const given = Object.entries(query).flatMap(([key, value]): [string, string][] =>
      value === undefined ? [] : [[key, String(value)]],
    )
    const search = given.length ? `?${new URLSearchParams(given)}` : ''
    const authorization = { Authorization: `Bearer ${await token.get()}` }
    // The authorization comes last, so that it wins over a header of the same name from the
    // caller.
    return { ...call, url: `${address}/${path}${search}`, headers: { ...headers, ...authorization } }
  }

  // Gives back the whole answer, and throws for any `code` but 0. `name` begins the text of the
  // error.
  const call = async (name: string, path: string, options: Call = {}, isSecond = false): Promise<Answer> => {
    const answer = await askJson<Answer>(await send(path, options))
    const { code, msg, status } = answer
    if (code === 0) return answer
    // A refused token is forgotten and the request is built anew, since `send` has put the old
    // token into its headers. `isSecond` allows this once; a second refusal ends as `Refused`
    // instead of going round for ever.
    if (BAD_TOKEN.includes(code ?? 0) && !isSecond) {
      token.forget()
      return call(name, path, options, true)
    }
    const reason = `${name} failed: ${msg ?? `status ${status}`}`
    throw TOO_MANY.includes(code ?? 0) ? new NotYet(reason) : new Refused(reason)
  }
  // Gives an empty object where the answer has no `data`, so callers read fields without a check
  // and choose their own fallbacks.
  const callForData = async (name: string, path: string, options?: Call) =>
    (await call(`Feishu ${name}`, path, options)).data ?? {}

  // `mayRepeat` is not set here, unlike in `upload`: a message that is posted twice would be seen
  // twice.
  const sendTo = async (name: string, path: string, json: object, query?: Query) => {
    const data = await callForData(name, path, { method: 'POST', json, ...(query && { query }) })
    return { messageId: String(data.message_id ?? '') }
  }
  // Pictures, files and cards come through here as well, each with its own `name`, so that an
  // error tells which of them failed.
  const sendMessage = (chatId: string, msgType: string, content: string, name = 'sendMessage') =>
    sendTo(
      name,
      'im/v1/messages',
      { receive_id: chatId, msg_type: msgType, content },
      { receive_id_type: 'chat_id' },
    )
  // Needs no chat, since the answered message in the path determines it.
  const replyMessage = (messageId: string, msgType: string, content: string, name = 'replyMessage') =>
    sendTo(name, `im/v1/messages/${enc(messageId)}/reply`, { msg_type: msgType, content })

  // `kind` shapes three things: for "image" the path ends in `images`, the form's part is called
  // `image`, and the result is read from `image_key`. The result is empty if the answer has no
  // key.
  const upload = async (kind: 'image' | 'file', fields: Record<string, string>, file: UploadedFile) => {
    const { boundary, body } = buildForm(kind, fields, file)
    const { data } = await call(`Upload ${kind}`, `im/v1/${kind}s`, {
      method: 'POST',
      bytes: body,
      headers: { 'Content-Type': `multipart/form-data; boundary=${boundary}` },
      silenceMs: kind === 'image' ? 30_000 : 60_000,
      // A second upload does no harm: nobody sees a file that no message refers to.
      mayRepeat: true,
    })
    return String(data?.[`${kind}_key`] ?? '')
  }

  return {
    token,

    async getBotInfo() {
      const { bot } = await call('Feishu getBotInfo', 'bot/v3/info')
      return { openId: bot?.open_id ?? '', appName: bot?.app_name ?? '' }
    },

    /** `content` is the JSON text that belongs to the type. */
    sendMessage,
    replyMessage,
    // The parameter's name is also the key in the JSON text, so renaming it would change the
    // message.
    sendImage: (chatId: string, image_key: string) =>
      sendMessage(chatId, 'image', JSON.stringify({ image_key }), 'sendImageMessage'),
    /** `type` is that of the upload. Sounds and videos are refused as files. */
    sendFile: (chatId: string, file_key: string, type: string) =>
      sendMessage(chatId, MESSAGE_TYPES[type] ?? 'file', JSON.stringify({ file_key }), 'sendFileMessage'),

    /** Undefined when it cannot be found out, as with `getUserName`. */
    async getChatInfo(chatId: string) {
      const data = await callForData('getChatInfo', `im/v1/chats/${enc(chatId)}`).catch(() => undefined)
      // Where there is a `chat_mode`, the `chat_type` only says whether anybody may join.
      return (
        data && { name: String(data.name ?? ''), chatType: String(data.chat_mode ?? data.chat_type ?? '') }
      )
    },
    // `idType` must fit the id, or the platform looks for somebody else or nobody. An empty id is
    // not asked for at all.
    async getUserName(userId: string, idType: string) {
      if (!userId) return undefined
      const path = `contact/v3/users/${enc(userId)}`
      const query = { user_id_type: idType }
      const data = await callForData('getUserProfile', path, { query }).catch(() => undefined)
      return (data?.user as { name?: string } | undefined)?.name?.trim()
    },
    async listChats() {
      const { items = [] } = (await callForData('listChats', 'im/v1/chats', {
        query: { page_size: 50 },
      })) as { items?: { chat_id?: string; name?: string; member_count?: number }[] }
      return items
    },
    // A size of 200 becomes 50, and 0 becomes 1. For the next page, pass the `page_token` of the
    // last one as `token`; without it the first page comes.
    listChatMembers: async (chatId: string, page: { type?: string; size?: number; token?: string }) =>
      (await callForData('listChatMembers', `im/v1/chats/${enc(chatId)}/members`, {
        query: {
          member_id_type: page.type ?? 'open_id',
          page_size: Math.min(Math.max(page.size ?? 50, 1), 50),
          page_token: page.token,
        },
      })) as Page,
    // Asks for the newest first, so that a short page holds the latest messages, then turns them
    // round: the result runs from old to new. A count of 80 gives at most 50.
    async getMessages(chatId: string, count: number) {
      const query = { container_id_type: 'chat', container_id: chatId, page_size: Math.min(count, 50) }
      const newestFirst = { sort_type: 'ByCreateTimeDesc' }
      const data = await callForData('getMessages', 'im/v1/messages', { query: { ...query, ...newestFirst } })
      return ((data.items ?? []) as HistoryItem[]).reverse()
    },

    /** Undefined when the message cannot be read, for example because the app lacks the right. */
    async getMessage(messageId: string) {
      const data = await callForData('getMessage', `im/v1/messages/${enc(messageId)}`).catch(() => undefined)
      // The platform answers with a list even for a single message.
      return (data?.items as HistoryItem[] | undefined)?.[0]
    },

    // The card is in no chat yet: `sendCard` or `replyCard` puts it there by the id that this
    // returns. It starts in `streaming_mode`, which lasts until an update with `isLast`.
    async createCard(text: string, title: string) {
      const json = { type: 'card_json', data: JSON.stringify(cardOf(text, { title })) }
      const data = await callForData('createCard', 'cardkit/v1/cards', { method: 'POST', json })
      return String(data.card_id ?? '')
    },
    // `sequence` must rise with each update of the same card. Each update holds the whole text,
    // not an addition, so repeating one does no harm.
    async updateCard(cardId: string, text: string, sequence: number, isLast: boolean) {
      const card = { type: 'card_json', data: JSON.stringify(cardOf(text, { isGrowing: !isLast })) }
      const options = { method: 'PUT', json: { card, sequence }, mayRepeat: true } as const
      await call('Feishu updateCard', `cardkit/v1/cards/${enc(cardId)}`, options)
    },
    sendCard: (chatId: string, cardId: string) =>
      sendMessage(chatId, 'interactive', cardReference(cardId), 'sendCardMessage'),
    replyCard: (messageId: string, cardId: string) =>
      replyMessage(messageId, 'interactive', cardReference(cardId), 'replyCardMessage'),

    /** The request that fetches a picture or file of a message. */
    findResource: (messageId: string, fileKey: string, type: 'image' | 'file') =>
      send(`im/v1/messages/${enc(messageId)}/resources/${enc(fileKey)}`, {
        query: { type },
        silenceMs: 30_000,
      }),
    // Call it as a method of the api, since it reaches `findResource` through `this`. The answer
    // is bytes and not JSON, so only the HTTP status tells of success.
    async downloadResource(messageId: string, fileKey: string, type: 'image' | 'file') {
      const { status, body } = await ask(await this.findResource(messageId, fileKey, type))
      if (status !== 200) throw new Error(`Download resource failed: HTTP ${status}`)
      return body
    },
    uploadImage: (file: UploadedFile) => upload('image', { image_type: 'message' }, file),
    uploadFile: (file: UploadedFile, fileType: string) =>
      upload('file', { file_type: fileType, file_name: file.name }, file),

    /** `kind` is "app" or "sms". All ids are of one type, which their beginning tells. */
    async sendUrgent(messageId: string, userIds: string[], kind: string) {
      // The first id decides for all: "ou_123" gives `open_id`, "on_123" gives `union_id`, and any
      // other beginning or an empty list gives `user_id`.
      const type = ID_TYPES[userIds[0]?.slice(0, 3) ?? ''] ?? 'user_id'
      const path = `im/v1/messages/${enc(messageId)}/urgent_${kind}`
      const options = {
        method: 'PATCH',
        query: { user_id_type: type },
        json: { user_id_list: userIds },
      } as const
      // Even a successful answer can list people who were not reached. The others were, so the
      // error names only those left out, and repeating the call for everybody would call the
      // others again.
      const { invalid_user_id_list: unknown } = await callForData('sendUrgent', path, options)
      if (Array.isArray(unknown) && unknown.length)
        throw new Error(`Feishu sendUrgent failed for these people alone: ${unknown.join(', ')}`)
    },

    ...createTableCalls(callForData),
  }
}

/**
 * For ids within a path: "a/b" becomes "a%2Fb" and stays one segment.
 */
const enc = encodeURIComponent
/**
 * Types that are missing here are sent as a plain `file`.
 */
const MESSAGE_TYPES: Record<string, string> = { opus: 'audio', mp4: 'media' }
const ID_TYPES: Record<string, string> = { ou_: 'open_id', on_: 'union_id' }

/**
 * Only a new card has a title, since each update replaces the card as a whole. A card can't be passed on to others while it
 * is in `streaming_mode`.
 */
const cardOf = (text: string, { title, isGrowing = true }: { title?: string; isGrowing?: boolean }) => ({
  schema: '2.0',
  config: { update_multi: true, streaming_mode: isGrowing },
  ...(title && { header: { title: { tag: 'plain_text', content: title } } }),
  body: { elements: [{ tag: 'markdown', content: text }] },
})

/**
 * The message only refers to the card, so `updateCard` changes what the chat shows without
 * touching the message.
 */
const cardReference = (card_id: string) => JSON.stringify({ type: 'card', data: { card_id } })

export interface UploadedFile {
  name: string
  bytes: Uint8Array
}

/**
 * Builds the body by hand: first the text fields, then the file, then the closing boundary. The
 * caller must name the same `boundary` in the `Content-Type` header.
 */
function buildForm(name: string, fields: Record<string, string>, file: UploadedFile) {
  const boundary = `----FormBoundary${Date.now()}`
  const head = (disposition: string) => `--${boundary}\r\nContent-Disposition: form-data; ${disposition}`
  // The empty line parts a field's header from its value, and the last line end lets the next
  // boundary begin on a line of its own.
  const texts = Object.entries(fields).map(([key, value]) => `${head(`name="${key}"`)}\r\n\r\n${value}\r\n`)
  // Quotes and line ends are encoded, as browsers do it: in a file's name they would otherwise rewrite the form.
  const fileName = file.name.replace(/["\r\n]/g, encodeURIComponent)
  const fileHead = `${head(`name="${name}"; filename="${fileName}"`)}\r\nContent-Type: application/octet-stream\r\n\r\n`
  // The file is joined as bytes, since a detour through a string would damage anything that is not
  // text. The line end after it belongs to the boundary, not to the file.
  const body = Buffer.concat([
    Buffer.from(texts.join('') + fileHead),
    file.bytes,
    Buffer.from(`\r\n--${boundary}--\r\n`),
  ])
  return { boundary, body }
}
