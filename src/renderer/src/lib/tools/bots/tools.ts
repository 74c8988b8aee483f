/** With these, agents act on messaging platforms through the user's bots. Feishu offers more than the others. */
import type { ToolRegistry } from '../../agent/tool-registry.ts'
import type { ToolHandler } from '../tool-types.ts'
import { FEISHU_TOOLS } from './feishu-tools.ts'
import { MESSAGE_TOOLS } from './message-tools.ts'

const ALL_PLUGIN_TOOLS: ToolHandler[] = [...MESSAGE_TOOLS, ...FEISHU_TOOLS]

/** All of them are always registered: which ones a run is offered is decided for each run. */
export function registerPluginTools(registry: ToolRegistry): void {
  for (const handler of ALL_PLUGIN_TOOLS) registry.register(handler)
}
