/**
 * Titles for what happens in a team. `attempt` repeats some of the keys in the form of a command,
 * so that a failed call reads "Create team" and not "Team Created". The two task events have no
 * entry there.
 */
export const teamEvent = {
  teamCreated: 'Team Created',
  taskCreated: 'Task Created',
  taskUpdated: 'Task Updated',
  messageSent: 'Message Sent',
  teamDeleted: 'Team Deleted',
  teammateSpawned: 'Teammate Spawned',
  /** Titles of calls that have failed. */
  attempt: {
    teamCreated: 'Create team',
    messageSent: 'Send message',
    teamDeleted: 'Delete team',
    teammateSpawned: 'Spawn teammate',
  },
  failed: 'failed',
  all: 'all',
  tasksDone: '{{completed}}/{{total}} tasks done',
  teammate: 'teammate',
}
