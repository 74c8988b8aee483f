/**
 * Holds the whole answer to /help as one constant text, one array entry for each line.
 */
export const HELP = [
  '📋 可用指令 / Available Commands',
  '',
  '/help      — 显示此帮助信息',
  '/new       — 清空当前会话，开始新对话',
  '/init      — 分析项目并生成 AGENTS.md（AI 自动分析）',
  '/status    — 查看当前状态信息',
  '/stats     — 查看 Token 用量统计',
  '/compress  — 压缩上下文（清理旧工具结果和思考过程）',
  '',
  '💡 群聊中可使用 @机器人 + 指令，如 "@Bot /help"',
  '直接发送消息即可与 AI 助手对话。',
].join('\n')
