/** What the agents' tools do through a running Feishu bot, beyond what bots of every platform can. */
import type { Failed } from '#shared/answers.ts'
import type { Served } from '#shared/channel/names.ts'
import { errorMessage } from '#shared/error-message.ts'
import type { PluginChat, PluginHost } from '#shared/services/bots.ts'
import type { BotManager } from '../manager.ts'
import type { FeishuApi } from './api.ts'
import { loadSource } from './load-source.ts'

/**
 * Picks the host's members by the `Feishu` in their names. A required one added to `PluginHost`
 * therefore has to be implemented in `createFeishuActions` before the code compiles again.
 */
type Actions = Pick<PluginHost, Extract<keyof PluginHost, `${string}Feishu${string}`>>
type Serving = Pick<Served<'PluginHost'>, keyof Actions>

/** Sends in the order of the chat, unless the request is cancelled before. */
type Deliver = (
  chatId: string,
  send: () => Promise<{ messageId: string }>,
) => Promise<{ ok: true; messageId: string }>

/** Feishu's types for files by their extension. Everything else is a plain stream of bytes there. */
const FILE_TYPES: Record<string, string> = {
  opus: 'opus',
  mp4: 'mp4',
  pdf: 'pdf',
  doc: 'doc',
  docx: 'doc',
  xls: 'xls',
  xlsx: 'xls',
  ppt: 'ppt',
  pptx: 'ppt',
}

/**
 * How long a request from a chat waits for the file and for its turn on the platform. The file's server may belong to
 * whoever wants the file sent.
 */
const LONGEST_FOR_CHAT_MS = 60_000

/**
 * Each action is wrapped in `withBot`, which looks up the bot anew for every request, hands over
 * its API and turns whatever is thrown into an `error` answer. Actions can therefore simply throw
 * on bad input. Those that post to a chat go through `deliver`, to keep the order there.
 */
