/**
 * What the agent of a bot's chat may do. Whoever writes there steers it, and this alone stands between him and the machine:
 * every call is asked about here, whether the run itself makes it, a sub-agent, a teammate or a job that was made there.
 */
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { TEAM_TOOL_NAMES } from '../agent/teams/tool-names.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import { needsReadApproval } from '../tools/file-reach.ts'
import { resolveToolPath } from '../tools/tool-paths.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import type { CallerContext } from './caller.ts'

type Rule = (input: Record<string, unknown>, caller: CallerContext, name: string) => boolean

const always: Rule = () => true

/** Files and commands have their limits in the tools themselves, which look behind links once more before they act. */
const byItself: Rule = (input, caller, name) =>
  !toolRegistry.checkRequiresApproval(name, input, caller as ToolContext)

const withHelpers: Rule = (_input, { bot }) => bot.permissions.allowSubAgents

/** Through others it only speaks. */
const isOwn: Rule = ({ plugin_id: id }, { bot }) => id === undefined || id === bot.id

/** What is said in one chat is nothing for those in another. */
const inOwnChat: Rule = (input, caller, name) =>
  isOwn(input, caller, name) && (input.chat_id === undefined || input.chat_id === caller.bot.chatId)

const sendsFile: Rule = (input, caller, name) => {
  const isOnline = /^\s*https?:\/\//i.test(String(input.file_path))
  const path = resolveToolPath(input.file_path, caller)
  return isOwn(input, caller, name) && (isOnline || !needsReadApproval(path, caller as ToolContext))
}

/** These show what they find in a window before the bot's owner. */
const SEARCHING_IN_WINDOWS = ['google', 'bing', 'baidu']

/**
 * A pattern that begins at the root or a drive, also as one of its choices or behind an empty one. What it finds outside of
 * the folder is left out, but on Windows the mere look at "//server" hands that server the owner's sign-in.
 */
const LEADS_OUT = /(^\s*|[{,])([\\/~]|[a-z]:)|^\s*\{[^\\/]*[{,][,}]|\.\./i

const rules: Record<string, Rule> = {
  ...under(byItself, ['Read', 'LS', 'Grep', 'Write', 'Edit', 'MultiEdit', 'Bash']),
  Glob: (input, caller, name) => !LEADS_OUT.test(String(input.pattern)) && byItself(input, caller, name),
  ...under(withHelpers, ['Task', ...TEAM_TOOL_NAMES]),
  ...under(always, ['TaskCreate', 'TaskGet', 'TaskUpdate', 'TaskList', 'AskUserQuestion', 'Notify', 'Skill']),
  // What they make has the rights of the chat again.
  ...under(always, ['CronAdd', 'CronUpdate', 'CronRemove', 'CronList']),
  WebSearch: () => !SEARCHING_IN_WINDOWS.includes(useSettingsStore.getState().webSearchProvider),

  PluginSendMessage: always,
  ...under(isOwn, ['PluginReplyMessage', 'FeishuAtMember', 'FeishuSendUrgent']),
  ...under(sendsFile, ['FeishuSendImage', 'FeishuSendFile']),
  ...under(inOwnChat, [
    'PluginGetGroupMessages',
    'PluginSummarizeGroup',
    'PluginGetCurrentChatMessages',
    'FeishuListChatMembers',
  ]),
  ...under(isOwn, [
    'FeishuBitableListApps',
    'FeishuBitableListTables',
    'FeishuBitableListFields',
    'FeishuBitableGetRecords',
    'FeishuBitableCreateRecords',
    'FeishuBitableUpdateRecords',
    'FeishuBitableDeleteRecords',
  ]),
  // Which other chats there are.
  PluginListGroups: () => false,
  // They need somebody in front of the screen.
  ...under(() => false, ['OpenPreview', 'EnterPlanMode', 'SavePlan', 'ExitPlanMode']),
}

export function mayCall(
  { name, input }: Pick<ToolCallState, 'name' | 'input'>,
  caller: CallerContext,
): boolean {
  const rule = Object.hasOwn(rules, name) ? rules[name] : undefined
  // What nobody has thought of here, such as the tools of an MCP server, can do as much as a command.
  return rule ? rule(input, caller, name) : caller.bot.permissions.allowShell
}

function under(rule: Rule, names: string[]): Record<string, Rule> {
  return Object.fromEntries(names.map((name) => [name, rule]))
}
