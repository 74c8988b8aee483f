/** What all tools of the bots have in common: the bot that they name, and its switch for each of them. */
import { findPlugin, usePluginStore } from '../../../stores/bot-store.ts'
import { checkLength } from '../answer-length.ts'
import type { CallerContext, CallingBot, StrangersRule, ToolContext, ToolHandler } from '../tool-types.ts'

type Input = Record<string, unknown>

export interface PluginTool {
  name: string
  description: string
  properties: Record<string, object>
  required: string[]
  /** Without it, the tool only reads there. Outside of a bot's own chat, its user is asked first. */
  does?: 'speak' | 'change'
  /** The tool gives the names of groups, people or tables, and nothing that anybody has written there. */
  givesNames?: boolean
  forStrangers: StrangersRule
  /** It sends files, which may take long on a slow line: the host ends what a chat waits for before that. */
  sendsFiles?: boolean
  run(input: Input, context: ToolContext, pluginId: string): Promise<unknown>
}

/** For the answer to a chat, which keeps one of the places of all bots meanwhile. A job keeps none. */
const LONGEST_FOR_CHAT_MS = 60_000
const TOO_LONG = 'It has taken too long, and may be done only in part.'

/** As many as anybody wants at once. Whoever else reads there has not asked for them. */
const MOST_SENT = 20
/** By each answer to a chat, or run of one of its jobs. */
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
      // Before the list is there, the host decides.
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

/** From a chat, only the bot that answers it does more than speak. Of an id that no bot has, the tool says so itself. */
export const isOwn = ({ plugin_id: id }: Input, { bot }: CallerContext) =>
  id === undefined || id === bot.id || !findPlugin(id)

/** What is said in one chat is nothing for those in another. */
export const inOwnChat = (input: Input, caller: CallerContext) =>
  isOwn(input, caller) && (input.chat_id === undefined || input.chat_id === caller.bot.chatId)

export const readText = (value: unknown): string | undefined =>
  typeof value === 'string' && value.trim() ? value : undefined

/** That of the call, or the one whose conversation it is made in. */
export function readChatId(input: Input, { bot, chat }: ToolContext): string {
  const chatId = readText(input.chat_id) ?? (bot ?? chat)?.chatId
  if (chatId === undefined) throw new Error('Missing chat_id. Ensure you are in a plugin chat session.')
  return chatId
}
