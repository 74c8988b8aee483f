import { Clock, Info, Plus } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useCronStore } from '../../stores/job-store.ts'
import { EmptyState } from '../ui/EmptyState.tsx'
import { CronJobCard } from './CronJobCard.tsx'
import { useList } from './use-list.ts'

/** A ledger, newest first; those that are off stand at the end. */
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
    // Asked when the focus has arrived where it goes.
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

/** In Chinese the tool is named. */
const markTool = (text: string) =>
  text.split(/(CronAdd)/).map((part) => (part === 'CronAdd' ? <code key={part}>{part}</code> : part))
