/** Where sub-agents and teammates work. They see nothing of the prompt that says so to the agent that calls them. */
import type { SessionPlace } from '../../../base/ipc/session-files.ts'
import { describeVisitorTask } from '../../bots/describe-visitors.ts'
import type { ToolContext } from '../../tools/tool-types.ts'
import { findSystem } from './agent-system.ts'
import { describeSystem } from './prompt-sections/environment.ts'

type Place = SessionPlace & Pick<ToolContext, 'workingFolder' | 'bot'>

export async function describeSurroundings(place: Place): Promise<string> {
  const environment = `## Environment\n${describeSystem(await findSystem(place))}`
  const folder =
    place.workingFolder &&
    `## Working Folder
\`${place.workingFolder}\`
All relative paths should be resolved against this folder, and commands start in it.`
  const { bot } = place
  return [environment, folder, bot && describeVisitorTask({ ...place, bot })].filter(Boolean).join('\n\n')
}
