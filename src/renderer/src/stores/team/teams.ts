/**
 * A team of agents that share a task board. Its state changes through `TeamEvent`s alone. Each session may
 * have a team at work, so every event names the session whose team it is about.
 */
import type { TokenUsage } from '../../base/api/messages.ts'
import type { ToolCallState } from '../agent/tool-calls.ts'

export interface Team {
  name: string
  description: string
  sessionId?: string
  members: TeamMember[]
  tasks: TeamTask[]
  messages: TeamMessage[]
  createdAt: number
}

export interface TeamMember {
  id: string
  name: string
  /** "default" or a model id. */
  model: string
  status: 'idle' | 'waiting' | 'working' | 'stopped'
  currentTaskId: string | null
  iteration: number
  toolCalls: ToolCallState[]
  streamingText: string
  startedAt: number
  completedAt: number | null
  /** What kept it from doing its work, in words for the user. */
  error?: string
  usage?: TokenUsage
}

export interface TeamTask {
  id: string
  subject: string
  description: string
  status: 'pending' | 'in_progress' | 'completed'
  owner: string | null
  dependsOn: string[]
  activeForm?: string
  report?: string
}

export interface TeamMessage {
  id: string
  from: string
  /** A member's name, "all" or "lead". */
  to: string
  type: 'message' | 'broadcast' | 'shutdown_request' | 'shutdown_response'
  content: string
  summary?: string
  timestamp: number
}

export type TeamEvent = { sessionId: string | undefined } & (
  | { type: 'team_start'; teamName: string; description: string }
  | { type: 'team_member_add'; member: TeamMember }
  | { type: 'team_member_update'; memberId: string; patch: Partial<TeamMember> }
  | { type: 'team_member_remove'; memberId: string }
  | { type: 'team_task_add'; task: TeamTask }
  | { type: 'team_task_update'; taskId: string; patch: Partial<TeamTask> }
  | { type: 'team_message'; message: TeamMessage }
  | { type: 'team_end' }
)
