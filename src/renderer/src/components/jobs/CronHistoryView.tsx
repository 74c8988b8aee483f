/*
 * Lists finished and current runs by day, with a filter by job and a line of statistics. Choosing
 * a job loads its runs into the shared store, and the view then picks its own part from the store,
 * which may hold runs of other jobs too. The figures and the rows are cut by the same rule, but
 * the rows start from what useList returns.
 */
import { FileText, ListFilter } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { CronRun } from '#shared/services/jobs.ts'
import { MAX_RUNS, useCronStore } from '../../stores/job-store.ts'
import { Button } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { durationOf, formatDay, formatDuration } from './format.ts'
import { HistoryRunCard } from './HistoryRunCard.tsx'
import { useList } from './use-list.ts'

const LONGEST_ID = 12

/** What came of the latest runs, day by day. */
export function CronHistoryView() {
  const { t } = useTranslation('jobs')
  const jobs = useCronStore((state) => state.jobs)
  const runs = useCronStore((state) => state.runs)
  const [jobId, setJobId] = useState<string>()
  const [isFilterOpen, setFilterOpen] = useState(false)
  const [isLoading, setLoading] = useState(true)
  useEffect(() => {
    // Belongs to one run of the effect. If another job is chosen before the answer comes, the
    // cleanup clears it, and the late answer cannot hide the spinner of the newer request.
    let isCurrent = true
    setLoading(true)
    void useCronStore
      .getState()
      .loadRuns(jobId)
      .then(() => isCurrent && setLoading(false))
    return () => {
      isCurrent = false
    }
  }, [jobId])

  // Filters before it cuts. The other way round, runs of other jobs would use up the limit and the
  // chosen job would show too few.
  const choose = (from: CronRun[]) => from.filter((run) => !jobId || run.jobId === jobId).slice(0, MAX_RUNS)
  const shown = choose(runs)
  const listed = choose(useList(runs))
  // Covers the jobs that still exist. A run whose job is not among them is shown with the first 12
  // characters of its job id.
  const names = new Map(jobs.map(({ id, name }) => [id, name || id]))
  return (
    <>
      {runs.length > 0 && (
        <div className="runs-bar">
          <Button
            variant="ghost"
            size="sm"
            icon={<ListFilter />}
            aria-pressed={isFilterOpen}
            onClick={() => setFilterOpen(!isFilterOpen)}
          >
            {t('filter')}
          </Button>
          {isLoading && <Spinner />}
          <Statistics runs={shown} />
        </div>
      )}
      {isFilterOpen && (
        <div className="runs-filter">
          {[{ id: undefined, name: t('all') }, ...jobs].map(({ id, name }) => (
            <button
              key={id ?? ''}
              type="button"
              className="truncate"
              aria-pressed={jobId === id}
              onClick={() => setJobId(id)}
            >
              {name || id}
            </button>
          ))}
        </div>
      )}
      {!shown.length && !isLoading && (
        <EmptyState
          icon={<FileText />}
          title={t('noRuns')}
          description={t(jobId ? 'noRunsOfJob' : 'noRunsDesc')}
        />
      )}
      <div className="runs">
        {groupByDay(listed).map(([day, ofDay]) => (
          <section key={day}>
            <h3>
              {day}
              <span>{t('runs', { count: ofDay.length })}</span>
            </h3>
            {ofDay.map((run) => (
              <HistoryRunCard
                key={run.id}
                run={run}
                name={names.get(run.jobId) ?? run.jobId.slice(0, LONGEST_ID)}
              />
            ))}
          </section>
        ))}
      </div>
    </>
  )
}

function Statistics({ runs }: { runs: CronRun[] }) {
  const { t } = useTranslation('jobs')
  const count = (status: CronRun['status']) => runs.filter((run) => run.status === status).length
  // A run without a duration adds nothing here. It still counts in the total, but does not pull
  // the average down: runs of 2 s and 4 s beside one without a duration average 3 s.
  const durations = runs.flatMap((run) => durationOf(run) ?? [])
  // With no durations this is 0 / 0, which is NaN. The check for more than 0 below is false for
  // NaN, so the average is then left out.
  const average = durations.reduce((sum, duration) => sum + duration, 0) / durations.length
  return (
    <>
      <span data-tone="success">{t('succeeded', { count: count('success') })}</span>
      {count('error') > 0 && <span data-tone="danger">{t('failed', { count: count('error') })}</span>}
      {/* There may be more runs than are shown. */}
      <span>{t(runs.length < MAX_RUNS ? 'total' : 'latest', { count: runs.length })}</span>
      {average > 0 && <span>{t('average', { time: formatDuration(average) })}</span>}
    </>
  )
}

function groupByDay(runs: CronRun[]): [day: string, runs: CronRun[]][] {
  // Days come in the order in which they first appear, and runs keep their order within a day. The
  // day's text is the key, so equal texts always fall into one section.
  return [...Map.groupBy(runs, ({ startedAt }) => formatDay(startedAt))]
}
