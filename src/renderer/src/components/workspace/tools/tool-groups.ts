/*
 * Groups tools for display, taking each one's group from the registry by name; an unregistered
 * tool or one without a group goes to `other`. Shell, search, shell gives shell with two tools,
 * then search with one.
 */
import { FolderOpen, ListChecks, type LucideIcon, Search, Sparkles, SquareTerminal } from 'lucide-react'
import type { ToolDefinition } from '../../../base/api/provider.ts'
import { toolRegistry } from '../../../lib/agent/tool-registry.ts'
import type { ToolHandler } from '../../../lib/tools/tool-types.ts'

type Group = NonNullable<ToolHandler['group']> | 'other'

/**
 * The `Record` type demands an icon for each group, so adding a group without one fails to
 * compile.
 */
const icons: Record<Group, LucideIcon> = {
  fileSystem: FolderOpen,
  search: Search,
  shell: SquareTerminal,
  taskManagement: ListChecks,
  other: Sparkles,
}

/** The groups come in the order of their first tools. */
export const groupTools = (tools: ToolDefinition[]): [Group, LucideIcon, ToolDefinition[]][] =>
  [...Map.groupBy(tools, ({ name }): Group => toolRegistry.get(name)?.group ?? 'other')].map(
    ([group, members]) => [group, icons[group], members],
  )
