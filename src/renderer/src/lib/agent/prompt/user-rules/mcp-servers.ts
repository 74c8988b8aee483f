/*
 * Turns the list of MCP servers into the section that tells a run which of them it can use. A
 * connected server gets its tools listed, while a missing one gets a sentence that sends the user
 * to the settings page, named as the window names it.
 */
import { useSettingsStore } from '../../../../stores/settings-store.ts'
import { windowTexts } from '../window-texts.ts'

export interface ConnectedMcpServer {
  name: string
  transport: string
  description?: string | undefined
  /** The names under which its tools are registered. */
  toolNames: string[]
  /** The server is switched on, but not connected: after each start of the application its user has to do that. */
  isMissing?: boolean
}

export function describeMcpServers(servers: ConnectedMcpServer[]): string {
  // The language comes from the settings, since no run is passed in here.
  const { layout, settings } = windowTexts(useSettingsStore.getState())
  const page = `${layout.navRail.settings} → ${settings.mcp.title}`
  // flatMap lets a server give one line or several: a blank description or an empty tool list adds
  // no line.
  const lines = servers.flatMap(({ name, transport, description = '', toolNames, isMissing }) =>
    isMissing
      ? `- **${name}** is not connected, so its tools are missing. When a request needs them, tell the user to connect it in ${page}.`
      : [
          `- **${name}** (${toolNames.length} tools, transport: ${transport})`,
          ...(description.trim() ? [`  ${description.trim()}`] : []),
          ...(toolNames.length
            ? [`  Available tools: ${toolNames.map((tool) => `\`${tool}\``).join(', ')}`]
            : []),
        ],
  )
  const list = `## Active MCP Servers\n${lines.join('\n')}`
  // How to call the tools is told only if at least one server is connected. For an empty list
  // every() is true, so the heading would stand alone; composeUserRules does not call it with one.
  return servers.every(({ isMissing }) => isMissing) ? list : `${list}\n\n${USE}`
}

const USE = `MCP tools are prefixed with \`mcp__{serverId}__{toolName}\`. Call them like any other tool — they are routed to the corresponding MCP server automatically.
MCP tools require user approval before execution.`
