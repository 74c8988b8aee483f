/*
 * Lists the first few runs of one job, each as a line that unfolds its text on a click. The runs
 * come from the store and are picked by the job's id, so a new or changed run there shows up here
 * by itself. Each line keeps for itself whether it is open.
 */
import { ChevronDown, ChevronRight, History } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import type { CronRun } from '#shared/services/jobs.ts'
import { useCronStore } from '../../stores/job-store.ts'
import { durationOf, errorOf, formatDuration, formatStart } from './format.ts'
import { RUN_STATES } from './run-state.ts'

const MOST_RUNS = 5

export function RecentRuns({ jobId }: { jobId: string }) {
  const { t } = useTranslation('jobs')
  // `filter` and `slice` make a new array with each call. `useShallow` compares the entries
  // instead, so that a change elsewhere in the store doesn't count as a change of these runs. The
  // order is that of the store.
  const runs = useCronStore(
    useShallow((state) => state.runs.filter((run) => run.jobId === jobId).slice(0, MOST_RUNS)),
  )
  if (!runs.length) return null
  return (
    <div className="job-runs">
      <h4>
        <History aria-hidden /> {t('recentRuns')}
      </h4>
      {runs.map((run) => (
        <RunHistoryItem key={run.id} run={run} />
      ))}
    </div>
  )
}

function RunHistoryItem({ run }: { run: CronRun }) {
  const { t } = useTranslation('jobs')
  const [isOpen, setOpen] = useState(false)
  const { status, startedAt, toolCallCount, outputSummary } = run
  const { Icon, tone } = RUN_STATES[status]
  const duration = durationOf(run)
  // With both an error and a summary, only the error is shown here, even when unfolded.
  const said = errorOf(run) ?? outputSummary
  const Chevron = isOpen ? ChevronDown : ChevronRight
  const line = (
    <>
      <Icon aria-label={t(`status.${status}`)} className={status === 'running' ? 'ui-spinner' : undefined} />
      <span className="facts">
        <span>{formatStart(startedAt)}</span>
        {duration !== undefined && <span>{formatDuration(duration)}</span>}
      </span>
      <span className="truncate">{said ?? t(`status.${status}`)}</span>
    </>
  )
  const hint = t('tools', { count: toolCallCount })
  // With nothing to unfold, the line is no button, and the status stands where the text would be.
  if (!said) {
    return (
      <div className="run-line" data-tone={tone} title={hint}>
        {line}
      </div>
    )
  }
  return (
    <>
      <button
        type="button"
        className="run-line"
        data-tone={tone}
        aria-expanded={isOpen}
        title={hint}
        onClick={() => setOpen(!isOpen)}
      >
        {line}
        <Chevron aria-hidden className="run-chevron" />
      </button>
      {isOpen && <pre className="run-text">{said}</pre>}
    </>
  )
}
