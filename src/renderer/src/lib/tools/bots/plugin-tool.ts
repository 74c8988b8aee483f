/** All tools of the bots name a bot, which has a switch for each of them. */
import { findPlugin, usePluginStore } from '../../../stores/bot-store.ts'
import { checkLength } from '../answer-length.ts'
import type { CallerContext, CallingBot, StrangersRule, ToolContext, ToolHandler } from '../tool-types.ts'

type Input = Record<string, unknown>

export interface PluginTool {
  name: string
  description: string
  properties: Record<string, object>
  required: string[]
  /**
   * Whether the tool sends messages or changes something on the platform; absent if it only reads. The user approves both,
   * except in a bot's own chat.
   */
  does?: 'speak' | 'change'
  /** The tool gives the names of groups, people or tables, and nothing that anybody has written there. */
  givesNames?: boolean
  forStrangers: StrangersRule
  /** The tool sends files, which may take long on a slow line. The host has a limit of its own for them. */
  sendsFiles?: boolean
  run(input: Input, context: ToolContext, pluginId: string): Promise<unknown>
}

/**
 * The time limit for a call in an answer to a chat, since the answer occupies one of the places that all bots share. Jobs
 * occupy none.
 */
const LONGEST_FOR_CHAT_MS = 60_000
const TOO_LONG = 'It has taken too long, and may be done only in part.'

/**
 * The most messages that one answer to a chat, or one run of its jobs, may send: nobody needs more, and others who read
 * there have not asked for any.
 */
const MOST_SENT = 20
/** The number of messages that each answer to a chat, or run of one of its jobs, has sent. */
const sentBy = new WeakMap<CallingBot, number>()

function countSent(bot: CallingBot): void {
  const sent = sentBy.get(bot) ?? 0
  if (sent === MOST_SENT)
    throw new Error(`One answer sends at most ${MOST_SENT} messages. Say the rest in it.`)
  sentBy.set(bot, sent + 1)
}

export function definePluginTool(tool: PluginTool): ToolHandler {
  const { name, description, properties, required, does, givesNames, forStrangers, sendsFiles, run } = tool
  const readsChat = !does && !givesNames
  return {
    definition: { name, description, inputSchema: { type: 'object', properties, required } },
    ofBots: true,
    readsChat,
    speaksInChat: does === 'speak',
    forStrangers,
    requiresApproval: () => does !== undefined,
    async execute(input, context) {
      const isNamed = required.includes('plugin_id')
      const pluginId =
        readText(input.plugin_id) ?? (isNamed ? undefined : (context.bot?.id ?? context.chat?.pluginId))
      const plugin = findPlugin(pluginId)
      // While the list of bots is not loaded, the host decides whether the named one exists.
      const isUnknown = !plugin && usePluginStore.getState().plugins.length > 0
      if (pluginId === undefined || isUnknown)
        throw new Error(
          isNamed || isUnknown
            ? 'Missing or invalid plugin_id. Check the active plugins list.'
            : 'Missing plugin_id or chat_id. Ensure you are in a plugin chat session.',
        )
      if (plugin?.tools?.[name] === false) throw new Error(`Tool "${name}" is disabled for this plugin.`)
      const { bot, jobId, signal } = context
      if (bot && does === 'speak') countSent(bot)
      const limit = bot && !jobId && !sendsFiles ? AbortSignal.timeout(LONGEST_FOR_CHAT_MS) : signal
      const limited = { ...context, signal: AbortSignal.any([signal, limit]) }
      const result = await run(input, limited, pluginId).catch((error) => {
        throw limit.aborted && !signal.aborted ? new Error(TOO_LONG) : error
      })
      const answer = JSON.stringify(result)
      if (readsChat) context.noteChat?.()
      // Only results of reading may fail for their length: a change that was made must not look as if it had failed.
      return does ? answer : checkLength(answer, 'Ask for fewer at a time.')
    },
  }
}

/**
 * Whether a call from a chat concerns the bot that answers there. An id that belongs to no bot passes, since the tool
 * reports it.
 */
export const isOwn = ({ plugin_id: id }: Input, { bot }: CallerContext) =>
  id === undefined || id === bot.id || !findPlugin(id)

/** Whether a call from a chat stays within that chat: what is said there is not for the people of another. */
export const inOwnChat = (input: Input, caller: CallerContext) =>
  isOwn(input, caller) && (input.chat_id === undefined || input.chat_id === caller.bot.chatId)

export const readText = (value: unknown): string | undefined =>
  typeof value === 'string' && value.trim() ? value : undefined

/** The chat that the call names, or else the one in whose conversation it is made. */
export function readChatId(input: Input, { bot, chat }: ToolContext): string {
  const chatId = readText(input.chat_id) ?? (bot ?? chat)?.chatId
  if (chatId === undefined) throw new Error('Missing chat_id. Ensure you are in a plugin chat session.')
  return chatId
}
