import { FolderOpen, ListChecks, type LucideIcon, Search, Sparkles, SquareTerminal } from 'lucide-react'
import type { ToolDefinition } from '../../../lib/api/provider.ts'

interface Category {
  label: string
  icon: LucideIcon
  tools: string[]
}

const OTHER: Category = { label: 'Other', icon: Sparkles, tools: [] }

const CATEGORIES: Category[] = [
  {
    label: 'File System',
    icon: FolderOpen,
    tools: ['Read', 'Write', 'Edit', 'MultiEdit', 'LS', 'Delete'],
  },
  { label: 'Search', icon: Search, tools: ['Glob', 'Grep'] },
  { label: 'Shell', icon: SquareTerminal, tools: ['Bash'] },
  {
    label: 'Task Management',
    icon: ListChecks,
    tools: ['TaskCreate', 'TaskGet', 'TaskUpdate', 'TaskList'],
  },
]

const getCategory = (name: string) => CATEGORIES.find(({ tools }) => tools.includes(name)) ?? OTHER

/** In the order in which the tools first lead to a group. */
export const groupTools = (tools: ToolDefinition[]): [Category, ToolDefinition[]][] => [
  ...Map.groupBy(tools, ({ name }) => getCategory(name)),
]
