/** What a job has to say stays before the user until it was seen, also after a restart: the notice is only its view. */
import {
  type CronFiredEvent,
  type CronResult,
  type CronRun,
  CUT_OFF,
  type JobNotice,
  MISSED,
} from '#shared/services/jobs.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import {
  type NoticePlace,
  type NotifyType,
  readNoticeType,
  useNotifyStore,
} from '../../stores/notify-store.ts'
import { tellOutside } from '../agent/desktop-notice.ts'

const PREFIX = 'job-'

/** A newer result takes the place of the last one. */
export const noticeOf = (jobId: string) => ({ id: PREFIX + jobId, persistent: true })

/** All that a run has to say: what its agent wrote, and then what went wrong. */
export function tellResult({ error }: Pick<CronRun, 'error'>, output: string): string {
  return [output.trim(), error].filter(Boolean).join('\n\n') || texts.t('run.noOutput', { ns: 'jobs' })
}

interface Told {
  run: CronRun
  output: string
  notice?: JobNotice | undefined
}

/** In the words of its agent, where that has told it before. */
export function showResult(job: CronFiredEvent, { run, output, notice }: Told, opens?: NoticePlace): true {
  const { title, body, type } = notice ?? {
    title: job.name,
    body: describe(job, run, output),
    type: typeOf(run),
  }
  const isMarkdown = notice !== undefined || run.status === 'success' || output !== ''
  const place = opens ?? (notice && output ? { runId: run.id } : undefined)
  const options = {
    ...noticeOf(job.jobId),
    isMarkdown,
    type: readNoticeType(type),
    ...(place && { opens: place }),
  }
  useNotifyStore.getState().push(title, body, options)
  void tellOutside(title, body)
  return true
}

const typeOf = ({ status, error }: CronRun): NotifyType =>
  status === 'error' ? 'error' : error ? 'warning' : 'success'

function describe({ prompt }: CronFiredEvent, run: CronRun, output: string): string {
  if (run.error !== MISSED && run.error !== CUT_OFF) return tellResult(run, output)
  const time = new Date(run.startedAt).toLocaleString(texts.language)
  const reason = texts.t(run.error === MISSED ? 'lost.missed' : 'lost.cutOff', { ns: 'jobs', time })
  return `${reason}\n\n${output || prompt}`
}

/** The notice of its agent gets the way to what else there is. Answers whether it is still there. */
export function leadFromNotice(jobId: string, place: NoticePlace | undefined): boolean {
  const { id } = noticeOf(jobId)
  if (place) useNotifyStore.getState().link(id, place)
  return useNotifyStore.getState().items.some((item) => item.id === id)
}

/** What was worked out is told again at the next start, unless it was seen. */
export async function noteResults(jobId: string, result: Extract<CronResult, 'unread'> | 'seen') {
  const answer = await ipcClient
    .invoke('CronScheduler.noteResults', { jobId, result })
    .catch((error) => ({ error }))
  if (answer.error !== undefined) console.warn('[CronAgent] It will be told again:', answer.error)
}

/** Whoever closes the notice of a job has seen its result. */
export function followNotices(): () => void {
  return useNotifyStore.subscribe(({ items }, { items: before }) => {
    for (const { id } of before) {
      if (id.startsWith(PREFIX) && !items.some((item) => item.id === id)) {
        void noteResults(id.slice(PREFIX.length), 'seen')
      }
    }
  })
}
