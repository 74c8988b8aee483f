/**
 * Some keys differ from the words on the screen: `steps` reads "Tasks" and `skills` reads "Tools".
 */
export const rightPanel = {
  label: 'Work of the agent',
  steps: 'Tasks',
  plan: 'Plan',
  team: 'Team',
  files: 'Files',
  artifacts: 'Artifacts',
  context: 'Context',
  skills: 'Tools',
  cron: 'Cron',
}
