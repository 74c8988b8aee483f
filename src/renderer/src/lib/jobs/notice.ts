/** What a job has to say stays before the user until it was seen, also after a restart: the notice is only its view. */
import {
  type CronFiredEvent,
  type CronRun,
  CUT_OFF,
  type JobNotice,
  MISSED,
  type NotedResult,
} from '#shared/services/jobs.ts'
import { shortenText } from '../../base/cut-text.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import {
  type NoticePlace,
  type NotifyType,
  readNoticeType,
  useNotifyStore,
} from '../../stores/notify-store.ts'
import { tellOutside } from '../agent/desktop-notice.ts'
import { runJobNow } from './run-job-now.ts'

const PREFIX = 'job-'
/** A text of a hundred pages, drawn in a corner, would hold up the window at each start. */
const LONGEST_TEXT = 10_000

/** Each job has one notice for its results: a newer one takes the place of the last. */
export const noticeOf = (jobId: string) => ({ id: PREFIX + jobId, persistent: true })

const missedIdOf = (jobId: string) => `${noticeOf(jobId).id}/`

/** Closes the notices about missed runs, which are no news any more once the job runs again. */
export function dismissMissed(jobId: string): void {
  const { items, dismiss } = useNotifyStore.getState()
  for (const { id } of items) if (id.startsWith(missedIdOf(jobId))) dismiss(id)
}

/** All that a run has to say: what its agent wrote, and then what went wrong. */
export function tellResult({ error }: { error?: string | undefined }, output: string): string {
  return [output.trim(), error].filter(Boolean).join('\n\n') || texts.t('run.noOutput', { ns: 'jobs' })
}

interface Told {
  run: CronRun
  output: string
  notice?: JobNotice | undefined
}

/** Shows a result in a notice. If the job's agent has told the result in one before, its words are used again. */
export function showResult(job: CronFiredEvent, { run, output, notice }: Told, opens?: NoticePlace): true {
  const { title, body, type } = notice ?? {
    title: job.name,
    body: describe(job, run, output),
    type: isUnsent(job, run) ? 'warning' : typeOf(run),
  }
  const isMissed = run.error === MISSED
  const isMarkdown = notice !== undefined || run.status === 'success' || output !== ''
  const isWhole = !notice && output.length <= LONGEST_TEXT
  const place = opens ?? (output && !isWhole ? { text: output } : undefined)
  const options = {
    ...noticeOf(job.jobId),
    // A missed run has a notice of its own, since an earlier report may still be unread.
    ...(isMissed && { id: missedIdOf(job.jobId) + run.id }),
    isMarkdown,
    type: readNoticeType(type),
    ...(run.workingFolder && { folder: run.workingFolder }),
    ...(place && { opens: place }),
    ...((isMissed || run.status === 'error') && { actions: [runNow(job.jobId)] }),
  }
  useNotifyStore.getState().push(title, body, options)
  void tellOutside(title, body)
  return true
}

const runNow = (jobId: string) => ({
  label: texts.t('runNow', { ns: 'jobs' }),
  onClick: () => void runJobNow(jobId),
  isOffer: true,
})

const typeOf = ({ status, error }: CronRun): NotifyType =>
  status === 'error' ? 'error' : error ? 'warning' : 'success'

/** What is meant for a chat stands in a notice only when it has not arrived there. */
const isUnsent = ({ pluginChatId }: CronFiredEvent, { status }: CronRun) =>
  Boolean(pluginChatId) && status === 'success'

export const tellUnsent = (text: string) => `${texts.t('lost.unsent', { ns: 'jobs' })}\n\n${text}`

function describe(job: CronFiredEvent, run: CronRun, output: string): string {
  const text = shortenText(output, LONGEST_TEXT)
  if (isUnsent(job, run)) return tellUnsent(tellResult(run, text))
  if (run.error !== MISSED && run.error !== CUT_OFF) return tellResult(run, text)
  const time = new Date(run.startedAt).toLocaleString(texts.language)
  const reason = texts.t(run.error === MISSED ? 'lost.missed' : 'lost.cutOff', { ns: 'jobs', time })
  return `${reason}\n\n${text || job.prompt}`
}

/** Leads from the notice of the job's agent to what else there is to read. Answers whether that notice is still there. */
export function leadFromNotice(jobId: string, place: NoticePlace | undefined): boolean {
  const { id } = noticeOf(jobId)
  if (place) useNotifyStore.getState().link(id, place)
  return useNotifyStore.getState().items.some((item) => item.id === id)
}

export async function noteResult(happened: NotedResult): Promise<void> {
  const answer = await ipcClient.invoke('CronScheduler.noteResult', happened).catch((error) => ({ error }))
  if (answer.error !== undefined) console.warn('[CronAgent] It will be told again:', answer.error)
}

/** Whoever closes the notice of a job has seen its result. */
export function followNotices(): () => void {
  return useNotifyStore.subscribe(({ items }, { items: before }) => {
    for (const { id } of before) {
      if (id.startsWith(PREFIX) && !items.some((item) => item.id === id)) {
        const [jobId = '', runId] = id.slice(PREFIX.length).split('/')
        void noteResult({ jobId, ...(runId && { runId }), what: 'closed' })
      }
    }
  })
}
