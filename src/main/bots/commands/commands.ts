/** What anybody in a bot's chat can ask the application itself. The answers go to people who may read either language. */
import { listChatMessages } from '../conversations.ts'
import type { CommandAnswer, CommandContext } from './command.ts'
import { compress } from './compress.ts'
import { HELP } from './help.ts'
import { prepareInit } from './init.ts'
import { describeStats } from './stats.ts'
import { describeStatus } from './status.ts'

const commands: Record<string, (context: CommandContext) => CommandAnswer | Promise<CommandAnswer>> = {
  help: () => ({ reply: HELP }),
  new: async (context) => ({ reply: await beginAnew(context) }),
  init: prepareInit,
  status: (context) => ({ reply: describeStatus(context) }),
  compress: async (context) => ({ reply: await compress(context) }),
  stats: ({ session }) => ({ reply: describeStats(session.id) }),
}

export function findCommand(text: string): ((context: CommandContext) => Promise<CommandAnswer>) | undefined {
  const candidate = stripAtMention(text.trim())
  if (!candidate.startsWith('/')) return undefined
  // Only a blank ends the command's name, not a line end.
  const [word = ''] = candidate.slice(1).split(' ')
  const name = word.toLowerCase()
  const run = Object.hasOwn(commands, name) ? commands[name] : undefined
  return run && (async (context) => run(context))
}

/** In a group the bot is named first, by a name that may have a blank or two in it. */
const stripAtMention = (text: string): string =>
  text.replace(/^(?:(?:<@[^>]+>|@\S+(?:[ \t]+[^\s/]+){0,2}(?=\s+\/)|@\S+)\s*)+/, '').trim()

/** Deletes the chat's messages from its conversation. The title stays, and so does what the bot's owner has asked there. */
async function beginAnew({ session, conversations, endAnswers }: CommandContext): Promise<string> {
  try {
    await endAnswers()
    const ids = listChatMessages(session.id).map(({ id }) => id)
    await conversations.removeMessages({ sessionId: session.id, ids })
    return '✅ 会话已清空，开始新对话。\nSession cleared. Starting fresh.'
  } catch (error) {
    console.error('[PluginCommand] A conversation could not be cleared:', error)
    return '❌ 清空会话失败，请稍后重试。\nFailed to clear session. Please try again.'
  }
}
