/**
 * Sessions, messages, plans and session tasks in `data.db`. Rows cross as they are stored: snake_case
 * names, JSON left as text. In a patch an absent field keeps its column and a null clears it. A statement
 * that fails fails the request.
 */
import type { Done } from '../answers.ts'
import type {
  MessagePatch,
  MessageRow,
  NewMessage,
  NewPlan,
  NewSession,
  NewTask,
  PlanPatch,
  PlanRow,
  SessionPatch,
  SessionRow,
  TaskPatch,
  TaskRow,
} from '../stored-records.ts'

export interface DbService {
  /** The latest change first. */
  listSessions(most?: number): SessionRow[]
  getSession(id: string): { session: Omit<SessionRow, 'message_count'>; messages: MessageRow[] } | null
  getSessionRow(id: string): SessionRow | null
  /** Finds the words in what was said in any conversation: one place of each. */
  searchMessages(words: string): FoundWords[]
  createSession(args: NewSession): Done
  /** With all its messages, or not at all. */
  importSession(args: { session: NewSession; messages: NewMessage[] }): Done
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
  /** Which of the ids are taken by messages of any session. */
  findMessageIds(ids: string[]): string[]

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

export interface FoundWords {
  sessionId: string
  /** The found words with what stands around them. */
  snippet: string
}

export interface DbEvents {
  /**
   * A service of the host has changed a conversation, for example for a bot. Changes that the page makes through `DbService`
   * are not reported.
   */
  sessionChanged: SessionChange
}

export interface SessionChange {
  id: string
  /** "row": the session is new, or its record has changed, such as its title. */
  change: 'row' | 'messages' | 'gone'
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
