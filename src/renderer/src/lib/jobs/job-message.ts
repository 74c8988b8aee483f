/** What the agent of a job is told besides its own instructions. */
import { nanoid } from 'nanoid'
import type { PluginChat } from '#shared/services/bots.ts'
import type { CronFiredEvent } from '#shared/services/jobs.ts'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { usePluginStore } from '../../stores/bot-store.ts'
import { findSystem } from '../agent/prompt/agent-system.ts'
import { withoutOwnTags } from '../bots/outside-text.ts'

export async function describeJob(
  { jobId, prompt, deliveryMode, maxIterations }: CronFiredEvent,
  agentName: string,
  workingFolder: string | undefined,
  channel: PluginChat | undefined,
): Promise<UnifiedMessage> {
  // Whoever wrote the task did not have a certain shell in mind, so the agent has to know which one there is.
  const system = await findSystem({})
  const content = [
    `You are a scheduled task assistant running cron job (ID: ${jobId}).`,
    `Agent: ${agentName}`,
    `Now: ${new Date()}`,
    ...(maxIterations ? [`Turns: ${maxIterations} at most, the report included`] : []),
    ...(system ? [`System: ${system.platform}, with the shell ${system.shell}`] : []),
    ...(workingFolder ? [`Working folder: ${workingFolder}${await describeGap(workingFolder)}`] : []),
    '',
    '## Your Task',
    // The application's tags are broken up: the task may have been written in a bot's chat, or out of what an agent has
    // read.
    withoutOwnTags(prompt),
    ...(channel ? [] : describeBots()),
    ...(deliveryMode === 'none' ? [] : ['', '## Delivery Instructions', describeDelivery(channel)]),
    '',
    'Begin working on this task now.',
  ].join('\n')
  return { id: nanoid(), role: 'user', content, createdAt: Date.now() }
}

/** On a disk that is not plugged in, a folder made anew would hide what is written there once the disk is back. */
async function describeGap(path: string): Promise<string> {
  const { error } = await ipcClient.invoke('FsService.listDir', { path, most: 1 })
  return error === undefined
    ? ''
    : ' (it is not there now: do not create it, and say so if the task needs it)'
}

/** The bots that the user's own conversations may use. */
function describeBots(): string[] {
  const bots = usePluginStore.getState().getActivePlugins()
  if (!bots.length) return []
  const isFeishu = bots.some(({ type }) => type === 'feishu-bot')
  return [
    '',
    '## Available Messaging Plugins',
    ...bots.map(({ id, name, type }) => `- **${name}** (plugin_id: \`${id}\`, type: ${type})`),
    'Only when the task asks for it, send messages with PluginSendMessage, which needs plugin_id and chat_id.',
    ...(isFeishu ? ['Feishu bots can also send media with FeishuSendImage and FeishuSendFile.'] : []),
  ]
}

/** Without a chat, the result goes into a notice. */
function describeDelivery(channel: PluginChat | undefined): string {
  const how = channel
    ? `call **PluginSendMessage** EXACTLY ONCE with plugin_id="${channel.pluginId}" and chat_id="${channel.chatId}", and a friendly summary of it. Do NOT use Notify. Stop after calling PluginSendMessage.`
    : 'call **Notify** EXACTLY ONCE with a friendly summary of it. Do NOT call Notify more than once. Stop after calling Notify.'
  return `Write the result as text and, in the same turn, ${how}

Match the language of the task: a Chinese task gets a Chinese reply, an English task an English one. Be warm and friendly.`
}
