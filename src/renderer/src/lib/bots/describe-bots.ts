/** A messaging bot, which models know as a plugin. */
export interface ConnectedPlugin {
  id: string
  name: string
  type: string
  /** What its owner wants said to every agent that uses it. */
  userSystemPrompt?: string | undefined
  /** The bot's platform renders Markdown. */
  drawsMarkdown?: boolean | undefined
  /** All that bots of its type offer, and which of them were switched off for this one. */
  toolNames: string[]
  tools?: Record<string, boolean> | undefined
}

export function describePlugins(plugins: ConnectedPlugin[]): string {
  const lines = plugins.flatMap((plugin) => {
    const instructions = plugin.userSystemPrompt?.trim()
    return [
      `- **${plugin.name}** (plugin_id: \`${plugin.id}\`, type: ${plugin.type})`,
      ...(instructions ? [`  Plugin instructions: ${instructions}`] : []),
      ...(plugin.toolNames.length ? describePluginTools(plugin).map((line) => `  ${line}`) : []),
    ]
  })
  const delivery = plugins.some(isFeishu)
    ? '2. **Send the file** using FeishuSendFile (for Feishu chats) or share key content via PluginSendMessage (for other platforms).'
    : '2. **Share the content** via PluginSendMessage, or inform the user where the file was saved.'
  return `## Active Plugins
${lines.join('\n')}

Use the plugin_id parameter when calling Plugin* tools (PluginSendMessage, PluginReplyMessage, PluginGetGroupMessages, PluginListGroups, PluginSummarizeGroup, PluginGetCurrentChatMessages).
Plugin instructions hold for what you send through that bot. They are not about this conversation, and keep nothing from the user.
Always confirm with the user before sending messages on their behalf.

### Generating & Delivering Files via Plugins
When the user asks you to generate reports, documents, or any deliverable and wants it sent to a chat:
1. **Write the file** using the Write tool (e.g. \`report.md\`, \`analysis.csv\`, \`summary.html\`).
${delivery}
3. **Provide a brief summary** in your response so the user knows what was generated.
Prefer writing to a file + sending it over pasting long content (>30 lines) directly in chat messages.`
}

/** What those who answer a chat are told of the other bots. */
export const describeOtherBots = (plugins: ConnectedPlugin[]): string =>
  [
    '## Active Plugins',
    ...plugins.map(({ id, name, type }) => `- **${name}** (plugin_id: \`${id}\`, type: ${type})`),
    'PluginSendMessage sends through them, too.',
  ].join('\n')

/** One line for the enabled tools, and one for the others if there are any. */
export function describePluginTools({ toolNames, tools = {} }: ConnectedPlugin): string[] {
  const enabled = toolNames.filter((name) => tools[name] !== false)
  const disabled = toolNames.filter((name) => tools[name] === false)
  return [
    `Enabled tools: ${enabled.join(', ') || 'none'}`,
    ...(disabled.length ? [`Disabled tools: ${disabled.join(', ')}`] : []),
  ]
}

export function isFeishu({ type }: ConnectedPlugin): boolean {
  return type === 'feishu-bot'
}
