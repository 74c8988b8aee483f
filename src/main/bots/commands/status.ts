/*
 * Words the state of a bot and its conversation for the chat, and changes nothing. Most of it
 * comes from the context; the system, the clock and the presence of AGENTS.md are looked up at
 * each call. The time format is shared with the usage statistics.
 */
import { existsSync } from 'node:fs'
import { homedir, platform, release } from 'node:os'
import { join } from 'node:path'
import type { PluginState } from '#shared/services/bots.ts'
import type { CommandContext } from './command.ts'

/**
 * A status without an entry here gets the fallback text in describeStatus.
 */
const STATES: Partial<Record<PluginState['status'], string>> = { running: '运行中 ✅', error: '异常 ❌' }

const onOff = (isOn: boolean) => (isOn ? '✅ 开启' : '❌ 关闭')
const allowed = (isAllowed: boolean) => (isAllowed ? '✅ 允许' : '❌ 禁止')

/**
 * Streaming shows as on only when the bot's switch and supportsStreaming both are. Without a
 * provider or permissions their lines are left out, while an empty model reads as the global
 * default.
 */
export function describeStatus(context: CommandContext): string {
  const { botId, type, bot, status, supportsStreaming, session, workingFolder } = context
  // The defaults apply only as a whole, when the bot or its features are missing; they do not fill
  // in a single switch.
  const { autoReply, streamingReply, autoStart } = bot?.features ?? {
    autoReply: true,
    streamingReply: true,
    autoStart: true,
  }
  const permissions = bot?.permissions
  return [
    '📊 当前状态 / Status',
    '',
    `🔌 插件: ${bot?.name ?? botId}`,
    `📡 类型: ${type}`,
    `🆔 ID: ${botId}`,
    `⚡ 运行状态: ${STATES[status] ?? '已停止 ⏹'}`,
    '',
    ...(bot?.providerId ? [`🏢 服务商: ${bot.providerId}`] : []),
    `🤖 模型: ${bot?.model || '使用全局默认'}`,
    '',
    '📋 功能开关:',
    `  自动回复: ${onOff(autoReply)}`,
    `  流式回复: ${onOff(streamingReply && supportsStreaming)}`,
    `  自动启动: ${onOff(autoStart)}`,
    ...(permissions
      ? [
          '',
          '🔒 权限:',
          `  Shell 执行: ${allowed(permissions.allowShell)}`,
          `  读取主目录: ${allowed(permissions.allowReadHome)}`,
          `  外部写入: ${allowed(permissions.allowWriteOutside)}`,
          `  子代理: ${allowed(permissions.allowSubAgents)}`,
        ]
      : []),
    '',
    `💬 会话: ${session.title}`,
    `  消息数: ${session.message_count}`,
    `  创建时间: ${showTime(session.created_at)}`,
    `  最后活跃: ${showTime(session.updated_at)}`,
    '',
    `📝 AGENTS.md: ${existsSync(join(workingFolder, 'AGENTS.md')) ? '已配置 ✅' : '未初始化（使用 /init 创建）'}`,
    // The path of the home folder would tell the name of the bot's owner.
    `📁 工作目录: ${workingFolder.replace(homedir(), '~')}`,
    '',
    `🖥\uFE0F 系统: ${platform()} ${release()}`,
    `⏰ 当前时间: ${showTime(Date.now())}`,
  ].join('\n')
}

/**
 * Takes milliseconds since the epoch. The format is fixed to Chinese, but the time zone is the one
 * of this process.
 */
export const showTime = (time: number) => new Date(time).toLocaleString('zh-CN')
