/** What only Feishu offers: files, mentions, urgent notices and tables. */
import type { OrFailed } from '#shared/answers.ts'
import { listOf } from '../../../base/api/wire-json.ts'
import { orThrow } from '../../../base/ipc/or-failed.ts'
import { countPassedOn } from '../chat-allowance.ts'
import { readNumber, text } from '../define-tool.ts'
import { checkRealPath, needsReadApproval } from '../file-reach.ts'
import { resolveToolPath } from '../tool-paths.ts'
import type { CallerContext, ToolContext } from '../tool-types.ts'
import { definePluginTool, inOwnChat, isOwn, type PluginTool, readChatId, readText } from './plugin-tool.ts'

const PLUGIN_ID = text('The Feishu plugin instance ID')
const CHAT_ID = text('The Feishu chat ID (optional, defaults to current)')
/**
 * The second argument is merged into the schema of the single entry, after its type. With { enum:
 * ['app', 'sms'] } the entries become { type: 'string', enum: ['app', 'sms'] }; without it, any
 * string fits.
 */
const texts = (description: string, item: object = {}) => ({
  type: 'array',
  items: { type: 'string', ...item },
  description,
})

/** A failure reaches the model under the tool's own name. */
function sent(name: string, answer: OrFailed<{ ok: true; messageId?: string }>): object {
  // Compares with undefined, so a failure with an empty text still throws. Past this line the
  // compiler knows the answer as the successful one, which is what makes messageId readable below.
  if (answer.error !== undefined) throw new Error(`${name} failed: ${answer.error}`)
  return { ok: true, ...(answer.messageId !== undefined && { messageId: answer.messageId }) }
}

/** Whether everybody is mentioned. The platform also takes "all" as the id of a person. */
export const callsEverybody = ({ at_all: isForAll, user_ids: ids }: Record<string, unknown>): boolean =>
  Boolean(isForAll) || listOf(ids).some((id) => /^\s*all\s*$/i.test(String(id)))

/** How many people one call from a chat may mention. Without a limit, a whole group could be mentioned one by one. */
const MOST_CALLED = 5

const isOnline = (path: string) => /^\s*https?:\/\//i.test(path)

/**
 * Says yes only if the chat is the caller's own and the source is either a web address or a path
 * that may be read without approval. For a web address the check of the path is never reached, so
 * what resolving makes of the address does not matter.
 */
const sendsOwnFile = (input: Record<string, unknown>, caller: CallerContext) => {
  const path = resolveToolPath(input.file_path, caller)
  return inOwnChat(input, caller) && (isOnline(String(input.file_path)) || !needsReadApproval(path, caller))
}

/** Reads where the file to send comes from. The host reads it by exactly the path that was approved here. */
async function readSource(input: Record<string, unknown>, context: ToolContext) {
  // Trimmed before the test below, so a path of nothing but blanks is refused like a missing one.
  const given = readText(input.file_path)?.trim()
  if (!given) throw new Error('file_path is required')
  // A web address must stay as it is, since resolving would treat it as a path in a folder.
  const filePath = isOnline(given) ? given : resolveToolPath(given, context)
  // Web addresses skip both checks, so they can be sent from a session over SSH too.
  if (!isOnline(given)) {
    if (context.sshConnectionId)
      throw new Error('Files of a server cannot be sent from here. Copy it to the user’s machine first.')
    // The result is not used, so this check can stop the sending only by throwing. It has to be
    // awaited, or the path would be handed back before the check has finished.
    await checkRealPath(filePath, context, 'read')
  }
  // Outside a chat the key is left out altogether instead of being false.
  return { filePath, ...(context.bot && { fromChat: true }) }
}

/**
 * Describes the parameter for the model. Inside readSource, a local constant of the same name
 * hides this function.
 */
const filePath = (subject: string, file: string) =>
  text(`Absolute local file path OR an HTTP/HTTPS URL pointing to the ${subject} (e.g. ${file})`)

const takes = (file: string) =>
  `Accepts an absolute local file path (e.g. "/home/user/${file}" or "C:\\\\Users\\\\user\\\\${file}") or an HTTP/HTTPS URL (e.g. "https://example.com/${file}").`

