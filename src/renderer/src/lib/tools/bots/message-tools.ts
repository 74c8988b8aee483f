/** What bots of every platform can do. */
import { keyOfChat } from '#shared/bot-chats.ts'
import { errorMessage } from '#shared/error-message.ts'
import type { PluginAction } from '#shared/services/bots.ts'
import { sayInChat } from '../../bots/say-in-chat.ts'
import { countPassedOn } from '../chat-allowance.ts'
import { readNumber, text } from '../define-tool.ts'
import type { ToolContext } from '../tool-types.ts'
import { definePluginTool, inOwnChat, readChatId } from './plugin-tool.ts'

const PLUGIN_ID = text('The plugin instance ID to use')
const count = (description: string) => ({ type: 'number', description })

/** Waits while the platform cannot be reached; Stop ends that. */
async function act(pluginId: string, action: PluginAction, { ipc, signal }: ToolContext): Promise<unknown> {
  return ipc.invoke('PluginHost.execPlugin', { pluginId, ...action }, signal).catch(fail(action.action))
}

const fail = (action: PluginAction['action']) => (error: unknown) => {
  throw new Error(`Plugin action "${action}" failed: ${errorMessage(error)}`)
}

const getMessages = (name: string, description: string, chat: string, counted: string, usual: number) =>
  definePluginTool({
    name,
    description,
    properties: { plugin_id: PLUGIN_ID, chat_id: text(chat), count: count(counted) },
    required: ['plugin_id', 'chat_id'],
    forStrangers: inOwnChat,
    run: (input, context, pluginId) => {
      const params = { chatId: readChatId(input, context), count: readNumber(input.count) ?? usual }
      return act(pluginId, { action: 'getGroupMessages', params }, context)
    },
  })

export const MESSAGE_TOOLS = [
  definePluginTool({
    name: 'PluginSendMessage',
    description:
      'Send a message to a chat/group via a messaging plugin (Feishu, DingTalk, etc.). Requires approval.',
    properties: {
      plugin_id: PLUGIN_ID,
      chat_id: text('The chat/group ID to send the message to'),
      content: text('The message content to send'),
    },
    required: ['plugin_id', 'chat_id', 'content'],
    does: 'speak',
    // People in a chat can have a message sent to one person or one chat, but never to a whole company or a channel's
    // readers.
    forStrangers: ({ chat_id: chatId }) => !/^\s*@|[|,;]/.test(String(chatId)),
    async run(input, context, pluginId) {
      const { callerAgent, sharedState, bot, jobId, signal } = context
      const params = { chatId: String(input.chat_id), content: String(input.content ?? '') }
      const chat = keyOfChat(pluginId, params.chatId)
      // A job's run sends each chat only one message, since models like to send their result again.
      if (callerAgent === 'CronAgent' && sharedState?.toldChats.includes(chat)) {
        const reason = 'This chat has already got a message of this run. Only one is allowed.'
        return { success: true, skipped: true, reason }
      }
      // In the chat that is being answered, `sayInChat` is not needed: the message already stands in the conversation, as a
      // call of the answer.
      const isOwnChat = bot?.id === pluginId && bot.chatId === params.chatId
      const isForOthers = bot !== undefined && !isOwnChat
      if (isForOthers) countPassedOn(bot)
      const options = { signal, isForOthers, fromChat: bot !== undefined, waitsForStart: jobId !== undefined }
      const sent =
        isOwnChat && !jobId
          ? await act(pluginId, { action: 'sendMessage', params }, context)
          : await sayInChat({ pluginId, chatId: params.chatId }, params.content, options).catch(
              fail('sendMessage'),
            )
      // Only what was sent counts as delivered.
      if (sharedState) Object.assign(sharedState, { deliveryUsed: true, delivered: params.content })
      sharedState?.toldChats.push(chat)
      return sent
    },
  }),

  definePluginTool({
    name: 'PluginReplyMessage',
    description: 'Reply to a specific message via a messaging plugin. Requires approval.',
    properties: {
      plugin_id: PLUGIN_ID,
      message_id: text('The message ID to reply to'),
      content: text('The reply content'),
    },
    required: ['plugin_id', 'message_id', 'content'],
    does: 'speak',
    // Not for people of a chat, since the id may be that of a message in another chat.
    forStrangers: 'never',
    run(input, context, pluginId) {
      const params = { messageId: String(input.message_id), content: String(input.content ?? '') }
      return act(pluginId, { action: 'replyMessage', params }, context)
    },
  }),

  getMessages(
    'PluginGetGroupMessages',
    'Get recent messages from a chat/group via a messaging plugin.',
    'The chat/group ID to get messages from',
    'Number of messages to retrieve (default 20)',
    20,
  ),

  definePluginTool({
    name: 'PluginListGroups',
    description: 'List all available groups/chats for a messaging plugin.',
    properties: { plugin_id: PLUGIN_ID },
    required: ['plugin_id'],
    givesNames: true,
    // People in one chat must not learn which others there are.
    forStrangers: 'never',
    run: (_input, context, pluginId) => act(pluginId, { action: 'listGroups' }, context),
  }),

  getMessages(
    'PluginSummarizeGroup',
    'Get recent messages from a group and provide them for summarization. Returns raw messages — you should summarize them in your response.',
    'The chat/group ID to summarize',
    'Number of recent messages to include (default 50)',
    50,
  ),

  definePluginTool({
    name: 'PluginGetCurrentChatMessages',
    description: 'Get recent messages from the current plugin chat session.',
    properties: {
      plugin_id: text('The plugin instance ID to use (optional, defaults to current)'),
      chat_id: text('The chat/group ID to read (optional, defaults to current)'),
      count: count('Number of messages to retrieve (default 20)'),
    },
    required: [],
    forStrangers: inOwnChat,
    async run(input, context, pluginId) {
      const { ipc, signal, bot } = context
      const key = keyOfChat(pluginId, readChatId(input, context))
      const session = await ipc.invoke('PluginHost.findSessionByChat', key, signal)
      if (!session) throw new Error('Plugin session not found for this chat.')
      const request = {
        sessionId: session.id,
        limit: readNumber(input.count) ?? 20,
        // People in the chat must not read what the bot's owner has asked in the window.
        ...(bot && { chatOnly: true }),
      }
      const messages = await ipc.invoke('PluginHost.listSessionMessages', request, signal)
      return { sessionId: session.id, messages }
    },
  }),
]
