/*
 * Tells in Chinese what became of messages in a bot's chat, why speech was not recognised, and
 * what somebody may not do.
 */
import type * as en from '../../en/chat/bots.ts'

/**
 * The texts under `refused` take the person's name as `{{name}}`; `other` words a refusal that
 * names no particular action.
 */
export const bots: typeof en.bots = {
  askedAgain: '未能及时回复，已请对方重新发送。',
  unanswered: '未回复：机器人已停止。',
  answerAgain: '在聊天中重新回答',
  waiting: '聊天中有 {{count}} 条消息在等待回复',
  delivered: '已发送到聊天',
  everybody: '提及所有人',
  undelivered: '此回复未能发送到聊天。',
  stopped: '{{name}} 已停止，请启动后重试。',
  openSettings: '在设置中打开此机器人',
  atDesk: '你在这里提问，回答也只显示在这里；Agent 主动发送的内容，聊天中的人才能看到。',
  permissions: '权限',
  thisBot: '此机器人',
  voice: {
    noModel: '未配置语音识别模型，请在设置 → 模型配置 → 语音识别模型中选择。',
    notSignedIn: '语音识别服务商尚未登录，请在设置 → AI 服务商中完成登录。',
    otherFormat: '语音识别需要 OpenAI 兼容的服务商。',
  },
  refused: {
    command: '{{name}} 无权执行命令。',
    read: '{{name}} 无权读取此内容。',
    write: '{{name}} 无权写入该位置。',
    helper: '{{name}} 无权使用子代理。',
    otherChat: '{{name}} 无权为其他聊天中的人执行此操作。',
    other: '{{name}} 无权执行此操作。',
  },
}