const APP = { app_token: text('Bitable app token') }
/**
 * Contains the app token as well, so a tool that takes these properties requires both values.
 */
const TABLE = { ...APP, table_id: text('Bitable table ID') }
const RECORDS = {
  type: 'array',
  items: { type: 'object', description: 'Record payload object' },
  description: 'Records payload array',
}

/**
 * Leaves out forStrangers on purpose of the type: defineTableTool sets the same rule, isOwn, for
 * each table tool, and a definition has no field to choose another.
 */
interface TableTool extends Pick<PluginTool, 'name' | 'description' | 'does' | 'givesNames'> {
  /**
   * Each key given here is also listed as required, next to plugin_id.
   */
  properties?: Record<string, object>
  /**
   * Offered to the model in the same way, but not listed as required.
   */
  optional?: Record<string, object>
  /**
   * The three values of the table arrive already read. Whatever else a tool takes, such as records
   * or a filter, it has to read from the raw input itself.
   */
  ask(
    context: ToolContext,
    table: { pluginId: string; appToken: string; tableId: string },
    input: Record<string, unknown>,
  ): Promise<unknown>
}

/** Gives the model the platform's answer as it is. */
const defineTableTool = ({ properties = {}, optional = {}, ask, ...tool }: TableTool) =>
  definePluginTool({
    ...tool,
    properties: { plugin_id: PLUGIN_ID, ...properties, ...optional },
    required: ['plugin_id', ...Object.keys(properties)],
    forStrangers: isOwn,
    run: (input, context, pluginId) => {
      // A missing value becomes an empty string, where String alone would give the word
      // "undefined". FeishuBitableListApps declares neither value, so without them both are empty
      // there, and it passes on only the plugin's ID.
      const place = { appToken: String(input.app_token ?? ''), tableId: String(input.table_id ?? '') }
      return ask(context, { pluginId, ...place }, input)
    },
  })

/**
 * Tools that speak in a chat state their own rule for strangers and pass the host's answer through
 * sent, which throws on failure. The table tools share one rule and return what the host answers,
 * except that FeishuBitableGetRecords throws its failures.
 */
