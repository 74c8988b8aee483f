/**
 * Gives the page what people write to the bots, and keeps each question until it is answered. When the page reloads, crashes
 * or gives way to another window, or the application ends, the next page gets the unanswered questions again.
 */
import type { PluginSessionTask } from '#shared/services/bots.ts'
import type { Channel } from '../channel/channel.ts'
import * as store from '../db/bot-mail.ts'
import { tryToStore } from '../db/changes.ts'

/** How much the pictures of all waiting questions may hold together, as base64. */
const MOST_CHARACTERS = 50_000_000
/** How many pages get the same question: it may be the very one that breaks them. */
const MOST_ATTEMPTS = 3
/** After this time, whoever wrote the question is asked to write again. */
const LONGEST_WAIT_MS = 3_600_000

export function createHandOver(channel: Channel) {
  /** The questions without an answer by their task's id, the oldest first. */
  const waiting = new Map<string, store.KeptQuestion>()

  /** Gives the page all questions at once, so that those of one chat get one answer. */
  const pass = async (questions: store.KeptQuestion[]): Promise<void> => {
    for (const question of questions) question.attempts++
    await keep(() => questions.forEach(store.putQuestion))
    for (const { task, attempts } of questions) {
      const isOver = attempts > MOST_ATTEMPTS || Date.now() - task.receivedAt > LONGEST_WAIT_MS
      if (waiting.has(task.taskId)) channel.emit('PluginHost.autoReplyTask', { ...task, isOver })
    }
  }

  channel.onPageLeft(() => void pass([...waiting.values()]))

  /** Takes the pictures out of the oldest questions. */
  const dropWhatIsTooMuch = () => {
    let characters = 0
    for (const question of [...waiting.values()].reverse()) {
      const { images = [] } = question.task
      for (const { base64 } of images) characters += base64.length
      if (images.length && characters > MOST_CHARACTERS)
        question.task = { ...question.task, images: undefined }
    }
  }

  /** Forgets questions for whose answer nobody waits any more, even where that cannot be stored. */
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

    /** Called when a bot starts: passes on the questions that were unanswered when the application ended. */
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

    /** Forgets the questions of one conversation, or all those of the bot. */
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
