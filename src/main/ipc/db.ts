import type { Done } from '#shared/answers.ts'
import { closeDb, getDb } from '../db/database.ts'
import * as messages from '../db/messages.ts'
import * as plans from '../db/plans.ts'
import * as sessions from '../db/sessions.ts'
import * as tasks from '../db/tasks.ts'
import type { Host } from '../host.ts'

/** Opens the database at once, so that a file which cannot be opened stops the start. */
export function registerDbHandlers({ channel, whenStopping }: Host): void {
  getDb()
  whenStopping('database', closeDb)

  channel.serve('DbService', {
    listSessions: sessions.listSessions,
    getSession: sessions.getSession,
    createSession: (session) => done(sessions.createSession(session)),
    updateSession: ({ id, patch }) => done(sessions.updateSession(id, patch)),
    deleteSession: (id) => done(sessions.deleteSession(id)),
    clearAllSessions: () => done(sessions.clearAllSessions()),

    listMessages: messages.listMessages,
    addMessage: (message) => done(messages.addMessage(message)),
    updateMessage: ({ id, patch }) => done(messages.updateMessage(id, patch)),
    clearMessages: (sessionId) => done(messages.clearMessages(sessionId)),
    replaceMessages: (transcript) =>
      done(messages.replaceMessages(transcript.sessionId, transcript.messages)),
    truncateMessagesFrom: ({ sessionId, fromSortOrder }) =>
      done(messages.truncateMessagesFrom(sessionId, fromSortOrder)),
    countMessages: messages.countMessages,

    listPlans: plans.listPlans,
    getPlan: plans.getPlan,
    getPlanBySession: plans.getPlanBySession,
    createPlan: (plan) => done(plans.createPlan(plan)),
    updatePlan: ({ id, patch }) => done(plans.updatePlan(id, patch)),
    deletePlan: (id) => done(plans.deletePlan(id)),

    listTasksBySession: tasks.listTasksBySession,
    getTask: tasks.getTask,
    createTask: (task) => done(tasks.createTask(task)),
    updateTask: ({ id, patch }) => done(tasks.updateTask(id, patch)),
    deleteTask: (id) => done(tasks.deleteTask(id)),
    deleteTasksBySession: (sessionId) => done(tasks.deleteTasksBySession(sessionId)),
  })
}

/** A write that failed has thrown before it comes here. */
function done(_written: void): Done {
  return { success: true }
}
