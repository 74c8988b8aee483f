/** How the question for approval presents a tool. Tools that are not listed, such as those of servers, have no entry. */
import {
  AtSign,
  Bell,
  Clock,
  Eye,
  FilePen,
  FileSearch,
  FolderOpen,
  ListChecks,
  type LucideIcon,
  MessageCircle,
  Search,
  Table,
  Terminal,
  Trash2,
  Users,
} from 'lucide-react'
import type { permission } from '../../../locales/en/chat/permission.ts'
import type { Tone } from '../../ui/Badge.tsx'

export interface ToolMeta {
  icon: LucideIcon
  /** Without one it is grey: the tool only looks at something. */
  tone?: Tone | undefined
  /**
   * The compiler accepts only the names of tools that have a translated label. In `toolMeta` it
   * equals the key of the map.
   */
  label: keyof typeof permission.toolLabels
  risk: 'low' | 'medium' | 'high'
}

type Look = Omit<ToolMeta, 'label'>

/**
 * The `Record` type demands one look for each translated label, so a label without a look, or a
 * look without a label, fails the type check. The helpers stand at the end of the module and still
 * work here, since function declarations are hoisted; arrow functions in constants would throw
 * while the module loads.
 */
const looksOfTools: Record<ToolMeta['label'], Look> = {
  Read: looks(Eye),
  Write: { ...changes(FilePen), tone: 'info' },
  Edit: changes(FilePen),
  MultiEdit: changes(FilePen),
  Bash: endangers(Terminal),
  LS: looks(FolderOpen),
  Glob: looks(FileSearch),
  Grep: looks(Search),
  Task: changes(Users),
  TeamDelete: changes(Users),
  TaskCreate: looks(ListChecks, 'info'),
  TaskGet: looks(ListChecks),
  TaskUpdate: looks(ListChecks, 'info'),
  TaskList: looks(ListChecks),
  Delete: endangers(Trash2),
  CronAdd: endangers(Clock),
  CronUpdate: endangers(Clock),
  PluginSendMessage: changes(MessageCircle),
  PluginReplyMessage: changes(MessageCircle),
  PluginGetGroupMessages: looks(MessageCircle),
  PluginGetCurrentChatMessages: looks(MessageCircle),
  FeishuSendImage: changes(MessageCircle),
  FeishuSendFile: changes(MessageCircle),
  FeishuListChatMembers: looks(MessageCircle),
  FeishuAtMember: changes(AtSign),
  FeishuSendUrgent: endangers(Bell),
  FeishuBitableListApps: looks(Table),
  FeishuBitableListTables: looks(Table),
  FeishuBitableListFields: looks(Table),
  FeishuBitableGetRecords: looks(Table),
  FeishuBitableCreateRecords: changes(Table),
  FeishuBitableUpdateRecords: changes(Table),
  FeishuBitableDeleteRecords: endangers(Table),
}

/**
 * A `Map` finds nothing for a tool called "constructor", where a plain object would return an
 * inherited member. The cast is needed because `Object.entries` widens the keys to `string`.
 */
export const toolMeta: ReadonlyMap<string, ToolMeta> = new Map(
  Object.entries(looksOfTools).map(([name, look]) => [name, { ...look, label: name as ToolMeta['label'] }]),
)

/**
 * `tone` stays undefined unless it is passed: `TaskCreate` gets "info" and is still of low risk.
 */
function looks(icon: LucideIcon, tone?: Tone): Look {
  return { icon, tone, risk: 'low' }
}

/**
 * `Write` spreads this result and replaces the tone with "info", but keeps the medium risk.
 */
function changes(icon: LucideIcon): Look {
  return { icon, tone: 'warning', risk: 'medium' }
}

function endangers(icon: LucideIcon): Look {
  return { icon, tone: 'danger', risk: 'high' }
}
