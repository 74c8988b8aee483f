import type { Done, Failed, FailureWords, OrFailed } from '../answers.ts'
import type { RecordPatch } from '../record-patch.ts'

/**
 * Servers of the Model Context Protocol, whose tools agents may use. None is connected until it is asked for, and none
 * outlives the application.
 */
export interface McpService {
  listServers(): McpServerConfig[]
  addServer(server: McpServerConfig): Done | Failed
  updateServer(args: { id: string; patch: McpServerPatch }): Done | Failed
  removeServer(id: string): Done | Failed
  connectServer(id: string): Done | Failed
  disconnectServer(id: string): Done
  getStatus(id: string): McpStatus
  /** Null when there has been no attempt to connect it. */
  getServerInfo(id: string): McpServerInfo | null
  getAllServersInfo(): McpServerInfo[]
  getTools(id: string): McpToolInfo[]
  getResources(id: string): McpResourceInfo[]
  getPrompts(id: string): McpPromptInfo[]
  /** The server's own answer, as it came, like the two below. */
  callTool(args: { serverId: string; toolName: string; args: Record<string, unknown> }): McpAnswer
  readResource(args: { serverId: string; uri: string }): McpAnswer
  getPrompt(args: { serverId: string; promptName: string; args?: Record<string, string> }): McpAnswer
  refreshCapabilities(id: string): Done | Failed
}

export interface McpEvents {
  /** A server's connection was lost, or has come back, without anybody asking. */
  serverChanged: { id: string }
}

export interface McpServerConfig {
  id: string
  name: string
  /** Whether it may be offered to agents. */
  enabled: boolean
  transport: McpTransport
  /** These four are for "stdio", a program on this machine. */
  command?: string
  args?: string[]
  env?: Record<string, string>
  cwd?: string
  /** These three are for the other two transports. */
  url?: string
  headers?: Record<string, string>
  /** Unless it is false, a server that does not speak streamable HTTP is tried by server-sent events. */
  autoFallback?: boolean
  description?: string
  createdAt: number
}

export type McpTransport = 'stdio' | 'sse' | 'streamable-http'
export type McpStatus = 'disconnected' | 'connecting' | 'connected' | 'error'

export type McpServerPatch = RecordPatch<McpServerConfig>

export type McpAnswer = OrFailed<{ success: true; result: unknown }>

export interface McpServerInfo {
  id: string
  status: McpStatus
  tools: McpToolInfo[]
  resources: McpResourceInfo[]
  prompts: McpPromptInfo[]
  /** Why it is not connected. */
  error?: string | undefined
  words?: FailureWords | undefined
}

export interface McpToolInfo {
  name: string
  description?: string | undefined
  /** A JSON Schema for its arguments, as the server gives it. */
  inputSchema: Record<string, unknown>
}

export interface McpResourceInfo {
  uri: string
  name: string
  description?: string | undefined
  mimeType?: string | undefined
}

export interface McpPromptInfo {
  name: string
  description?: string | undefined
  arguments?: { name: string; description?: string; required?: boolean }[] | undefined
}
