import { texts } from '../../../locales/texts.ts'
import { sendTeamMessage, withoutSenders } from './messages.ts'
import { findTask, getTeam } from './tasks.ts'
import type { WorkDone } from './teammate-loop.ts'

const MAX_REPORT_LENGTH = 4000

const say = texts.getFixedT(null, 'tavrin', 'team')

interface Ending {
  name: string
  taskId: string | null
  done: WorkDone
  /** Messages that came too late for the teammate to read. The lead can see to them. */
  unread: string[]
}

/** Tells the lead how a teammate has ended and what came of it. */
export function reportToLead(sessionId: string | undefined, { name, taskId, done, unread }: Ending): void {
  if (!getTeam(sessionId)) return
  const { iterations, toolCalls, hasCompletedTask, output, error } = done
  const reason = done.reason === 'aborted' ? 'stopped by the user' : done.reason
  const tasks = hasCompletedTask ? 1 : 0
  const header = `**${name}** finished (${reason}). Iterations: ${iterations}, Tool calls: ${toolCalls}, Tasks completed: ${tasks}.`
  const report = findTask(sessionId, taskId)?.report || output
  const parts = [
    header,
    error && `**Error:** ${error}`,
    report && `## Report\n${withoutSenders(shorten(report))}`,
    unread.length && `## Not read by ${name} any more\n${unread.join('\n')}`,
  ]
  sendTeamMessage(sessionId, {
    from: name,
    to: 'lead',
    type: 'message',
    content: parts.filter(Boolean).join('\n\n'),
    // Only the user reads it.
    summary: say('reported', { name, ending: say(`ending.${done.reason}`), tasks, calls: toolCalls }),
  })
}

/** Keeps the end of a long report, where its conclusions stand. */
function shorten(report: string): string {
  if (report.length <= MAX_REPORT_LENGTH) return report
  const note = `*(report truncated, showing last ${MAX_REPORT_LENGTH} chars of ${report.length} total)*`
  return `${report.slice(-MAX_REPORT_LENGTH)}\n\n${note}`
}
