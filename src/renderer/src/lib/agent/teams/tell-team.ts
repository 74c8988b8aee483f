import { resumeTeamAutoTrigger } from './lead-trigger.ts'
import { sendTeamMessage } from './messages.ts'
import { getTeam } from './tasks.ts'

/** Whether a member of this name, or any for "all", would still read a message. */
const isHeardBy = (sessionId: string | undefined, target: string): boolean =>
  getTeam(sessionId)?.members.some(
    ({ name, status }) => status !== 'stopped' && (target === 'all' || name === target),
  ) ?? false

/** The user's word to a teammate or to all of them. Once they have finished, it is for their lead. */
export function tellTeam(sessionId: string | undefined, target: string, content: string): void {
  if (isHeardBy(sessionId, target)) {
    const type = target === 'all' ? 'broadcast' : 'message'
    sendTeamMessage(sessionId, { from: 'user', to: target, type, content })
    return
  }
  if (sessionId !== undefined) resumeTeamAutoTrigger(sessionId)
  const whole = target === 'all' ? content : `@${target}: ${content}`
  sendTeamMessage(sessionId, { from: 'user', to: 'lead', type: 'message', content: whole })
}
