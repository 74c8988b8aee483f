import type { OrFailed } from '../answers.ts'

export interface AgentCatalog {
  listAgents(): AgentInfo[]
  loadAgent(args: { name: string }): OrFailed<AgentInfo>
}

/** A sub-agent as its Markdown file defines it. */
export interface AgentInfo {
  name: string
  description: string
  icon?: string
  allowedTools: string[]
  /** 0 means no limit. */
  maxIterations: number
  model?: string
  temperature?: number
  systemPrompt: string
}
