/**
 * What the agent of a bot's chat may do. Whoever writes there steers it, and this alone stands between him and the machine:
 * every call that begins with a bot in its context is asked about here, whether the run itself makes it, a sub-agent, a
 * teammate or a job that was made there.
 */
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import type { CallerContext, ToolContext } from '../tools/tool-types.ts'

export function mayCall(
  { name, input }: Pick<ToolCallState, 'name' | 'input'>,
  caller: CallerContext,
): boolean {
  const rule = toolRegistry.get(name)?.forStrangers
  // A tool without a rule, such as one of an MCP server, can do as much as a command.
  if (rule === undefined) return caller.bot.permissions.allowShell
  // Files and commands have their limits in the tools themselves, which look behind links once more before they act.
  if (rule === 'unasked') return !toolRegistry.checkRequiresApproval(name, input, caller as ToolContext)
  return typeof rule === 'function' ? rule(input, caller) : rule === 'always'
}
