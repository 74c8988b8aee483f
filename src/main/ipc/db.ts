import type { Done } from '#shared/answers.ts'
import { closeDb, getDb } from '../db/database.ts'
import { joinEnds, updateMessageEnd } from '../db/message-ends.ts'
import * as messages from '../db/messages.ts'
import * as plans from '../db/plans.ts'
import * as sessions from '../db/sessions.ts'
import * as tasks from '../db/tasks.ts'
import type { Host } from '../host.ts'

/** Opens the database at once, so that a file which cannot be opened stops the start. */
export function registerDbHandlers({ channel, whenStopping }: Host): void {
  getDb()
  whenStopping('database', () => {
    try {
      joinEnds()
    } finally {
      closeDb()
    }
  })

  channel.serve('DbService', {
    listSessions: sessions.listSessions,
    getSession: sessions.getSession,
    createSession: change(sessions.createSession),
    updateSession: change(sessions.updateSession),
    deleteSession: change(sessions.deleteSession),
    clearAllSessions: change(sessions.clearAllSessions),

    listMessages: messages.listMessages,
    addMessage: change(messages.addMessage),
    updateMessage: change(messages.updateMessage),
    updateMessageEnd: change(updateMessageEnd),
    clearMessages: change(messages.clearMessages),
    replaceMessages: change(messages.replaceMessages),
    truncateMessagesFrom: change(messages.truncateMessagesFrom),
    countMessages: messages.countMessages,

    listPlans: plans.listPlans,
    getPlan: plans.getPlan,
    getPlanBySession: plans.getPlanBySession,
    createPlan: change(plans.createPlan),
    updatePlan: change(plans.updatePlan),
    deletePlan: change(plans.deletePlan),

    listTasksBySession: tasks.listTasksBySession,
    getTask: tasks.getTask,
    createTask: change(tasks.createTask),
    updateTask: change(tasks.updateTask),
    deleteTask: change(tasks.deleteTask),
    deleteTasksBySession: change(tasks.deleteTasksBySession),
  })
}

/** A change that fails throws, and so fails its request. */
function change<Args extends unknown[]>(write: (...args: Args) => void): (...args: Args) => Done {
  return (...args) => {
    write(...args)
    return { success: true }
  }
}
