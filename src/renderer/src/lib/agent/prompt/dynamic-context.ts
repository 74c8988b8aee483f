/**
 * How things stand when the user sends a message, put before it for the model: the system prompt stays as it is for a
 * whole run.
 */

import { blocksOf, type UnifiedMessage } from '../../../base/api/messages.ts'
import { remind, reminderOf } from '../../../base/api/reminders.ts'
import { isQuestion } from '../../../stores/chat/transcript.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { type PlanStatus, usePlanStore } from '../../../stores/plan-store.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { isOfChat, type TaskItem } from '../../../stores/task/lists.ts'
import { useTaskStore } from '../../../stores/task-store.ts'
import type { Team } from '../../../stores/team/teams.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { takeEndedCommands } from '../../tools/ended-commands.ts'
import { extractPlanSummaryItems } from '../plans/plan-summary.ts'
import { describeToday } from './prompt-sections/today.ts'
import { describeBeside } from './written-beside.ts'

interface Options {
  sessionId: string
  /** The message that gets the context. */
  messageId?: string
  /** The run answers a bot's chat, which knows nothing of what its owner has planned and chosen. */
  isForChat?: boolean
  /** The messages before were answered without tools. */
  isBackFromChat?: boolean
  /** The ids of tasks that are removed once the new answer begins. */
  goneTasks?: string[]
}

const WEB_SEARCH_GUIDANCE =
  '  Guidance: Web search is enabled. Actively use the WebSearch tool for latest information, documentation, code examples, and external references. If the user explicitly asks to search online, verify external facts, or check latest updates, you MUST call WebSearch at least once before giving the final answer.'

export function buildDynamicContext({
  sessionId,
  messageId,
  isForChat = false,
  isBackFromChat = false,
  goneTasks = [],
}: Options): string {
  const team = useTeamStore.getState().getSessionTeam(sessionId)
  const tasks =
    team?.tasks ??
    useTaskStore
      .getState()
      .getTasksBySession(sessionId)
      .filter((task) => isOfChat(task) === isForChat && !goneTasks.includes(task.id))
  return [
    '<system-reminder>',
    'Current Context:',
    `- Today's Date: ${describeToday()}`,
    ...(isBackFromChat ? ['- You have your tools again.'] : []),
    ...describeTasks(tasks),
    ...describeTeam(team, sessionId),
    ...(isForChat ? [] : [...describePlan(sessionId), ...describeBeside(sessionId)]),
    ...takeEndedCommands(sessionId, isForChat, messageId).map((ending) => `- ${ending}`),
    ...(useSettingsStore.getState().webSearchEnabled ? [WEB_SEARCH_GUIDANCE] : []),
    ...(tasks.length || isForChat
      ? []
      : [
          'Note: If the user request is complex (3+ steps or multiple files), create tasks using TaskCreate first.',
        ]),
    '</system-reminder>',
  ].join('\n')
}

/** Puts the context before the last question. A question on which work has begun keeps the context that it was sent with. */
export function injectDynamicContext(messages: UnifiedMessage[], options: Options): UnifiedMessage[] {
  const index = messages.findLastIndex(isQuestion)
  const message = messages[index]
  if (!message) return messages
  const earlier = reminderOf(message)
  if (earlier?.text && earlier.text !== PLAIN_CHAT && index < messages.length - 1) return messages
  const toldBefore = messages.slice(0, index).flatMap((message) => reminderOf(message)?.text || [])
  const isBackFromChat = toldBefore.at(-1) === PLAIN_CHAT
  const text = buildDynamicContext({ ...options, messageId: message.id, isBackFromChat })
  const note = { messageId: message.id, context: text.slice(0, 100) }
  // The log line is written after the request has left, which would otherwise wait for it.
  setTimeout(() => console.log('[Dynamic Context] Injecting context into last user message:', note))
  return messages.with(index, remind(message, { text }))
}

/**
 * For an answer without tools in a conversation where agents have used some: the model would go on as if it still had them.
 */
const PLAIN_CHAT = `<system-reminder>
This is a plain chat now: you have no tools, and can neither read, change nor run anything. When the user wants that, say that this conversation has to be switched to "Create" above it.
</system-reminder>`

export function tellPlainChat(messages: UnifiedMessage[]): UnifiedMessage[] {
  const hasWorked = messages.flatMap(blocksOf).some(({ type }) => type === 'tool_use')
  const index = messages.findLastIndex(isQuestion)
  const message = messages[index]
  return hasWorked && message ? messages.with(index, remind(message, { text: PLAIN_CHAT })) : messages
}

function describeTasks(tasks: Pick<TaskItem, 'status'>[]): string[] {
  if (!tasks.length) return []
  const count = (status: TaskItem['status']) => tasks.filter((task) => task.status === status).length
  const states = `${count('pending')} pending, ${count('in_progress')} in_progress, ${count('completed')} completed`
  const isDone = count('completed') === tasks.length
  return [
    `- Task List: ${tasks.length} tasks (${states})`,
    ...(isDone
      ? []
      : ['  Reminder: If this message is about them, keep their status up to date with TaskUpdate']),
  ]
}

/**
 * The lead was told to wait for its teammates' reports, so it has to know when none will come. A stop by the user brings no
 * report.
 */
function describeTeam(team: Team | null, sessionId: string): string[] {
  if (!team && hasJustEnded(sessionId)) return ['- The user has ended your team. Wait for no report.']
  if (!team?.members.length || team.members.some(({ status }) => status !== 'stopped')) return []
  return [
    `- Team "${team.name}": no teammate is at work any more. Wait for no report; TeamStatus has those that came.`,
  ]
}

/** Whether the user has ended the team since the last answer, which is marked with it. */
function hasJustEnded(sessionId: string): boolean {
  const messages = useChatStore.getState().getSessionMessages(sessionId)
  const before = messages.slice(0, messages.findLastIndex(isQuestion))
  const answer = before.findLast(({ role }) => role === 'assistant')
  return !!answer && blocksOf(answer).some((block) => block.type === 'cut_off' && block.reason === 'team')
}

/** The user's message may be about anything else, so no reminder asks for work on the plan. */
const PLAN_REMINDERS: Partial<Record<PlanStatus, string>> = {
  approved: 'The user has approved this plan. Begin with it only when asked to.',
  rejected: 'The user has rejected this plan. Revise it in Plan Mode only when asked to.',
}

/**
 * Leaves out a plan that was begun: the message that has begun it says all of this, and the work may be done without a note
 * of it.
 */
function describePlan(sessionId: string): string[] {
  const plan = usePlanStore.getState().getPlanBySession(sessionId)
  if (!plan || plan.status === 'implementing' || plan.status === 'completed') return []
  const summary = extractPlanSummaryItems(plan)
  const reminder = PLAN_REMINDERS[plan.status]
  return [
    `- Plan: "${plan.title}" (status: ${plan.status})`,
    ...(summary.length ? ['  Summary:', ...summary.map((item) => `  - ${item}`)] : []),
    ...(reminder ? [`  Reminder: ${reminder}`] : []),
  ]
}
