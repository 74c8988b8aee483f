import { FolderOpen, ListChecks, type LucideIcon, Search, Sparkles, SquareTerminal } from 'lucide-react'
import type { ToolDefinition } from '../../../base/api/provider.ts'

interface Category {
  /** A text of "tavrin:tools". */
  label: 'fileSystem' | 'search' | 'shell' | 'taskManagement' | 'other'
  icon: LucideIcon
  tools: string[]
}

const OTHER: Category = { label: 'other', icon: Sparkles, tools: [] }

const CATEGORIES: Category[] = [
  {
    label: 'fileSystem',
    icon: FolderOpen,
    tools: ['Read', 'Write', 'Edit', 'MultiEdit', 'LS', 'Delete'],
  },
  { label: 'search', icon: Search, tools: ['Glob', 'Grep'] },
  { label: 'shell', icon: SquareTerminal, tools: ['Bash'] },
  {
    label: 'taskManagement',
    icon: ListChecks,
    tools: ['TaskCreate', 'TaskGet', 'TaskUpdate', 'TaskList'],
  },
]

const getCategory = (name: string) => CATEGORIES.find(({ tools }) => tools.includes(name)) ?? OTHER

/** In the order in which the tools first lead to a group. */
export const groupTools = (tools: ToolDefinition[]): [Category, ToolDefinition[]][] => [
  ...Map.groupBy(tools, ({ name }) => getCategory(name)),
]
