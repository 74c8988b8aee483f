/*
 * Chinese texts for the chat's task list and its counts.
 */
import type * as en from '../../en/chat/todo.ts'

export const todo: typeof en.todo = {
  tasksDone: '{{completed}} / {{total}} 个任务完成',
  moreTasks: '还有 {{count}} 个任务…',
  showLess: '收起',
}
