/*
 * Chinese texts for the chat's menu of commands, skills, plugins and MCP servers, including the
 * empty states and the hints that lead to the settings.
 */
import type * as en from '../../en/chat/skills.ts'

export const skills: typeof en.skills = {
  addActions: '添加操作',
  addToChat: '添加到对话',
  commandsLabel: '命令',
  skillsLabel: '技能',
  availableSkills: '可用技能',
  loadingSkills: '加载技能中...',
  noSkills: '未安装技能',
  pluginsLabel: '插件',
  availablePlugins: '可用插件',
  noPlugins: '未配置插件',
  configureInSettings: '在设置 → 插件中添加',
  configurePlugins: '配置...',
  mcpLabel: 'MCP 服务器',
  availableMcps: '已连接的 MCP 服务器',
  noMcps: '没有已连接的 MCP 服务器',
  configureMcps: '在设置 → MCP 中添加服务器',
  configureMcpServers: '配置...',
  activeMcpServers: '活跃的 MCP 服务器：',
  mcpToolCount: '{{count}} 个工具',
  mcpCount: '{{count}} 个 MCP',
}
