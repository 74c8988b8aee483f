/*
 * Names the folder against which relative paths are resolved, or has the agent ask for one; unlike
 * sections that may fall away, it always returns text.
 */
import type { PromptRun } from '../prompt-run.ts'

export function describeWorkingFolder({ workingFolder }: PromptRun): string {
  if (!workingFolder)
    return '**Note:** No working folder is set. Ask the user to select one if file operations are needed.'
  return `## Working Folder
\`${workingFolder}\`
All relative paths should be resolved against this folder. Use this as the default cwd for shell commands.`
}
