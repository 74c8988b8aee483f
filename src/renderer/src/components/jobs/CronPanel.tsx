/*
 * Holds the three views of the scheduled jobs and the bar that switches between them. Jobs and
 * runs are loaded into the shared store when the panel mounts and again on refresh, and the views
 * read them from there, so nothing is handed down as props.
 */
import { CalendarDays, Clock, History, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { MAX_RUNS, useCronStore } from '../../stores/job-store.ts'
import { IconButton } from '../ui/Button.tsx'
import { SegmentedControl } from '../ui/RadioGroup.tsx'
import { CronCalendarView } from './CronCalendarView.tsx'
import { CronHistoryView } from './CronHistoryView.tsx'
import { JobList } from './JobList.tsx'
import './jobs.css'

/**
 * The keys are also the values of the switch, and the View type follows from them. A new view
 * needs an entry here and an option in the bar.
 */
const VIEWS = { tasks: JobList, history: CronHistoryView, calendar: CronCalendarView }
type View = keyof typeof VIEWS

/** All scheduled jobs, whichever conversation they were made in. */
export function CronPanel() {
  const { t } = useTranslation(['jobs', 'common'])
  const [view, setView] = useState<View>('tasks')
  // These selectors return numbers, so the panel is redrawn when a count changes and not at each
  // change to a job.
  const jobs = useCronStore((state) => state.jobs.length)
  const active = useCronStore((state) => state.jobs.filter(({ enabled }) => enabled).length)
  const runs = useCronStore((state) => Math.min(state.runs.length, MAX_RUNS))
  // Another view is another component, so switching discards the state of the last one, such as
  // its filter or chosen day.
  const Shown = VIEWS[view]
  // The void operator makes the effect return undefined. React would take a returned promise for a
  // cleanup function.
  useEffect(() => void loadAll(), [])
  return (
    <div className="jobs-panel">
      <div className="jobs-bar">
        <SegmentedControl
          aria-label={t('view')}
          value={view}
          onValueChange={setView}
          options={[
            { value: 'tasks', label: t('views.tasks'), icon: <Clock />, count: jobs },
            { value: 'history', label: t('views.history'), icon: <History />, count: runs },
            { value: 'calendar', label: t('views.calendar'), icon: <CalendarDays /> },
          ]}
        />
        {view === 'tasks' && active > 0 && <span className="jobs-on">{t('on', { count: active })}</span>}
        <RefreshButton />
      </div>
      <Shown />
    </div>
  )
}

async function loadAll(): Promise<void> {
  const { loadJobs, loadRuns } = useCronStore.getState()
  // Both requests go out together, so the refresh icon turns until the slower one is done.
  await Promise.all([loadJobs(), loadRuns()])
}

function RefreshButton() {
  const { t } = useTranslation('common')
  const [isLoading, setLoading] = useState(false)
  const refresh = async () => {
    setLoading(true)
    await loadAll()
    setLoading(false)
  }
  return (
    <IconButton
      size="sm"
      label={t('action.refresh')}
      icon={<RefreshCw className={isLoading ? 'ui-spinner' : undefined} />}
      onClick={refresh}
    />
  )
}
