/** How the question for approval presents a tool. Tools that are not listed, such as those of servers, have no entry. */
import {
  AtSign,
  Bell,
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
} from 'lucide-react'
import type { Tone } from '../../ui/Badge.tsx'

export interface ToolMeta {
  icon: LucideIcon
  /** Without one it is grey: the tool only looks at something. */
  tone?: Tone | undefined
  label: string
  risk: 'low' | 'medium' | 'high'
}

export const toolMeta: ReadonlyMap<string, ToolMeta> = new Map(
  Object.entries({
    Read: looks(Eye, 'Read File'),
    Write: { ...changes(FilePen, 'Write File'), tone: 'info' },
    Edit: changes(FilePen, 'Edit File'),
    MultiEdit: changes(FilePen, 'Multi-Edit File'),
    Bash: endangers(Terminal, 'Shell Command'),
    LS: looks(FolderOpen, 'List Directory'),
    Glob: looks(FileSearch, 'Find Files'),
    Grep: looks(Search, 'Search in Files'),
    TaskCreate: looks(ListChecks, 'Create Task', 'info'),
    TaskGet: looks(ListChecks, 'Get Task'),
    TaskUpdate: looks(ListChecks, 'Update Task', 'info'),
    TaskList: looks(ListChecks, 'List Tasks'),
    Delete: endangers(Trash2, 'Delete'),
    PluginSendMessage: changes(MessageCircle, 'Send Plugin Message'),
    PluginReplyMessage: changes(MessageCircle, 'Reply via Plugin'),
    PluginGetGroupMessages: looks(MessageCircle, 'Read Group Messages'),
    PluginGetCurrentChatMessages: looks(MessageCircle, 'Read Current Chat'),
    FeishuSendImage: changes(MessageCircle, 'Send Feishu Image'),
    FeishuSendFile: changes(MessageCircle, 'Send Feishu File'),
    FeishuListChatMembers: looks(MessageCircle, 'List Feishu Members'),
    FeishuAtMember: changes(AtSign, 'Mention Feishu Member'),
    FeishuSendUrgent: endangers(Bell, 'Send Urgent Push'),
    FeishuBitableListApps: looks(Table, 'List Bitable Apps'),
    FeishuBitableListTables: looks(Table, 'List Bitable Tables'),
    FeishuBitableListFields: looks(Table, 'List Bitable Fields'),
    FeishuBitableGetRecords: looks(Table, 'Get Bitable Records'),
    FeishuBitableCreateRecords: changes(Table, 'Create Bitable Records'),
    FeishuBitableUpdateRecords: changes(Table, 'Update Bitable Records'),
    FeishuBitableDeleteRecords: endangers(Table, 'Delete Bitable Records'),
  } satisfies Record<string, ToolMeta>),
)

function looks(icon: LucideIcon, label: string, tone?: Tone): ToolMeta {
  return { icon, tone, label, risk: 'low' }
}

function changes(icon: LucideIcon, label: string): ToolMeta {
  return { icon, tone: 'warning', label, risk: 'medium' }
}

function endangers(icon: LucideIcon, label: string): ToolMeta {
  return { icon, tone: 'danger', label, risk: 'high' }
}
