/*
 * Connects the page's database requests with the functions that carry them out. Lookups pass
 * through `read` and writes through `change`, which answers once the write is stored;
 * `searchMessages` is served as it is. The database is opened on registering and closed by the
 * step that is registered for stopping.
 */
import type { Done } from '#shared/answers.ts'
import { finishChanges, storeChange } from '../db/changes.ts'
import { closeDb, getDb, survivingDamage } from '../db/database.ts'
import { joinEnds, updateMessageEnd } from '../db/message-ends.ts'
import * as messages from '../db/messages.ts'
import * as plans from '../db/plans.ts'
import { prepareSearch, searchMessages } from '../db/search/search.ts'
import * as sessions from '../db/sessions.ts'
import * as tasks from '../db/tasks.ts'
import type { Host } from '../host.ts'

/** Opens the database at once, so that a file which cannot be opened stops the start. */
export function registerDbHandlers({
  channel,
  afterStart,
  whenStopping,
}: Pick<Host, 'channel' | 'afterStart' | 'whenStopping'>): void {
  getDb()
  // Preparing the search waits until the start is over and so does not hold it up.
  afterStart(prepareSearch)
  whenStopping('database', () => {
    // The order matters: both steps still need the open database, so closing it comes last.
    finishChanges()
    try {
      joinEnds()
    } finally {
      // Closes the database even when joining the ends has thrown.
      closeDb()
    }
  })

  channel.serve('DbService', {
    listSessions: read(sessions.listSessions),
    getSession: read(sessions.getSession),
    getSessionRow: read(sessions.getSessionRow),
    searchMessages,
    createSession: change(sessions.createSession),
    importSession: change(sessions.importSession),
    updateSession: change(sessions.updateSession),
    deleteSession: change(sessions.deleteSession),
    clearAllSessions: change(sessions.clearAllSessions),

    listMessages: read(messages.listMessages),
    addMessage: change(messages.addMessage),
    updateMessage: change(messages.updateMessage),
    updateMessageEnd: change(updateMessageEnd),
    clearMessages: change(messages.clearMessages),
    replaceMessages: change(messages.replaceMessages),
    truncateMessagesFrom: change(messages.truncateMessagesFrom),
    countMessages: read(messages.countMessages),
    findMessageIds: read(messages.findMessageIds),

    listPlans: read(plans.listPlans),
    getPlan: read(plans.getPlan),
    getPlanBySession: read(plans.getPlanBySession),
    createPlan: change(plans.createPlan),
    updatePlan: change(plans.updatePlan),
    deletePlan: change(plans.deletePlan),

    listTasksBySession: read(tasks.listTasksBySession),
    getTask: read(tasks.getTask),
    createTask: change(tasks.createTask),
    updateTask: change(tasks.updateTask),
    deleteTask: change(tasks.deleteTask),
    deleteTasksBySession: change(tasks.deleteTasksBySession),
  })
}

/**
 * Wraps a lookup without changing its arguments or its answer. The lookup goes to
 * `survivingDamage` as a function, so that it runs inside of it and not before.
 */
function read<Args extends unknown[], Answer>(find: (...args: Args) => Answer): (...args: Args) => Answer {
  return (...args) => survivingDamage(() => find(...args))
}

/** A change that fails throws, and so fails its request. */
function change<Args extends unknown[]>(write: (...args: Args) => void): (...args: Args) => Promise<Done> {
  // Success is answered after `storeChange` has settled, not when the write is handed over. The
  // write's own result is dropped.
  return async (...args) => {
    await storeChange(() => write(...args))
    return { success: true }
  }
}
