/** For a session that answers a bot's chat and goes on in the window. */
import type { Session } from '../../stores/chat/session.ts'
import { type ConnectedPlugin, describePluginTools, isFeishu } from './describe-bots.ts'

/** The platform's own id of the chat. */
export function getPluginChatId({ pluginId, externalChatId = '' }: Session): string {
  const prefix = `plugin:${pluginId}:chat:`
  return externalChatId.startsWith(prefix) ? externalChatId.slice(prefix.length) : externalChatId
}

/** The bot itself may have been deleted meanwhile. */
export function describePluginChat(session: Session, plugin: ConnectedPlugin | undefined): string {
  const { pluginId, pluginChatType, pluginSenderId, pluginSenderName } = session
  const target = `plugin_id="${pluginId}" and chat_id="${getPluginChatId(session)}".`
  const instructions = plugin?.userSystemPrompt?.trim()
  return [
    '## Plugin Auto-Reply Context',
    `This session is handling messages from plugin **${plugin?.name ?? pluginId}** (plugin_id: \`${pluginId}\`).`,
    `Chat ID: \`${getPluginChatId(session)}\``,
    `Chat Type: ${pluginChatType ?? 'unknown'}`,
    `Sender: ${pluginSenderName || pluginSenderId || 'unknown'} (id: ${pluginSenderId ?? 'unknown'})`,
    ...(plugin ? describePluginTools(plugin) : ['Enabled tools: none']),
    'Your response will be streamed directly to the user in real-time via the plugin.',
    'Just respond naturally — the streaming pipeline handles delivery automatically.',
    `If you need to send an additional message, use PluginSendMessage with ${target}`,
    ...(plugin && isFeishu(plugin)
      ? [
          '',
          '### Feishu Media Tools',
          'You can send images and files to this chat:',
          '- **FeishuSendImage**: Send an image file (screenshot, generated image, etc.)',
          '- **FeishuSendFile**: Send a file (PDF, document, spreadsheet, etc.)',
          `Both require ${target}`,
        ]
      : []),
    ...(instructions ? ['', `Plugin-specific instructions: ${instructions}`] : []),
  ].join('\n')
}
