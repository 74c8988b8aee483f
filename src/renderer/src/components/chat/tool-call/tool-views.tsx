/**
 * How the calls of each tool show: on the line of a card, within it, and in the question for approval. A tool without an
 * entry, such as one of an MCP server, shows under its name with all that it was given and gave back.
 */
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
  MessageCircleQuestion,
  Search,
  Table,
  Terminal,
  Trash2,
  Users,
} from 'lucide-react'
import type { ComponentType } from 'react'
import { shortenText } from '../../../base/cut-text.ts'
import type { permission } from '../../../locales/en/chat/permission.ts'
import type { toolGroup } from '../../../locales/en/chat/tool-group.ts'
import type { Tone } from '../../ui/Badge.tsx'
import { shortPath } from '../diff/short-path.ts'
import { Applied } from '../tool-output/Applied.tsx'
import { GlobOutputBlock, LSOutputBlock } from '../tool-output/FileListBlocks.tsx'
import { GrepOutputBlock } from '../tool-output/GrepOutputBlock.tsx'
import { ReadOutputBlock } from '../tool-output/ReadOutputBlock.tsx'
import { TaskCreateInputBlock, TaskListOutputBlock } from '../tool-output/TaskOutputBlocks.tsx'
import {
  type Ask,
  askAbout,
  askAboutBot,
  askAboutMessage,
  type Line,
  lineOfAct,
  lineOfBotCall,
  lineOfFile,
  lineOfRemovedJob,
  lineOfSchedule,
  lineOfTask,
  lineOfText,
  say,
  type Told,
  tellChangedJob,
  tellNewJob,
} from './call-lines.ts'
import type { ToolCallView } from './call-view.ts'
import { EditInput, WriteInput } from './FileInput.tsx'
import { ScheduleInput } from './ScheduleInput.tsx'
import { DelegationInput, GlobInput, GrepInput, JobInput, LSInput, ReadInput } from './StructuredInput.tsx'
import { pathOf, textOf } from './tool-input.ts'

type Input = Record<string, unknown>

export interface ToolView {
  icon: LucideIcon
  /** Absent for a tool that only looks at something: its icon is grey. */
  tone?: Tone | undefined
  risk: 'low' | 'medium' | 'high'
  /** What a call does, on the line of its closed card; the first field of its input where this has nothing to say. */
  line?: Line
  /** What a call is about to do, in one text that the user decides on; else all of its input. */
  ask?: Ask
  /** Says in words what a user can't read in the input, such as a schedule, and gives the rest of the input. */
  tell?(input: Input): Told
  /** The text of "permission" that tells what else a yes allows. */
  allows?: 'allowsJob'
  /** The text of "toolGroup" for several calls in a row. */
  inARow?: keyof typeof toolGroup
  /** Its card opens by itself once there is an output. */
  opens?: boolean
  Input?: ComponentType<{ call: ToolCallView }>
  Output?: ComponentType<{ output: string; input: Input }>
}

const looks = (icon: LucideIcon, tone?: Tone): ToolView => ({ icon, tone, risk: 'low' })
const changes = (icon: LucideIcon): ToolView => ({ icon, tone: 'warning', risk: 'medium' })
const endangers = (icon: LucideIcon): ToolView => ({ icon, tone: 'danger', risk: 'high' })

/** For tools whose output shows elsewhere. */
const Nothing = () => null

const changesFile = { Input: EditInput, Output: Applied, opens: true }
const ofBot = { line: lineOfBotCall }

