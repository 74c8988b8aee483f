/**
 * The rows of the database, and how the fields of sessions, messages, plans and tasks stand in them. A new column is
 * added here and in `main/db/schema.ts`.
 */
import { flag, json, type NewRecord, type PatchOf, type RecordOf } from './columns.ts'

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
  /** The platform's id of the one person with whom this chat of a bot is. */
  chat_person: string | null
  plan_id: string | null
  provider_id: string | null
  model_id: string | null
  ssh_connection_id: string | null
  plan_mode: number | null
  holds_chat: number | null
  message_count: number
}

export const sessionColumns = {
  id: 'id',
  title: 'title',
  icon: 'icon',
  mode: 'mode',
  createdAt: 'created_at',
  updatedAt: 'updated_at',
  workingFolder: 'working_folder',
  sshConnectionId: 'ssh_connection_id',
  pinned: flag('pinned'),
  pluginId: 'plugin_id',
  externalChatId: 'external_chat_id',
  chatPerson: 'chat_person',
  providerId: 'provider_id',
  modelId: 'model_id',
  planMode: flag('plan_mode'),
  holdsChat: flag('holds_chat'),
} as const

export type NewSession = NewRecord<RecordOf<SessionRow, typeof sessionColumns>>
export type SessionPatch = PatchOf<RecordOf<SessionRow, typeof sessionColumns>>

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
  source: string | null
  /** Of an answer: the model that wrote it. */
  provider_id: string | null
  model_id: string | null
  /** "open" while an answer is being written, and for good when the application ended meanwhile. */
  state: string | null
}

export const messageColumns = {
  id: 'id',
  sessionId: 'session_id',
  role: 'role',
  content: 'content',
  createdAt: 'created_at',
  usage: 'usage',
  sortOrder: 'sort_order',
  source: 'source',
  providerId: 'provider_id',
  modelId: 'model_id',
  state: 'state',
} as const

export type NewMessage = NewRecord<RecordOf<MessageRow, typeof messageColumns>>
export type MessagePatch = Pick<
  PatchOf<RecordOf<MessageRow, typeof messageColumns>>,
  'content' | 'usage' | 'state'
>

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

export const planColumns = {
  id: 'id',
  sessionId: 'session_id',
  title: 'title',
  status: 'status',
  filePath: 'file_path',
  content: 'content',
  specJson: 'spec_json',
  createdAt: 'created_at',
  updatedAt: 'updated_at',
} as const

type PlanRecord = RecordOf<PlanRow, typeof planColumns>
export type NewPlan = WithDefault<NewRecord<PlanRecord>, 'status'>
export type PlanPatch = PatchOf<PlanRecord>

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

export const taskColumns = {
  id: 'id',
  sessionId: 'session_id',
  planId: 'plan_id',
  subject: 'subject',
  description: 'description',
  activeForm: 'active_form',
  status: 'status',
  owner: 'owner',
  blocks: json<string[]>()('blocks'),
  blockedBy: json<string[]>()('blocked_by'),
  metadata: json<Record<string, unknown>>()('metadata'),
  sortOrder: 'sort_order',
  createdAt: 'created_at',
  updatedAt: 'updated_at',
} as const

type TaskRecord = RecordOf<TaskRow, typeof taskColumns>
export type NewTask = WithDefault<NewRecord<TaskRecord>, 'status'>
export type TaskPatch = Omit<PatchOf<TaskRecord>, 'planId'>

/** The host fills in the field `Name` where it is left out. */
type WithDefault<Fields, Name extends keyof Fields> = Omit<Fields, Name> & Partial<Pick<Fields, Name>>
