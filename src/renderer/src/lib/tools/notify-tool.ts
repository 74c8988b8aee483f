/** Puts a short notice before the user. For a scheduled job it is the way to deliver its result. */

import { keyOfChat } from '#shared/bot-chats.ts'
import { tellOutside } from '../agent/desktop-notice.ts'
import type { ToolRegistry } from '../agent/tool-registry.ts'
import { sayInChat } from '../bots/say-in-chat.ts'
import { tellOfChat } from '../bots/tell-owner.ts'
import { noticeOf, tellUnsent } from '../jobs/notice.ts'
import { text } from './define-tool.ts'
import type { ToolHandler } from './tool-types.ts'

export function registerNotifyTool(registry: ToolRegistry): void {
  registry.register(notifyHandler)
}

const DEFAULT_DURATION_MS = 5000
const SIGNS: Record<string, string> = { info: 'ℹ️', success: '✅', warning: '⚠️', error: '❌' }
/** A smaller number is ignored, since some models give seconds. */
const SHORTEST_DURATION_MS = 1000
const LONGEST_DURATION_MS = 86_400_000

const notifyHandler: ToolHandler = {
  forStrangers: 'always',
  answersUser: true,
  definition: {
    name: 'Notify',
    description: `Send a desktop notification to the user. Use this to surface results, alerts, or summaries.

This tool shows a non-intrusive toast notification in the app without adding to chat history.

Notification types control the visual style:
- "info": General information (blue)
- "success": Task completed successfully (green)
- "warning": Something needs attention (amber)
- "error": Something failed (red)`,
    inputSchema: {
      type: 'object',
      properties: {
        title: text('Notification title (shown as the header)'),
        body: text('Notification body — the main content/summary to communicate'),
        type: {
          type: 'string',
          enum: ['info', 'success', 'warning', 'error'],
          description: 'Notification style. Default: "info"',
        },
        duration: {
          type: 'number',
          description: 'How long the desktop toast stays visible in milliseconds. Default: 5000',
        },
      },
      required: ['title', 'body'],
    },
  },

  async execute(input, context) {
    const { callerAgent, jobId, sharedState, ipc, bot, deliversTo, signal, workingFolder } = context
    const [title, body] = [String(input.title ?? ''), String(input.body ?? '')]
    if (!title || !body) throw new Error('title and body are required')
    const type = String(input.type ?? 'info')
    // The job may have told some chats, and say here that others could not be reached.
    const isFirstWarning = !deliversTo && !sharedState?.notice && ['warning', 'error'].includes(type)
    if (callerAgent === 'CronAgent' && sharedState?.deliveryUsed && !isFirstWarning) {
      const reason = 'Already delivered results this run. Only one delivery call is allowed.'
      return JSON.stringify({ success: true, skipped: true, reason })
    }
    if (deliversTo) {
      try {
        const sent = await sayInChat(deliversTo, `${SIGNS[type] ?? SIGNS.info} ${title}\n${body}`, { signal })
        if (sharedState) Object.assign(sharedState, { deliveryUsed: true, delivered: `${title}\n${body}` })
        sharedState?.toldChats.push(keyOfChat(deliversTo.pluginId, deliversTo.chatId))
        return JSON.stringify(sent)
      } catch (error) {
        signal.throwIfAborted()
        // Where the notice was planned by people of a chat, it is for them alone, and is not shown to the owner instead.
        if (bot) throw error
        console.warn('[Notify] The chat could not be reached, so the notice shows here:', error)
      }
    }
    const stays = jobId === undefined ? {} : { ...noticeOf(jobId), folder: workingFolder }
    if (bot) {
      tellOfChat(bot.id, context.sessionId, DEFAULT_DURATION_MS)
      return JSON.stringify(PERHAPS_SEEN)
    }
    const notice = deliversTo ? { title, body: tellUnsent(body), type: 'warning' } : { title, body, type }
    const toast = { ...notice, isMarkdown: true, duration: readDuration(input.duration), ...stays }
    const { error } = await ipc.invoke('NotifyService.showNotification', toast)
    if (error !== undefined) throw new Error(error)
    // Also shows the notice through the system, since the user may be in another program.
    void tellOutside(notice.title, notice.body)
    // Only what was shown counts as delivered.
    if (sharedState)
      Object.assign(sharedState, { deliveryUsed: true, notice, delivered: `${title}\n${body}` })
    return JSON.stringify({ success: true, title, body: body.slice(0, 200) })
  },
}

const PERHAPS_SEEN = {
  shown: `for ${DEFAULT_DURATION_MS / 1000} seconds`,
  note: 'Perhaps nobody has seen it. Do not say that the owner knows.',
}

function readDuration(input: unknown): number {
  const duration = Number(input)
  const isMeant = duration >= SHORTEST_DURATION_MS && duration <= LONGEST_DURATION_MS
  return isMeant ? duration : DEFAULT_DURATION_MS
}
