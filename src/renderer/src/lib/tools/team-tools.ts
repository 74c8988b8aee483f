/** The tools with which an agent leads a team; its members have some of them too. */
import { failure } from '../../base/ipc/or-failed.ts'
import type { Team, TeamMember, TeamMessage } from '../../stores/team/teams.ts'
import { endTeam } from '../agent/teams/end-team.ts'
import { teamEvents } from '../agent/teams/events.ts'
import { sendTeamMessage, withoutSenders } from '../agent/teams/messages.ts'
import { getTeam } from '../agent/teams/tasks.ts'
import { abortAllTeammates } from '../agent/teams/team-context.ts'
import type { ToolRegistry } from '../agent/tool-registry.ts'
import { defineTool, text } from './define-tool.ts'
import type { ToolHandler } from './tool-types.ts'

export function registerTeamTools(registry: ToolRegistry): void {
  // The shared traits follow the spread, so they win over whatever a tool says of itself.
  for (const tool of TEAM_TOOLS)
    registry.register({
      ...tool,
      leadsTeam: true,
      // For people of a bot's chat, the team tools depend on the permission for sub-agents. As a
      // function, the rule reads it at the time of asking, so a withdrawal counts while the bot is
      // still at work.
      forStrangers: (_input, { bot }) => bot.permissions.allowSubAgents,
      isOn: ({ teamToolsEnabled }) => teamToolsEnabled,
    })
}

/**
 * Serves both as the choice offered to the model and as the check of what it sends.
 */
const MESSAGE_TYPES: TeamMessage['type'][] = ['message', 'broadcast', 'shutdown_request', 'shutdown_response']
/**
 * How many messages TeamStatus shows, counted from the end: of 12, the first two are left out.
 * With fewer than ten, all are shown.
 */
const RECENT_MESSAGES = 10

const TEAM_TOOLS: ToolHandler[] = [
  defineTool(
    'TeamCreate',
    'Create a new agent team for parallel collaboration. Use this when a task benefits from multiple agents working simultaneously on different aspects.',
    {
      team_name: text('Short, descriptive name for the team (e.g. "pr-review", "bug-fix-squad")'),
      description: text('What this team is working on'),
    },
    ['team_name', 'description'],
    ({ team_name, description }, { sessionId }) => {
      const teamName = String(team_name ?? '')
      // The earlier team must be read before `team_start` replaces it, because the note below
      // needs its name and members.
      const earlier = getTeam(sessionId)
      // Holds the members that have not stopped yet, whom the next step is about to stop. It is
      // filled before the abort, since afterwards their status might no longer tell who was at
      // work. With "ann" working and "bob" stopped, the note names only "ann"; with no earlier
      // team the list is empty and there is no note.
      const stopped = earlier?.members.filter(({ status }) => status !== 'stopped') ?? []
      // The new team replaces an earlier one, whose teammates nobody could see or stop any more.
      abortAllTeammates(sessionId)
      teamEvents.emit({ type: 'team_start', sessionId, teamName, description: String(description ?? '') })
      return {
        success: true,
        team_name: teamName,
        message: `Team "${teamName}" created. Now create tasks with TaskCreate and spawn teammates with Task (run_in_background=true).`,
        ...(stopped.length && {
          note: `The team "${earlier?.name}" has ended for it, and these were stopped at their work: ${stopped.map(({ name }) => name).join(', ')}.`,
        }),
      }
    },
    { forTeammates: 'never' },
  ),
  defineTool(
    'SendMessage',
    'Send a message to a teammate, broadcast to all teammates, or send a shutdown request. Use this for inter-agent communication within the team.',
    {
      type: {
        type: 'string',
        enum: MESSAGE_TYPES,
        description:
          'Message type: "message" for direct, "broadcast" for all, "shutdown_request" to ask a teammate to stop',
      },
      recipient: text('Name of the recipient teammate (required for "message" and "shutdown_request")'),
      content: text('Message content'),
      sender: text('Your name as the sender (defaults to "lead")'),
      summary: text('Optional short summary of the message'),
    },
    ['type', 'content'],
    ({ type: given, recipient, content, sender, summary }, { sessionId, teammate }) => {
      const team = getTeam(sessionId)
      if (!team) throw failure('noTeam', 'No active team')
      // `find` gives back the known word rather than the model's input, so `type` has its proper
      // type from here on. Anything else, such as "Broadcast" with a capital letter, is refused
      // before a message is sent.
      const type = MESSAGE_TYPES.find((known) => known === given)
      if (!type) throw new Error(`Invalid message type: ${given}`)
      // A broadcast goes to all, whatever recipient was given with it.
      const to = type === 'broadcast' ? 'all' : findRecipient(team, recipient)
      const message = sendTeamMessage(sessionId, {
        // A member speaks under its own name: what it has read must not reach others as the word of their user.
        from: teammate?.name ?? nameLead(team, sender),
        to,
        type,
        content: withoutSenders(String(content ?? '')),
        ...(summary ? { summary: String(summary) } : {}),
      })
      // The message has been sent by now; this only decides on the note. The lead always counts as
      // a reader. Otherwise one member who has not stopped and is addressed is enough, so a
      // message to a stopped "ann" gets the note, while a broadcast with "bob" still there does
      // not.
      const isRead = to === 'lead' || team.members.some((member) => isReader(member, message))
      const note = 'Whoever it is for has finished and does not read it.'
      return { success: true, message_id: message.id, type, to, ...(!isRead && { note }) }
    },
    { forTeammates: 'always' },
  ),
  defineTool(
    'TeamStatus',
    'Get a snapshot of the current team state: all members with their status, all tasks, and recent messages. Non-blocking — returns immediately. Use this to check progress without waiting.',
    {},
    undefined,
    (_input, { sessionId }) => describeTeam(sessionId),
    { forTeammates: 'always' },
  ),
  defineTool(
    'TeamDelete',
    'Delete the active team and clean up all resources. Use this when all tasks are completed and the team is no longer needed.',
    {},
    undefined,
    (_input, { sessionId }) => {
      // Read before the team is ended, since the answer still needs its name, members and tasks.
      const team = getTeam(sessionId)
      if (!team) throw failure('noTeam', 'No active team to delete')
      endTeam(sessionId)
      return {
        success: true,
        team_name: team.name,
        members_removed: team.members.length,
        tasks_total: team.tasks.length,
        tasks_completed: countCompleted(team),
      }
    },
    {
      forTeammates: 'never',
      // Without a team, such as when the user has just ended it, there is nothing to approve.
      requiresApproval: (_input, { sessionId }) => getTeam(sessionId) !== null,
    },
  ),
]