export function createFeishuActions(manager: BotManager): Serving {
  /** Runs an action with the bot's API. Failures are answered and not thrown. */
  const withBot =
    <Args extends { pluginId: string }, Answer>(
      act: (api: FeishuApi, args: Args, deliver: Deliver, wanted: AbortSignal) => Promise<Answer>,
    ) =>
    async (args: Args & { fromChat?: boolean }, signal: AbortSignal): Promise<Answer | Failed> => {
      const { fromChat } = args
      // For a request from a chat, whichever comes first ends the wait: the caller's own signal or
      // the time limit. Other requests have only the caller's signal.
      const wanted = fromChat ? AbortSignal.any([signal, AbortSignal.timeout(LONGEST_FOR_CHAT_MS)]) : signal
      try {
        const bot = manager.find(args.pluginId)
        // A bot that is not found and a bot of another platform, which has no `feishu`, end in the
        // same error below.
        const api = (await bot?.platform())?.feishu
        if (!bot || !api) throw new Error('Feishu plugin not running or not found')
        // The `await` is needed: without it, a rejected action would leave the `try` block before
        // it fails, and the caller would get an exception and not an answer.
        return await act(
          api,
          args,
          async (chatId, send) => ({
            ok: true,
            ...(await bot.deliver(chatId, send, wanted)),
          }),
          wanted,
        )
      } catch (error) {
        return { error: errorMessage(error) }
      }
    }
  /** Like `withBot`, for actions that answer with the platform's own data. */
  const withData = <Args extends { pluginId: string }>(
    ask: (api: FeishuApi, args: Args) => Promise<unknown>,
  ) => withBot(async (api, args: Args) => ({ ok: true as const, data: await ask(api, args) }))

  return {
    sendFeishuImage: withBot(async (api, { chatId, ...source }: Source, deliver, wanted) => {
      // The file is loaded before `deliver` is called, so a slow source does not hold up the
      // chat's other messages. Only the upload and the sending happen within the turn.
      const file = await loadSource(source, 'image.png', wanted)
      return deliver(chatId, async () => api.sendImage(chatId, await api.uploadImage(file)))
    }),
    sendFeishuFile: withBot(
      async (api, { chatId, fileType, ...source }: Source & { fileType?: string }, deliver, wanted) => {
        const file = await loadSource(source, 'file', wanted)
        // Takes what follows the last dot, provided that something stands before it: `report.PDF`
        // gives `PDF`, while `.env` and a name without a dot give an empty extension.
        const [, extension = ''] = file.name.match(/.\.([^.]*)$/) ?? []
        // A given `fileType` wins and is not checked against the table. Otherwise `report.PDF`
        // becomes `pdf`, and `archive.zip`, which the table lacks, becomes `stream`.
        const type = fileType ?? FILE_TYPES[extension.toLowerCase()] ?? 'stream'
        return deliver(chatId, async () => api.sendFile(chatId, await api.uploadFile(file, type), type))
      },
    ),

    sendFeishuMention: withBot(async (api, { chatId: given, userIds, atAll, text = '' }, deliver) => {
      const chatId = given.trim()
      if (!chatId) throw new Error('Missing chatId')
      // Groups whose messages are ordered by topics have a type of their own.
      if (!['group', 'topic'].includes((await api.getChatInfo(chatId))?.chatType ?? ''))
        throw new Error('FeishuAtMember is only available in group chats.')
      // `userIds` that are not a list count as nobody, and empty ids are dropped. The mention of
      // everybody comes first.
      const people = [...(atAll ? ['all'] : []), ...(Array.isArray(userIds) ? userIds : [])].filter(Boolean)
      const words = text.trim()
      // With `atAll`, one user `u1` and the text `hi`, this gives a mention of `all`, a mention of
      // `u1` and the text ` hi`; the space keeps it apart from the names. Without people, the text
      // goes as it is.
      const paragraph = [
        ...people.map((user_id) => ({ tag: 'at', user_id })),
        ...(words ? [{ tag: 'text', text: people.length ? ` ${words}` : words }] : []),
      ]
      if (!paragraph.length) throw new Error('Message content is empty')
      // A post holds a list of paragraphs for each language, hence the second pair of brackets
      // around the single paragraph.
      const post = JSON.stringify({ zh_cn: { content: [paragraph] } })
      return deliver(chatId, () => api.sendMessage(chatId, 'post', post))
    }),

    listFeishuChatMembers: withBot(async (api, { chatId: given, pageToken, pageSize, memberIdType }) => {
      const chatId = given.trim()
      if (!chatId) throw new Error('Missing chatId')
      const page = { token: pageToken, size: pageSize, type: memberIdType }
      const { items = [], page_token, has_more } = await api.listChatMembers(chatId, page)
      // A caller gets the next page by passing `page_token` back as `pageToken`. A page without
      // `items` is answered as an empty list.
      return { items, page_token, has_more }
    }),

    sendFeishuUrgent: withBot(async (api, { messageId, userIds, urgentTypes }) => {
      // Filtering the fixed list, and not the caller's, drops unknown kinds and duplicates and
      // settles the order: `['sms', 'x', 'sms', 'app']` becomes `['app', 'sms']`.
      const kinds = ['app', 'sms'].filter((kind) => Array.isArray(urgentTypes) && urgentTypes.includes(kind))
      if (!messageId || !userIds?.length || !kinds.length)
        throw new Error('Missing messageId, userIds, or urgentTypes')
      // One after the other: if the second kind fails, the answer is an error although the first
      // has already gone out.
      for (const kind of kinds) await api.sendUrgent(messageId, userIds, kind)
      return { ok: true as const }
    }),

    downloadFeishuResource: withBot(async (api, { messageId, fileKey, type = 'file', mediaType }) => {
      // The bytes are not examined: `mediaType` is what the caller has named, or the general type
      // for plain bytes.
      const bytes = await api.downloadResource(messageId, fileKey, type)
      return {
        ok: true as const,
        base64: bytes.toString('base64'),
        mediaType: mediaType ?? 'application/octet-stream',
      }
    }),

    listFeishuBitableApps: withData((api) => api.listBitableApps()),
    listFeishuBitableTables: withData((api, { appToken }) => api.listBitableTables(appToken)),
    listFeishuBitableFields: withData((api, { appToken, tableId }) =>
      api.listBitableFields(appToken, tableId),
    ),
    getFeishuBitableRecords: withData((api, { appToken, tableId, filter, pageSize, pageToken }) =>
      api.getBitableRecords(appToken, tableId, { filter, size: pageSize, token: pageToken }),
    ),
    createFeishuBitableRecords: withData((api, { appToken, tableId, records }) =>
      api.createBitableRecords(appToken, tableId, records),
    ),
    updateFeishuBitableRecords: withData((api, { appToken, tableId, records }) =>
      api.updateBitableRecords(appToken, tableId, records),
    ),
    deleteFeishuBitableRecords: withData((api, { appToken, tableId, recordIds }) =>
      api.deleteBitableRecords(appToken, tableId, recordIds),
    ),
  }
}

/**
 * What is left after `chatId` and `fileType` are taken out goes to `loadSource` as a whole,
 * `fromChat` included.
 */
type Source = PluginChat & { filePath: string; fromChat?: boolean }
