/**
 * Progress of a task list: 3 of 5 gives "3 / 5 tasks done".
 */
export const todo = {
  tasksDone: '{{completed}} / {{total}} tasks done',
  moreTasks: '{{count}} more task(s)...',
  showLess: 'Show less',
}
