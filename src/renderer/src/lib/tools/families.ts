/**
 * Every family of tools, in the order in which models are offered them. A new one adds a line here. Tools that
 * come and go with a connection register themselves.
 */
import { type ToolRegistry, toolRegistry } from '../agent/tool-registry.ts'
import { registerAskUserTools } from './ask-user-tool.ts'
import { registerBashTools } from './bash-tool.ts'
import { registerPluginTools } from './bots/tools.ts'
import { registerDelegationTool } from './delegation-tool.ts'
import { registerFsTools } from './fs-tools.ts'
import { registerJobTools } from './job-tools.ts'
import { registerNotifyTool } from './notify-tool.ts'
import { registerPlanTools } from './plan-tools.ts'
import { registerPreviewTools } from './preview-tool.ts'
import { registerSearchTools } from './search-tools.ts'
import { registerSkillTools } from './skill-tool.ts'
import { registerTaskTools } from './task-tools.ts'
import { registerTeamTools } from './team-tools.ts'
import { registerWebSearchTool } from './web-search-tool.ts'

type ToolFamily = (registry: ToolRegistry) => void | Promise<void>

const toolFamilies: ToolFamily[] = [
  registerTaskTools,
  registerFsTools,
  registerSearchTools,
  registerBashTools,
  registerSkillTools,
  registerPreviewTools,
  registerAskUserTools,
  registerPlanTools,
  registerJobTools,
  registerNotifyTool,
  registerDelegationTool,
  registerTeamTools,
  registerPluginTools,
  registerWebSearchTool,
]

let isRegistered = false

/** Registers all tools. Those whose descriptions need an answer of the host are there a little later. */
export async function registerAllTools(): Promise<void> {
  if (isRegistered) return
  isRegistered = true
  const registration = registerInTurn()
  toolRegistry.awaitTools(registration)
  await registration
}

async function registerInTurn() {
  for (const register of toolFamilies) {
    const pending = register(toolRegistry)
    // Waits only where a family has to, so that the first ones are there at once.
    if (pending) await pending
  }
}
