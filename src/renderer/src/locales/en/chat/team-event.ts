export const teamEvent = {
  teamCreated: 'Team Created',
  taskCreated: 'Task Created',
  taskUpdated: 'Task Updated',
  messageSent: 'Message Sent',
  teamDeleted: 'Team Deleted',
  teammateSpawned: 'Teammate Spawned',
  failed: 'failed',
  all: 'all',
  tasksDone: '{{completed}}/{{total}} tasks done',
  teammate: 'teammate',
}
