/**
 * Gives the page what people write to the bots. There it may wait behind an answer, and a page that reloads, breaks down or
 * gives way to another window takes along what waits: the next one gets that again.
 */
import type { PluginSessionTask } from '#shared/services/bots.ts'
import type { Channel } from '../channel/channel.ts'

interface Untaken {
  task: PluginSessionTask
  isRepeated: boolean
}

/** Most of it pictures. */
const MOST_CHARACTERS = 50_000_000

export function createHandOver(channel: Channel) {
  /** The oldest first. */
  const untaken = new Map<string, Untaken>()

  channel.onPageLeft(() => {
    for (const [taskId, entry] of untaken) {
      // Two pages may have broken down because of it.
      if (entry.isRepeated) untaken.delete(taskId)
      else channel.emit('PluginHost.autoReplyTask', entry.task)
      entry.isRepeated = true
    }
  })

  const dropWhatIsTooMuch = () => {
    let characters = 0
    for (const { task } of [...untaken.values()].reverse()) {
      characters += task.content.length
      for (const { base64 } of task.images ?? []) characters += base64.length
      if (characters > MOST_CHARACTERS) untaken.delete(task.taskId)
    }
  }

  return {
    handOver(task: PluginSessionTask): void {
      untaken.set(task.taskId, { task, isRepeated: false })
      dropWhatIsTooMuch()
      channel.emit('PluginHost.autoReplyTask', task)
    },

    tasksTaken({ taskIds }: { taskIds: string[] }): void {
      for (const id of taskIds) untaken.delete(id)
    },

    /** Nobody waits any more for answers in this conversation, or in all those of the bot. */
    forget(pluginId: string, sessionId?: string): void {
      for (const { task } of [...untaken.values()]) {
        const isMeant = sessionId === undefined || task.sessionId === sessionId
        if (task.pluginId === pluginId && isMeant) untaken.delete(task.taskId)
      }
    },
  }
}
