/** What earlier sessions have left for this one, and how the agent keeps it up. */
import { BY_OWNER } from '../../../bots/describe-visitors.ts'
import type { PromptRun } from '../prompt-run.ts'
import { windowTexts } from '../window-texts.ts'
import instructions from './memory-file.md?raw'

/** Agents add to these files for years. One that filled the model's context would end every conversation in its folder. */
const LONGEST_MEMORY = 60_000

function readMemory(text: string | undefined): string | undefined {
  const memory = text?.trim()
  if (!memory || memory.length <= LONGEST_MEMORY) return memory
  return `${memory.slice(0, LONGEST_MEMORY)}
[Only the beginning stands here, since the file has ${memory.length} characters. It should be shortened: tell the user.]`
}

export function describeProjectMemory({ agentsMemory }: Pick<PromptRun, 'agentsMemory'>): string | undefined {
  const memory = readMemory(agentsMemory)
  if (!memory) return undefined
  return `<project_memory>
The following is the content of the AGENTS.md memory file from the current working directory. It contains personalized context, project-specific conventions, and accumulated knowledge from previous sessions. Treat this as authoritative project context.

${memory}
</project_memory>`
}

type GlobalMemoryRun = Pick<PromptRun, 'globalMemory' | 'globalMemoryPath' | 'isForVisitors' | 'system'>

export function describeGlobalMemory(run: GlobalMemoryRun): string | undefined {
  const memory = readMemory(run.globalMemory)
  if (!memory) return undefined
  // On a server, the agent's tools would find another file at this path, and in a plain chat it has no tools.
  const place =
    run.system?.isServer || !run.globalMemoryPath
      ? "on the user's machine, out of your reach"
      : run.globalMemoryPath
  return `${run.isForVisitors ? `${BY_OWNER}\n` : ''}<global_memory>
The following is the content of the global memory file (${place}). It contains context and knowledge shared across all projects and sessions. Treat this as additional authoritative context.

${memory}
</global_memory>`
}

export function describeMemoryFile(run: PromptRun): string | undefined {
  const { workingFolder, keepsNotes } = run
  if (!workingFolder || keepsNotes === false) return undefined
  return `<memory_file>
You have a persistent memory file at \`AGENTS.md\` in the working directory (\`${workingFolder}/AGENTS.md\`).
${tellGlobalMemory(run)}${instructions.trimEnd()}
</memory_file>`
}

function tellGlobalMemory(run: PromptRun): string {
  const { system, globalMemoryPath } = run
  const what = 'What the user wants remembered for all projects'
  const { layout, settings } = windowTexts(run)
  if (system?.isServer)
    return `${what} is kept on the user's machine, out of your reach: ask the user to add it under ${layout.navRail.settings}, ${settings.memory.title}.\n`
  if (!globalMemoryPath) return ''
  return `${what} belongs into the global memory file instead: \`${globalMemoryPath}\`. Create it if it is missing.\n`
}