/** Each tool has its name in words under "permission.toolLabels". */
const views: Record<keyof typeof permission.toolLabels, ToolView> = {
  Read: {
    ...looks(Eye),
    line: lineOfFile,
    ask: askAbout('Read'),
    inARow: 'readFiles',
    Input: ReadInput,
    Output: ({ output, input }) => {
      const isPart = (input.offset ?? input.limit ?? null) !== null
      return <ReadOutputBlock output={output} filePath={pathOf(input)} isPart={isPart} />
    },
  },
  Write: {
    ...changes(FilePen),
    tone: 'info',
    line: lineOfFile,
    ask: askAbout('Write'),
    ...changesFile,
    Input: WriteInput,
  },
  Edit: { ...changes(FilePen), line: lineOfFile, ask: askAbout('Edit'), ...changesFile },
  MultiEdit: { ...changes(FilePen), line: lineOfFile, ask: askAbout('MultiEdit'), ...changesFile },
  Delete: {
    ...endangers(Trash2),
    line: (input) => say('delete', { text: lineOfFile(input) }),
    ask: askAbout('Delete'),
    Output: Applied,
    opens: true,
  },
  Bash: {
    ...endangers(Terminal),
    line: lineOfText('command', 80),
    ask: ({ command }) => textOf(command),
    inARow: 'ranCommands',
    opens: true,
  },
  LS: {
    ...looks(FolderOpen),
    line: lineOfFile,
    ask: askAbout('LS'),
    inARow: 'listedDirs',
    Input: LSInput,
    Output: LSOutputBlock,
  },
  Glob: {
    ...looks(FileSearch),
    line: lineOfAct('pattern', 'pattern'),
    ask: askAbout('Glob'),
    inARow: 'globbedPatterns',
    Input: GlobInput,
    Output: GlobOutputBlock,
  },
  Grep: {
    ...looks(Search),
    line: lineOfAct('grep', 'pattern'),
    ask: askAbout('Grep'),
    inARow: 'searchedPatterns',
    Input: GrepInput,
    Output: ({ output, input }) => <GrepOutputBlock output={output} pattern={textOf(input.pattern)} />,
  },
  Task: {
    ...changes(Users),
    line: ({ subagent_type: type, description }) =>
      `[${textOf(type ?? '?')}] ${textOf(description).slice(0, 50)}`,
    ask: ({ run_in_background: isTeammate, subagent_type: type, name, description, prompt }) =>
      isTeammate
        ? `${textOf(name ?? '?')}: ${textOf(description)}\n\n${textOf(prompt)}`
        : `[${textOf(type ?? '?')}] ${textOf(description)}`,
    Input: DelegationInput,
  },
  TeamDelete: changes(Users),
  TaskCreate: {
    ...looks(ListChecks, 'info'),
    line: lineOfText('subject', 60),
    ask: askAbout('TaskCreate'),
    opens: true,
    Input: ({ call }) => <TaskCreateInputBlock input={call.input} />,
    Output: Nothing,
  },
  TaskGet: {
    ...looks(ListChecks),
    line: lineOfText('taskId', Infinity, '#'),
    ask: askAbout('TaskGet'),
    Output: Nothing,
  },
  TaskUpdate: {
    ...looks(ListChecks, 'info'),
    line: lineOfTask,
    ask: askAbout('TaskUpdate'),
    Output: Nothing,
  },
  TaskList: {
    ...looks(ListChecks),
    line: () => say('listTasks'),
    ask: askAbout('TaskList'),
    Output: TaskListOutputBlock,
  },
  AskUserQuestion: {
    ...looks(MessageCircleQuestion),
    line({ questions }) {
      const [first] = Array.isArray(questions) ? questions : []
      return first ? textOf(first.question).slice(0, 60) : say('asking')
    },
    Output: Nothing,
  },
  CronAdd: {
    ...endangers(Clock),
    line: lineOfSchedule,
    tell: tellNewJob,
    allows: 'allowsJob',
    Input: ({ call }) => <ScheduleInput input={call.input} />,
  },
  CronUpdate: {
    ...endangers(Clock),
    line: lineOfAct('updateJob', 'jobId'),
    tell: tellChangedJob,
    Input: JobInput,
  },
  CronRemove: { ...changes(Clock), line: lineOfRemovedJob, Input: JobInput },
  CronList: { ...looks(Clock), line: () => say('listJobs'), Input: JobInput },
  PluginSendMessage: { ...changes(MessageCircle), ...ofBot, ask: askAboutMessage },
  PluginReplyMessage: { ...changes(MessageCircle), ...ofBot, ask: askAboutMessage },
  PluginGetGroupMessages: { ...looks(MessageCircle), ...ofBot },
  PluginListGroups: { ...looks(MessageCircle), ...ofBot },
  PluginSummarizeGroup: { ...looks(MessageCircle), ...ofBot },
  PluginGetCurrentChatMessages: { ...looks(MessageCircle), ...ofBot },
  FeishuSendImage: { ...changes(MessageCircle), ...ofBot, ask: askAboutMessage },
  FeishuSendFile: { ...changes(MessageCircle), ...ofBot, ask: askAboutMessage },
  FeishuListChatMembers: { ...looks(MessageCircle), ...ofBot },
  FeishuAtMember: { ...changes(AtSign), ...ofBot, ask: askAboutMessage },
  FeishuSendUrgent: { ...endangers(Bell), ...ofBot, ask: askAboutBot },
  FeishuBitableListApps: { ...looks(Table), ...ofBot },
  FeishuBitableListTables: { ...looks(Table), ...ofBot },
  FeishuBitableListFields: { ...looks(Table), ...ofBot },
  FeishuBitableGetRecords: { ...looks(Table), ...ofBot },
  FeishuBitableCreateRecords: { ...changes(Table), ...ofBot, ask: askAboutBot },
  FeishuBitableUpdateRecords: { ...changes(Table), ...ofBot, ask: askAboutBot },
  FeishuBitableDeleteRecords: { ...endangers(Table), ...ofBot, ask: askAboutBot },
}

type NamedView = ToolView & { label: keyof typeof views }

const byName: ReadonlyMap<string, NamedView> = new Map(
  Object.entries(views).map(([name, view]) => [name, { ...view, label: name as NamedView['label'] }]),
)

export const viewOf = (name: string): NamedView | undefined => byName.get(name)

/** What a call does, on the line of its closed card. */
export function inputSummary(name: string, input: Input, output?: unknown): string {
  return viewOf(name)?.line?.(input, output) ?? firstField(input)
}

function firstField(input: Input): string {
  const [[name, value] = ['', '']] = Object.entries(input)
  const text = textOf(value)
  if (name.endsWith('path')) return shortPath(text)
  return shortenText(text, 60)
}
