/**
 * Sessions, messages, plans and session tasks in `data.db`. Rows cross as they are stored: snake_case
 * names, JSON left as text. In a patch an absent field keeps its column and a null clears it. A statement
 * that fails fails the request.
 */
import type { Done } from '../answers.ts'

export interface DbService {
  listSessions(): SessionRow[]
  getSession(id: string): { session: Omit<SessionRow, 'message_count'>; messages: MessageRow[] } | null
  createSession(args: NewSession): Done
  updateSession(args: { id: string; patch: SessionPatch }): Done
  deleteSession(id: string): Done
  /** Sessions that belong to a bot stay. */
  clearAllSessions(): Done

  listMessages(sessionId: string): MessageRow[]
  /** Replaces a message of the same id, and creates a missing session first. */
  addMessage(args: NewMessage): Done
  updateMessage(args: { id: string; patch: MessagePatch }): Done
  /** For a long message that grows: sends and writes nothing but its new end. */
  updateMessageEnd(args: MessageEnd): Done
  clearMessages(sessionId: string): Done
  /** The whole transcript at once: a crash leaves the old one or the new one, never half of either. */
  replaceMessages(args: { sessionId: string; messages: NewMessage[] }): Done
  truncateMessagesFrom(args: { sessionId: string; fromSortOrder: number }): Done
  countMessages(sessionId: string): number

  listPlans(): PlanRow[]
  getPlan(id: string): PlanRow | null
  getPlanBySession(sessionId: string): PlanRow | null
  createPlan(args: NewPlan): Done
  updatePlan(args: { id: string; patch: PlanPatch }): Done
  deletePlan(id: string): Done

  listTasksBySession(sessionId: string): TaskRow[]
  getTask(id: string): TaskRow | null
  createTask(args: NewTask): Done
  updateTask(args: { id: string; patch: TaskPatch }): Done
  deleteTask(id: string): Done
  deleteTasksBySession(sessionId: string): Done
}

export interface SessionRow {
  id: string
  title: string
  mode: string
  created_at: number
  updated_at: number
  working_folder: string | null
  pinned: number | null
  icon: string | null
  plugin_id: string | null
  external_chat_id: string | null
  plan_id: string | null
  provider_id: string | null
  model_id: string | null
  ssh_connection_id: string | null
  message_count: number
}

export interface NewSession {
  id: string
  title: string
  mode: string
  createdAt: number
  updatedAt: number
  icon?: string | null
  workingFolder?: string | null
  sshConnectionId?: string | null
  pinned?: boolean
  pluginId?: string | null
  providerId?: string | null
  modelId?: string | null
}

export interface SessionPatch {
  title?: string
  mode?: string
  updatedAt?: number
  icon?: string | null
  workingFolder?: string | null
  sshConnectionId?: string | null
  pinned?: boolean | null
  pluginId?: string | null
  providerId?: string | null
  modelId?: string | null
}

export interface MessageRow {
  id: string
  session_id: string
  role: string
  /** JSON text of a text or of a list of content blocks. */
  content: string
  created_at: number
  /** JSON text, or null. */
  usage: string | null
  sort_order: number
}

export interface NewMessage {
  id: string
  sessionId: string
  role: string
  content: string
  createdAt: number
  usage?: string | null
  sortOrder: number
}

export interface MessagePatch {
  content?: string
  usage?: string | null
}

export interface MessageEnd {
  id: string
  /** The length of the content as it was last sent, in bytes of UTF-8; the request fails when another one is stored. */
  length: number
  /** The byte from which `text` replaces the content. */
  start: number
  text: string
  /** Left out when it has not changed. */
  usage?: string
}

export interface PlanRow {
  id: string
  session_id: string
  title: string
  status: string
  file_path: string | null
  content: string | null
  spec_json: string | null
  created_at: number
  updated_at: number
}

export interface NewPlan {
  id: string
  sessionId: string
  title: string
  status?: string
  filePath?: string | null
  content?: string | null
  specJson?: string | null
  createdAt: number
  updatedAt: number
}

export interface PlanPatch {
  title?: string
  status?: string
  filePath?: string | null
  content?: string | null
  specJson?: string | null
  updatedAt?: number
}

export interface TaskRow {
  id: string
  session_id: string
  plan_id: string | null
  subject: string
  description: string
  active_form: string | null
  status: string
  owner: string | null
  /** JSON text of a list of task ids. */
  blocks: string | null
  blocked_by: string | null
  /** JSON text of an object, or null. */
  metadata: string | null
  sort_order: number
  created_at: number
  updated_at: number
}

export interface NewTask {
  id: string
  sessionId: string
  planId?: string | null
  subject: string
  description: string
  activeForm?: string | null
  status?: string
  owner?: string | null
  blocks?: string[]
  blockedBy?: string[]
  metadata?: Record<string, unknown> | null
  sortOrder: number
  createdAt: number
  updatedAt: number
}

export interface TaskPatch {
  subject?: string
  description?: string
  activeForm?: string | null
  status?: string
  owner?: string | null
  blocks?: string[]
  blockedBy?: string[]
  metadata?: Record<string, unknown> | null
  sortOrder?: number
  updatedAt?: number
}
