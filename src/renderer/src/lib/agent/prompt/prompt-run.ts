/** What the system prompt is made from. */
import type { ToolDefinition } from '../../../base/api/provider.ts'
import type { AgentSystem } from './agent-system.ts'

export interface SystemPromptOptions {
  /** "tavrin" is told to collaborate, every other mode to program. */
  mode: string
  /** As the session has it: a remote path when it works over SSH. */
  workingFolder?: string | undefined
  /** Absent while nothing is known of it. */
  system?: AgentSystem | undefined
  /** From `composeUserRules`. */
  userSystemPrompt?: string | undefined
  /** The tools offered in this run; all registered ones when absent. */
  toolDefs?: ToolDefinition[] | undefined
  language: string
  planMode?: boolean | undefined
  hasActiveTeam?: boolean | undefined
  /** The text of AGENTS.md in the working folder. */
  agentsMemory?: string | undefined
  /** The text of MEMORY.md, and where it lies. */
  globalMemory?: string | undefined
  globalMemoryPath?: string | undefined
  /**
   * The run answers people who may be anybody. What the owner has written for his own agents is marked as his, not theirs.
   */
  isForVisitors?: boolean | undefined
  /**
   * If false, the run learns nothing from the workflows of its folder, and is not asked to note in AGENTS.md what it learns.
   */
  keepsNotes?: false | undefined
}

export type PromptRun = SystemPromptOptions & { toolDefs: ToolDefinition[] }
