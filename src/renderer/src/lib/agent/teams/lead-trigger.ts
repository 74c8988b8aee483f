/**
 * Brings the reports of teammates to their lead: as a message in its own conversation, whichever one is on screen.
 * Reports that come close together make one message.
 */

import { toast } from 'sonner'
import { texts } from '../../../locales/texts.ts'
import { titleForNotice } from '../../../stores/chat/shown-title.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { tellOutside } from '../desktop-notice.ts'
import { hasActiveSessionRun } from '../runs.ts'
import { sendMessage } from '../send-message.ts'
import { teamEvents } from './events.ts'
import { getTeam } from './tasks.ts'
import { hasTeammatesAtWork } from './team-context.ts'

interface Lead {
  reports: string[]
  /** Turns that reports have started since the user last wrote. */
  turns: number
  /** The user has stopped the work: nothing goes on before the user writes again. */
  isPaused: boolean
  timer?: ReturnType<typeof setTimeout>
}

const MAX_AUTO_TRIGGERS = 10
const DRAIN_DEBOUNCE_MS = 800

/** By session. */
const leads = new Map<string, Lead>()

function getLead(sessionId: string): Lead {
  const lead = leads.get(sessionId) ?? { reports: [], turns: 0, isPaused: false }
  leads.set(sessionId, lead)
  return lead
}

const noticeOf = (sessionId: string) => `team ${sessionId}`

/** Changes the lead's state, and counts its turns anew. */
function begin(sessionId: string, lead: Lead, change: Partial<Lead>): void {
  if (lead.turns >= MAX_AUTO_TRIGGERS) toast.dismiss(noticeOf(sessionId))
  Object.assign(lead, change, { turns: 0 })
}

export function listenForReports(): () => void {
  return teamEvents.on((event) => {
    const { sessionId } = event
    if (sessionId === undefined) return
    if (event.type === 'team_message' && event.message.to === 'lead') {
      const { from, content } = event.message
      getLead(sessionId).reports.push(`[Team message from ${from}]:\n${content}`)
      scheduleDrain(sessionId)
    } else if (event.type === 'team_end') {
      const lead = getLead(sessionId)
      clearTimeout(lead.timer)
      begin(sessionId, lead, { reports: [] })
    }
  })
}

export function scheduleDrain(sessionId: string): void {
  const lead = leads.get(sessionId)
  if (!lead?.reports.length) return
  clearTimeout(lead.timer)
  lead.timer = setTimeout(() => void drainLeadMessages(sessionId, lead), DRAIN_DEBOUNCE_MS)
}

async function drainLeadMessages(sessionId: string, lead: Lead): Promise<void> {
  const { reports } = lead
  // Reports that come during a run wait for its end, which calls `scheduleDrain` again.
  if (!reports.length || lead.isPaused || hasActiveSessionRun(sessionId)) return
  if (lead.turns >= MAX_AUTO_TRIGGERS) {
    console.warn(
      `[Team] Auto-trigger limit reached (${MAX_AUTO_TRIGGERS}). ${reports.length} messages pending. Waiting for user input.`,
    )
    const title = titleForNotice(findSession(useChatStore.getState(), sessionId))
    const notice = texts.t('teamWaits', { ns: 'notices', title })
    const description = texts.t('teamWaitsDescription', { ns: 'notices' })
    // The notice stays until it is closed, since nothing else says that this conversation is not at its end.
    toast.info(notice, {
      id: noticeOf(sessionId),
      description,
      duration: Number.POSITIVE_INFINITY,
      action: { label: texts.t('action.close'), onClick: () => undefined },
    })
    void tellOutside(notice, description)
    return
  }
  lead.reports = []
  lead.turns++
  const text = [...reports, ...describeProgress(sessionId)].join('\n\n')
  const isSent = await sendMessage(text, [], 'team', sessionId, () => !lead.isPaused)
  // Reports that could not be sent, such as after a sign-in has run out, go with the next ones, or once the user has
  // written.
  if (!isSent && !lead.isPaused) lead.reports.unshift(...reports)
}

/** Nothing goes on by itself until the user writes again. */
export function resetTeamAutoTrigger(sessionId: string): void {
  const lead = getLead(sessionId)
  clearTimeout(lead.timer)
  begin(sessionId, lead, { reports: [], isPaused: true })
}

export function resumeTeamAutoTrigger(sessionId: string): void {
  const lead = leads.get(sessionId)
  if (lead) begin(sessionId, lead, { isPaused: false })
}

/** Tells the lead whether to wait or to sum up. */
function describeProgress(sessionId: string): string[] {
  const tasks = getTeam(sessionId)?.tasks
  if (!tasks) return []
  const count = (wanted: string) => tasks.filter(({ status }) => status === wanted).length
  const completed = count('completed')
  const counts = [`${completed}/${tasks.length} tasks completed`]
  if (count('in_progress')) counts.push(`${count('in_progress')} in progress`)
  if (count('pending')) counts.push(`${count('pending')} pending`)
  // Teammates at work count, and not finished tasks: one may have completed the last task and still be writing about it, or
  // work without a task.
  const isOver = !hasTeammatesAtWork(sessionId)
  const advice = isOver ? (completed === tasks.length ? ALL_DONE : NOBODY_WORKS) : OTHERS_WORK
  // Without a board only the reports tell what was done.
  const progress = tasks.length ? `${counts.join(', ')}. ${advice}` : isOver ? ALL_REPORTED : OTHERS_WORK
  return [`\n---\n**Team Progress**: ${progress}`]
}

const OTHERS_WORK =
  'Other teammates are still working — review the report(s) above, then end your turn and wait for remaining reports unless immediate action is needed.'
/** Said when teammates have ended with tasks left, for example after a failure: a lead that waited would wait for ever. */
const NOBODY_WORKS =
  'No teammate is at work any more, and no further report will come — take up the remaining tasks yourself, or spawn teammates for them with their task_id.'
const ALL_REPORTED =
  'No teammate is at work any more, and no further report will come — take up what the reports leave undone, or spawn teammates for it. When nothing is left, compile the final summary and call TeamDelete.'
const ALL_DONE =
  'All tasks completed — compile the final summary from all reports and then call TeamDelete to clean up the team.'