/**
 * Whatever name the lead gives itself, it speaks neither as the user nor as a member, who would take the message for his
 * own.
 */
function nameLead({ members }: Team, given: unknown): string {
  // An empty name counts as none and becomes "lead".
  const name = String(given || 'lead')
  const others = ['user', ...members.map((member) => member.name)]
  // Compared without regard to capital letters: with a member "ann", both "Ann" and "USER" become
  // "lead", while "boss" is kept.
  return others.some((other) => other.toLowerCase() === name.toLowerCase()) ? 'lead' : name
}

/** Finds the recipient without regard to capital letters, since models mix them up. */
function findRecipient({ members }: Team, given: unknown): string {
  // Without a recipient the message goes to all, even if its type is not "broadcast".
  const wanted = String(given ?? 'all')
  const names = ['all', 'lead', ...members.map(({ name }) => name)]
  const isWanted = (name: string) => name.toLowerCase() === wanted.toLowerCase()
  // The exact spelling goes first, for two members may differ only in capital letters: with "Ann"
  // and "ann", the input "ann" finds the second, and "ANN" finds whichever joined the list first.
  const found = names.find((name) => name === wanted) ?? names.find(isWanted)
  // The error lists the valid names, so that the model can correct its next call.
  if (found === undefined)
    throw new Error(`Nobody is called "${wanted}". You can write to ${names.join(', ')}.`)
  return found
}

/**
 * A member reads what goes to all or to its own name, unless it has stopped or wrote the message
 * itself. `to` is compared exactly, which works because `findRecipient` has already put it into
 * the member's own spelling.
 */
const isReader = ({ name, status }: TeamMember, { from, to }: TeamMessage) =>
  status !== 'stopped' && name !== from && (to === 'all' || to === name)

/**
 * Picks the fields one by one instead of passing on the team as it is: tool calls are only
 * counted, and tasks come without their descriptions. It waits for nothing, so the answer is the
 * state at the moment of the call.
 */
function describeTeam(sessionId: string | undefined): object {
  const team = getTeam(sessionId)
  if (!team) throw failure('noTeam', 'No active team')
  const { name, description, members, tasks, messages } = team
  // Counts the status "working" alone, so this can be less than the number of members who have not
  // stopped. With three members, one of them working, and two of five tasks done, the summary
  // reads "3 members (1 working), 2/5 tasks completed".
  const working = members.filter(({ status }) => status === 'working').length
  return {
    team_name: name,
    description,
    summary: `${members.length} members (${working} working), ${countCompleted(team)}/${tasks.length} tasks completed`,
    members: members.map((member) => ({
      id: member.id,
      name: member.name,
      status: member.status,
      model: member.model,
      current_task_id: member.currentTaskId,
      iteration: member.iteration,
      tool_calls_count: member.toolCalls.length,
      started_at: member.startedAt,
      completed_at: member.completedAt,
      error: member.error,
    })),
    tasks: tasks.map(({ id, subject, status, owner, dependsOn }) => {
      // The key is `depends_on` here, while TaskList calls the same ids `dependsOn`.
      return { id, subject, status, owner, depends_on: dependsOn }
    }),
    recent_messages: messages.slice(-RECENT_MESSAGES).map(({ from, to, type, content, summary }) => {
      return { from, to, type, content, summary }
    }),
  }
}

/**
 * Tasks deleted on a team's board count as well, since deleting marks them completed. Without any
 * tasks the result is 0.
 */
const countCompleted = ({ tasks }: { tasks: { status: string }[] }) =>
  tasks.filter(({ status }) => status === 'completed').length
