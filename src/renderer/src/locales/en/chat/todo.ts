export const todo = {
  tasksDone: '{{completed}} / {{total}} tasks done',
  moreTasks: '{{count}} more tasks...',
  showLess: 'Show less',
}
