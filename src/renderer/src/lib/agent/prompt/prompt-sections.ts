/**
 * The sections of the system prompt, in their order. Each is a function of the run that gives its text, or
 * nothing when it does not concern the run. A new one adds a line here.
 */
import { toolRegistry } from '../tool-registry.ts'
import type { PromptRun } from './prompt-run.ts'
import agentTeams from './prompt-sections/agent-teams.md?raw'
import activeTeam from './prompt-sections/agent-teams-active.md?raw'
import callingExternalApis from './prompt-sections/calling-external-apis.md?raw'
import communicationStyle from './prompt-sections/communication-style.md?raw'
import debugging from './prompt-sections/debugging.md?raw'
import { describeEnvironment } from './prompt-sections/environment.ts'
import { describeIdentity } from './prompt-sections/identity.ts'
import makingCodeChanges from './prompt-sections/making-code-changes.md?raw'
import { describeGlobalMemory, describeMemoryFile, describeProjectMemory } from './prompt-sections/memory.ts'
import codeMode from './prompt-sections/mode-code.md?raw'
import tavrinMode from './prompt-sections/mode-tavrin.md?raw'
import { describePlanMode } from './prompt-sections/plan-mode.ts'
import { describeCommands } from './prompt-sections/running-commands.ts'
import taskManagement from './prompt-sections/task-management.md?raw'
import toolCalling from './prompt-sections/tool-calling.md?raw'
import { describeSubAgents, describeTools } from './prompt-sections/tools.ts'
import { describeUserRules } from './prompt-sections/user-rules.ts'
import webSearch from './prompt-sections/web-search.md?raw'
import workflows from './prompt-sections/workflows.md?raw'
import { describeWorkingFolder } from './prompt-sections/working-folder.ts'

export type PromptSection = (run: PromptRun) => string | undefined

export const promptSections: PromptSection[] = [
  unlessForVisitors(describeIdentity),
  describeEnvironment,
  unlessForVisitors(() => communicationStyle),
  unlessForVisitors(({ mode }) => (mode === 'tavrin' ? tavrinMode : codeMode)),
  describePlanMode,
  (run) => (offersAny(run, ['WebSearch']) ? webSearch : undefined),
  unlessForVisitors(() => toolCalling),
  unlessForVisitors(() => makingCodeChanges),
  unlessForVisitors(() => taskManagement),
  unlessForVisitors(describeCommands),
  unlessForVisitors(() => debugging),
  unlessForVisitors(() => callingExternalApis),
  describeWorkingFolder,
  describeTools,
  unlessForVisitors(describeSubAgents, 'Task'),
  (run) => (leadsTeam(run) ? (run.hasActiveTeam ? activeTeam : agentTeams) : undefined),
  ({ keepsNotes }) => (keepsNotes === false ? undefined : workflows),
  describeProjectMemory,
  describeGlobalMemory,
  describeMemoryFile,
  describeUserRules,
]

/**
 * Leaves a section out for people in a bot's chat, who may only ask a shop for its prices. Whoever is offered `tool`, such
 * as to run commands, may work with code and gets it.
 */
function unlessForVisitors(describe: PromptSection, tool = 'Bash'): PromptSection {
  return (run) => (run.isForVisitors && !offersAny(run, [tool]) ? undefined : describe(run))
}

function offersAny({ toolDefs }: PromptRun, names: string[]): boolean {
  return toolDefs.some(({ name }) => names.includes(name))
}

const leadsTeam = ({ toolDefs }: PromptRun) => toolDefs.some(({ name }) => toolRegistry.get(name)?.leadsTeam)
