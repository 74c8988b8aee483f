/*
 * Chinese texts for the settings page about the app, with three feature cards.
 */
import type * as en from '../../en/settings/about.ts'

/**
 * The permission card describes behaviour: commands run with the user's full rights, without a
 * sandbox, and the first run asks unless automatic approval is on. A change to those rules has to
 * be carried over here.
 */
export const about: typeof en.about = {
  title: '关于',
  subtitle: '版本信息与项目链接',
  appDesc: 'AI 协作工作台',
  version: '版本',
  framework: '框架',
  ui: 'UI',
  license: '许可证',
  description: 'Zenthari 是一个开源的 AI 协作平台，支持多种大语言模型提供商。',
  github: 'GitHub',
  heroTagline: 'AI 协作工作台',
  heroDescription: '在同一个桌面原生体验中协调多模型、助手与技能。',
  workflowLabel: 'WORKFLOW',
  workflowTitle: '助手加速你的工程节奏',
  workflowDescription: '在一个窗口内完成代码、文件、Shell、MCP 工具与插件调度，不丢失上下文。',
  workflowCta: '查看发布历史',
  featureCards: {
    orchestration: {
      title: '多助手协作',
      desc: '以团队模式运行多个助手，拆解复杂任务。',
    },
    permission: {
      title: '由你授权',
      desc: '命令以你的全部权限运行，没有沙盒。首次运行前会先询问你，除非你开启了自动批准。',
    },
    plugins: {
      title: 'MCP / 插件体系',
      desc: '无缝连接 MCP 服务器、Skills 与第三方插件。',
    },
  },
  summary:
    'Zenthari 将多模型工作流、MCP 服务器、Skills 与自定义插件统一在一个桌面体验里，你可以在对话、创作、编程模式之间自由切换，始终掌握主动。',
}
