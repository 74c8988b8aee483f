import { Clock, Info, Plus } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useCronStore } from '../../stores/job-store.ts'
import { EmptyState } from '../ui/EmptyState.tsx'
import { CronJobCard } from './CronJobCard.tsx'
import { useList } from './use-list.ts'

/** All scheduled jobs, newest first; those that are switched off come last. */
export function JobList() {
  const { t } = useTranslation('jobs')
  const jobs = useList(useCronStore((state) => state.jobs))
  const { isPaused, ...handlers } = usePlaces()
  const paused = jobs.filter(isPaused)
  if (!jobs.length)
    return <EmptyState icon={<Clock />} title={t('noJobs')} description={markTool(t('noJobsDesc'))} />
  return (
    <div className="jobs" {...handlers}>
      {jobs.map((job) => !isPaused(job) && <CronJobCard key={job.id} job={job} />)}
      {paused.length > 0 && <h3>{t('paused')}</h3>}
      {paused.map((job) => (
        <CronJobCard key={job.id} job={job} />
      ))}
      <div className="jobs-hint">
        <p>
          <Plus aria-hidden /> <span>{markTool(t('hintNew'))}</span>
        </p>
        <p>
          <Info aria-hidden /> <span>{t('hintKinds')}</span>
        </p>
      </div>
    </div>
  )
}

/**
 * A job that is turned on or off stays where it is until its user has left the list: else the next click would meet
 * another one, and the keyboard would be thrown out.
 */
function usePlaces() {
  const [held, setHeld] = useState<Map<string, boolean>>()
  const hold = () => {
    const { jobs } = useCronStore.getState()
    setHeld((before) => before ?? new Map(jobs.map(({ id, enabled }) => [id, enabled])))
  }
  const letGo = ({ currentTarget }: { currentTarget: HTMLElement }) => {
    // While `blur` is handled, the next element does not have the focus yet, so this looks with the next frame.
    requestAnimationFrame(() => {
      if (!currentTarget.matches(':hover, :focus-within')) setHeld(undefined)
    })
  }
  return {
    isPaused: ({ id, enabled }: { id: string; enabled: boolean }) => !(held?.get(id) ?? enabled),
    onPointerEnter: hold,
    onFocus: hold,
    onPointerLeave: letGo,
    onBlur: letGo,
  }
}

/** Shows the tool `CronAdd`, which the Chinese texts name, as code. */
const markTool = (text: string) =>
  text.split(/(CronAdd)/).map((part) => (part === 'CronAdd' ? <code key={part}>{part}</code> : part))
