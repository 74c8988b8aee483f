import { Clock, Info, Plus } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useCronStore } from '../../stores/job-store.ts'
import { EmptyState } from '../ui/EmptyState.tsx'
import { CronJobCard } from './CronJobCard.tsx'
import { useList } from './use-list.ts'

/** A ledger, newest first; those that are off stand at the end. */
export function JobList() {
  const { t } = useTranslation('jobs')
  const jobs = useList(useCronStore((state) => state.jobs))
  const paused = jobs.filter(({ enabled }) => !enabled)
  if (!jobs.length)
    return <EmptyState icon={<Clock />} title={t('noJobs')} description={markTool(t('noJobsDesc'))} />
  return (
    <div className="jobs">
      {jobs.map((job) => job.enabled && <CronJobCard key={job.id} job={job} />)}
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

/** In Chinese the tool is named. */
const markTool = (text: string) =>
  text.split(/(CronAdd)/).map((part) => (part === 'CronAdd' ? <code key={part}>{part}</code> : part))
