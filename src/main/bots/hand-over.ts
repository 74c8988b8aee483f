/**
 * Gives the page what people write to the bots, and keeps it until it is answered: a page that reloads, breaks down or gives
 * way to another window takes along what it has in hand, and so does the application when it ends. The next one gets it again.
 */
import type { PluginSessionTask } from '#shared/services/bots.ts'
import type { Channel } from '../channel/channel.ts'
import * as store from '../db/bot-mail.ts'
import { tryToStore } from '../db/changes.ts'

/** Most of it pictures. */
const MOST_CHARACTERS = 50_000_000
/** It may be the very question that breaks them. */
const MOST_ATTEMPTS = 3
/** Whoever has waited for longer is asked to write again. */
const LONGEST_WAIT_MS = 3_600_000

export function createHandOver(channel: Channel) {
  /** The oldest first. */
  const waiting = new Map<string, store.KeptQuestion>()

  /** Those of one chat come together, and get one answer. */
  const pass = async (questions: store.KeptQuestion[]): Promise<void> => {
    for (const question of questions) question.attempts++
    await keep(() => questions.forEach(store.putQuestion))
    for (const { task, attempts } of questions) {
      const isOver = attempts > MOST_ATTEMPTS || Date.now() - task.receivedAt > LONGEST_WAIT_MS
      if (waiting.has(task.taskId)) channel.emit('PluginHost.autoReplyTask', { ...task, isOver })
    }
  }

  channel.onPageLeft(() => void pass([...waiting.values()]))

  /** The oldest lose their pictures. */
  const dropWhatIsTooMuch = () => {
    let characters = 0
    for (const question of [...waiting.values()].reverse()) {
      const { images = [] } = question.task
      for (const { base64 } of images) characters += base64.length
      if (images.length && characters > MOST_CHARACTERS)
        question.task = { ...question.task, images: undefined }
    }
  }

  /** Nobody waits for an answer any more, also where that cannot be stored. */
  const tasksDone = async ({ taskIds }: { taskIds: string[] }): Promise<void> => {
    const done = taskIds.filter((id) => waiting.delete(id))
    await keep(() => done.forEach(store.deleteQuestion))
  }

  return {
    async handOver(task: PluginSessionTask): Promise<void> {
      const question = { task, attempts: 0 }
      waiting.set(task.taskId, question)
      dropWhatIsTooMuch()
      await pass([question])
    },

    /** Its bot runs again, after the application was closed with questions unanswered. */
    async resume(botId: string): Promise<void> {
      const known = store.listQuestions(botId).filter(({ task }) => !waiting.has(task.taskId))
      for (const question of known) waiting.set(question.task.taskId, question)
      await pass(known)
    },

    async tasksTaken({ taskIds }: { taskIds: string[] }): Promise<void> {
      const taken = taskIds.flatMap((id) => waiting.get(id) ?? [])
      for (const question of taken)
        question.task = { ...question.task, isStored: true, images: undefined, audio: undefined }
      await keep(() => taken.forEach(store.putQuestion))
    },

    tasksDone,

    /** In this conversation, or in all those of the bot. */
    forget(pluginId: string, sessionId?: string): Promise<void> {
      const tasks = [...waiting.values()].map(({ task }) => task)
      const isMeant = (task: PluginSessionTask) =>
        task.pluginId === pluginId && (sessionId === undefined || task.sessionId === sessionId)
      return tasksDone({ taskIds: tasks.filter(isMeant).map(({ taskId }) => taskId) })
    },
  }
}

/** A full disk must not keep a bot from answering. */
const keep = (change: () => void) =>
  tryToStore(change, '[AutoReply] What is written to the bots could not be stored')