export const FEISHU_TOOLS = [
  definePluginTool({
    name: 'FeishuSendImage',
    description: `Send an image to a Feishu chat. ${takes('chart.png')} The tool automatically downloads URLs and uploads the image to Feishu.`,
    properties: {
      plugin_id: PLUGIN_ID,
      chat_id: text('The Feishu chat ID to send the image to'),
      file_path: filePath('image', '/home/user/chart.png'),
    },
    required: ['plugin_id', 'chat_id', 'file_path'],
    does: 'speak',
    sendsFiles: true,
    forStrangers: sendsOwnFile,
    async run(input, context, pluginId) {
      // The source is read and checked while the request is being built, so a refused path throws
      // before the host is called.
      const request = { pluginId, chatId: String(input.chat_id), ...(await readSource(input, context)) }
      const { ipc, signal } = context
      return sent('FeishuSendImage', await ipc.invoke('PluginHost.sendFeishuImage', request, signal))
    },
  }),
  definePluginTool({
    name: 'FeishuSendFile',
    description: `Send a file to a Feishu chat. ${takes('report.pdf')} The tool automatically downloads URLs, detects the file type from the extension (pdf, doc/docx, xls/xlsx, ppt/pptx, mp4, opus → stream for others), and uploads to Feishu.`,
    properties: {
      plugin_id: PLUGIN_ID,
      chat_id: text('The Feishu chat ID to send the file to'),
      file_path: filePath('file', '/home/user/report.pdf'),
      file_type: {
        type: 'string',
        enum: ['opus', 'mp4', 'pdf', 'doc', 'xls', 'ppt', 'stream'],
        description:
          'Override file type: opus, mp4, pdf, doc, xls, ppt, or stream. Omit to auto-detect from extension.',
      },
    },
    required: ['plugin_id', 'chat_id', 'file_path'],
    does: 'speak',
    sendsFiles: true,
    forStrangers: sendsOwnFile,
    async run(input, context, pluginId) {
      // Without a type the key is missing from the request, which leaves the choice to the
      // detection by extension.
      const fileType = readText(input.file_type)
      const request = {
        ...{ pluginId, chatId: String(input.chat_id) },
        ...(await readSource(input, context)),
        ...(fileType && { fileType }),
      }
      const { ipc, signal } = context
      return sent('FeishuSendFile', await ipc.invoke('PluginHost.sendFeishuFile', request, signal))
    },
  }),
  definePluginTool({
    name: 'FeishuListChatMembers',
    description: 'List members in a Feishu chat/group. Returns member IDs for @mentions.',
    properties: {
      plugin_id: PLUGIN_ID,
      chat_id: CHAT_ID,
      page_size: { type: 'number', description: 'Page size (1-50, default 50)' },
      page_token: text('Pagination token'),
      member_id_type: {
        type: 'string',
        enum: ['open_id', 'user_id', 'union_id'],
        description: 'Member ID type (default open_id)',
      },
    },
    required: ['plugin_id'],
    givesNames: true,
    forStrangers: inOwnChat,
    run(input, context, pluginId) {
      const [pageToken, memberIdType] = [readText(input.page_token), readText(input.member_id_type)]
      const pageSize = readNumber(input.page_size)
      // Values that are missing, empty or 0 are left out instead of being sent as such. A call
      // with only a page size of 20 gives pluginId, chatId and pageSize: 20.
      const request = {
        ...{ pluginId, chatId: readChatId(input, context) },
        ...(pageToken && { pageToken }),
        ...(pageSize && { pageSize }),
        ...(memberIdType && { memberIdType }),
      }
      return context.ipc.invoke('PluginHost.listFeishuChatMembers', request, context.signal)
    },
  }),
  definePluginTool({
    name: 'FeishuAtMember',
    description:
      'Mention members in a Feishu group chat (group-only). Use FeishuListChatMembers to get open_id values.',
    properties: {
      plugin_id: PLUGIN_ID,
      chat_id: CHAT_ID,
      user_ids: texts('User IDs to mention'),
      at_all: { type: 'boolean', description: 'Mention all members' },
      text: text('Message text to send (without @ tags)'),
    },
    required: ['plugin_id', 'text'],
    does: 'speak',
    // The number alone would not do: ["all"] has one entry and still reaches everybody, so
    // callsEverybody is asked as well. Five entries pass, six do not.
    forStrangers: (input, caller) =>
      inOwnChat(input, caller) && !callsEverybody(input) && listOf(input.user_ids).length <= MOST_CALLED,
    async run(input, context, pluginId) {
      const { ipc, signal, bot } = context
      // Stands in when user_ids is no list: the person who wrote in the chat is mentioned. Without
      // a known sender nobody is, and an empty list from the model stays empty.
      const asker = bot?.senderId ? [bot.senderId] : []
      // Only a real true mentions everybody here, while callsEverybody already counts any truthy
      // value, such as the string "true". The rule for strangers is thus the stricter of the two.
      const request = {
        ...{ pluginId, chatId: readChatId(input, context) },
        userIds: Array.isArray(input.user_ids) ? input.user_ids.map(String) : asker,
        atAll: input.at_all === true,
        text: String(input.text ?? ''),
      }
      return sent('FeishuAtMember', await ipc.invoke('PluginHost.sendFeishuMention', request, signal))
    },
  }),
  definePluginTool({
    name: 'FeishuSendUrgent',
    description: 'Send urgent push (app/sms) to Feishu message recipients.',
    properties: {
      plugin_id: PLUGIN_ID,
      message_id: text('Target message_id for urgent push'),
      user_ids: texts('User IDs to notify'),
      urgent_types: texts('Urgent types to send (app, sms)', { enum: ['app', 'sms'] }),
    },
    required: ['plugin_id', 'message_id', 'user_ids', 'urgent_types'],
    // From a chat, an urgent notice goes to one person at most, since each costs the bot's owner money.
    forStrangers: (input, caller) => isOwn(input, caller) && listOf(input.user_ids).length <= 1,
    does: 'speak',
    async run(input, { ipc, signal, bot }, pluginId) {
      // Stands before the request, so if it throws, nothing is sent, and a notice that fails
      // afterwards has passed through it too. Calls from outside a chat have no bot and skip it.
      if (bot) countPassedOn(bot)
      // IDs are turned into strings, since the model may write them as numbers: 123 becomes "123".
      const request = {
        ...{ pluginId, messageId: String(input.message_id ?? '') },
        userIds: listOf(input.user_ids).map(String),
        urgentTypes: listOf(input.urgent_types).map(String),
      }
      return sent('FeishuSendUrgent', await ipc.invoke('PluginHost.sendFeishuUrgent', request, signal))
    },
  }),

  defineTableTool({
    name: 'FeishuBitableListApps',
    description:
      'List the Feishu Bitable apps in the plugin\'s own space. Those that were shared with it are missing there: the app token of such a one stands in its address, behind "/base/".',
    givesNames: true,
    ask: ({ ipc, signal }, { pluginId }) =>
      ipc.invoke('PluginHost.listFeishuBitableApps', { pluginId }, signal),
  }),
  defineTableTool({
    name: 'FeishuBitableListTables',
    description: 'List tables in a Feishu Bitable app.',
    givesNames: true,
    properties: APP,
    // Passes on two of the three values, since no table has been chosen yet and tableId would be
    // empty.
    ask: ({ ipc, signal }, { pluginId, appToken }) =>
      ipc.invoke('PluginHost.listFeishuBitableTables', { pluginId, appToken }, signal),
  }),
  defineTableTool({
    name: 'FeishuBitableListFields',
    description: 'List fields for a Feishu Bitable table.',
    givesNames: true,
    properties: TABLE,
    // The table goes to the host as it is, so the names pluginId, appToken and tableId are part of
    // the request. Renaming one in defineTableTool would change what the host receives.
    ask: ({ ipc, signal }, table) => ipc.invoke('PluginHost.listFeishuBitableFields', table, signal),
  }),
  defineTableTool({
    name: 'FeishuBitableGetRecords',
    description: 'Get records from a Feishu Bitable table.',
    properties: TABLE,
    optional: {
      filter: text('Optional filter formula'),
      page_size: { type: 'number', description: 'Page size (default 50)' },
      page_token: text('Page token for pagination'),
    },
    async ask({ ipc, signal }, table, input) {
      const [filter, pageToken] = [readText(input.filter), readText(input.page_token)]
      const pageSize = readNumber(input.page_size)
      // The default of 50 named in the schema is not filled in here: without a size, the request
      // has no pageSize.
      const page = {
        ...(filter && { filter }),
        ...(pageSize && { pageSize }),
        ...(pageToken && { pageToken }),
      }
      const request = { ...table, ...page }
      // A failure is thrown, since a returned result would count as words of strangers.
      return orThrow(await ipc.invoke('PluginHost.getFeishuBitableRecords', request, signal))
    },
  }),
  defineTableTool({
    name: 'FeishuBitableCreateRecords',
    description: 'Create records in a Feishu Bitable table.',
    properties: { ...TABLE, records: RECORDS },
    does: 'change',
    // The records are passed on without a look at their fields, so a wrong field shows only in the
    // host's answer.
    ask({ ipc, signal }, table, { records }) {
      const request = { ...table, records: listOf(records) }
      return ipc.invoke('PluginHost.createFeishuBitableRecords', request, signal)
    },
  }),
  defineTableTool({
    name: 'FeishuBitableUpdateRecords',
    description: 'Update records in a Feishu Bitable table.',
    properties: { ...TABLE, records: RECORDS },
    does: 'change',
    ask({ ipc, signal }, table, { records }) {
      // Has the same form as the request that creates records. Nothing beside the list says which
      // records are meant, so that has to stand in the payloads themselves.
      const request = { ...table, records: listOf(records) }
      return ipc.invoke('PluginHost.updateFeishuBitableRecords', request, signal)
    },
  }),
  defineTableTool({
    name: 'FeishuBitableDeleteRecords',
    description: 'Delete records from a Feishu Bitable table.',
    properties: { ...TABLE, record_ids: texts('Record IDs to delete') },
    does: 'change',
    ask({ ipc, signal }, table, { record_ids: ids }) {
      // The model's record_ids become recordIds, the name in the host's request, and each ID is
      // sent as a string.
      const request = { ...table, recordIds: listOf(ids).map(String) }
      return ipc.invoke('PluginHost.deleteFeishuBitableRecords', request, signal)
    },
  }),
]
