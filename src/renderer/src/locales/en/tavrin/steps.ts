/**
 * Labels the progress of tasks in English, with separate wording for one agent and a team.
 */
export const steps = {
  noTasks: 'No tasks yet',
  noTasksDesc: 'Tasks will appear here when the assistant creates a plan',
  progress: 'Progress',
  teamProgress: 'Team Progress',
  agentWorking: 'Agent is working...',
  teamWorking: 'Team is working...',
}
