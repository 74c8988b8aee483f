/** Where sub-agents and teammates work. They see nothing of the prompt that says so to the agent that calls them. */
import type { SessionPlace } from '../../../base/ipc/session-files.ts'
import { findSystem } from './agent-system.ts'
import { describeSystem } from './prompt-sections/environment.ts'

interface Place extends SessionPlace {
  workingFolder?: string | undefined
}

export async function describeSurroundings(place: Place): Promise<string> {
  const environment = `## Environment\n${describeSystem(await findSystem(place))}`
  if (!place.workingFolder) return environment
  return `${environment}

## Working Folder
\`${place.workingFolder}\`
All relative paths should be resolved against this folder, and commands start in it.`
}
