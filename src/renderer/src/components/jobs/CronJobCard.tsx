/*
 * Shows one scheduled job with its state, schedule, facts and the buttons that act on it. The job
 * itself comes as a prop, while live progress and step logs are read from the job store by id.
 * Whether the job runs is decided once in the card and steers the rest: the state dot, the start
 * or stop button, the progress line and the place of the log. Actions go out through helper
 * functions, and the card changes when the store does.
 */
import {
  Bot,
  CalendarClock,
  ChevronDown,
  ChevronUp,
  CircleStop,
  LoaderCircle,
  Play,
  Repeat,
  Timer,
  Trash2,
} from 'lucide-react'
import { memo, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { CronJob } from '#shared/services/jobs.ts'
import { useNow } from '../../hooks/use-now.ts'
import { runJobNow } from '../../lib/jobs/run-job-now.ts'
import { withValue } from '../../locales/combine.ts'
import { nameBot } from '../../stores/bot-store.ts'
import { useCronStore } from '../../stores/job-store.ts'
import { nameChat } from '../bots/name-chat.ts'
import { BotIcon } from '../bots/PluginIcon.tsx'
import { Badge } from '../ui/Badge.tsx'
import { Button, IconButton } from '../ui/Button.tsx'
import { focusSameButton } from '../ui/focus-same-button.ts'
import { Progress } from '../ui/Progress.tsx'
import { StatusDot } from '../ui/StatusDot.tsx'
import { Switch } from '../ui/Switch.tsx'
import { AgentLogPanel } from './AgentLogPanel.tsx'
import { formatDuration, formatMissed, formatRelative, nameStep, scheduleLabel } from './format.ts'
import { deleteJob, stopJob, toggleJob } from './job-actions.ts'
import { RecentRuns } from './RecentRuns.tsx'
import { scheduleInWords } from './schedule-words.ts'

const KIND_ICONS = { at: CalendarClock, every: Repeat, cron: Timer }
/**
 * Cuts only the title taken from the prompt. A name is kept whole, and the full prompt stands
 * further down in the card.
 */
const LONGEST_TITLE = 60

/**
 * With memo, a change to one job does not redraw the other cards, as long as their job objects
 * stay the same.
 */
export const CronJobCard = memo(({ job }: { job: CronJob }) => {
  const { t } = useTranslation('jobs')
  const { id, name, prompt, schedule, enabled, missedAt } = job
  // Either sign is enough: the flag on the job, or an entry among the executions. The selector
  // gives a plain value, so progress within an execution does not redraw the whole card.
  const isRunning = useCronStore((state) => job.executing || state.executions[id] !== undefined)
  const [isOpen, setOpen] = useState(false)
  const toggle = () => {
    // Loads the runs on opening only. The state still holds the old value here, so false means
    // that the card is about to open.
    if (!isOpen) void useCronStore.getState().loadRuns(id)
    setOpen(!isOpen)
  }
  const hasFailed = job.lastStatus === 'error'
  // The first match wins. A job that is turned off but failed last shows as failed, and one that
  // is enabled but not scheduled shows as off.
  const state = isRunning ? 'running' : hasFailed ? 'failed' : enabled && job.scheduled ? 'on' : 'off'
  const KindIcon = KIND_ICONS[schedule.kind]
  const title = name || prompt.slice(0, LONGEST_TITLE)
  return (
    <article
      className="job"
      aria-label={title}
      data-running={isRunning || undefined}
      data-off={!enabled || undefined}
    >
      {isRunning && <Progress label={t('state.running')} value={null} tone="info" />}
      <StatusDot status={DOTS[state]} label={t(`state.${state}`)} />
      <b className="truncate" title={title}>
        {title}
      </b>
      <span className="job-end">
        <RunButton jobId={id} title={title} isRunning={isRunning} />
        <IconButton
          size="sm"
          className="under-pointer"
          label={withValue(t('remove'), title)}
          icon={<Trash2 />}
          onClick={({ currentTarget }) => {
            // Comes before the deletion, while this button is still in the document. Once the job
            // is gone, the card goes with it.
            focusSameButton(currentTarget)
            void deleteJob(id)
          }}
        />
        <Switch
          aria-label={withValue(title, t('isOn'))}
          checked={enabled}
          onCheckedChange={(on) => void toggleJob(id, on)}
        />
        <IconButton
          size="sm"
          label={withValue(t('more'), title)}
          aria-expanded={isOpen}
          icon={isOpen ? <ChevronUp /> : <ChevronDown />}
          onClick={toggle}
        />
      </span>
      <p className="job-when">
        <Badge>
          <KindIcon aria-hidden /> {t(`kind.${schedule.kind}`)}
        </Badge>
        <code>{scheduleLabel(schedule)}</code>
        {schedule.kind === 'cron' && <span>{scheduleInWords(schedule)}</span>}
        {enabled && job.deleteAfterRun && <span>{t('deletedAfterRun')}</span>}
      </p>
      {missedAt !== undefined && !isRunning && (
        <p className="job-missed">
          {t('missed', { time: formatMissed(missedAt) })}
          <Button size="sm" icon={<Play />} onClick={() => runJobNow(id)}>
            {t('runNow')}
          </Button>
        </p>
      )}
      {prompt && <p className="job-what">{prompt}</p>}
      <JobFacts job={job} />
      {isRunning && <JobProgress jobId={id} />}
      {isRunning && <AgentLogPanel jobId={id} />}
      {isOpen && <RecentRuns jobId={id} />}
      {isOpen && !isRunning && <AgentLogPanel jobId={id} />}
    </article>
  )
})

const DOTS = { running: 'running', failed: 'error', on: 'completed', off: 'unknown' } as const

/** For this long after a job has ended, a click does not begin it again: it may have been meant to stop the job. */
const LATE_MS = 800

/** One button for starting and stopping, so that it keeps the focus. */
function RunButton({ jobId, title, isRunning }: { jobId: string; title: string; isRunning: boolean }) {
  const { t } = useTranslation('jobs')
  const [isPending, setPending] = useState(false)
  // Minus infinity lets the first click through, as the time since the last end is then infinite.
  const endedAt = useRef(Number.NEGATIVE_INFINITY)
  useEffect(() => {
    if (!isRunning) return
    // React runs this cleanup when isRunning turns false, which makes it the moment the job ended.
    // It also runs when the button goes away.
    return () => {
      endedAt.current = performance.now()
    }
  }, [isRunning])
  const run = async () => {
    // If the job ended at 5000, a click at 5600 is dropped, as 600 is below 800, and one at 5900
    // starts the job. The clock of performance.now does not jump when the system time is set.
    if (performance.now() - endedAt.current < LATE_MS) return
    setPending(true)
    try {
      await runJobNow(jobId)
    } finally {
      // In finally, so that a start that fails does not leave the button busy.
      setPending(false)
    }
  }
  return (
    <IconButton
      size="sm"
      {...(isRunning ? { variant: 'stop' } : { className: 'under-pointer', busy: isPending })}
      label={withValue(t(isRunning ? 'stop' : 'runNow'), title)}
      icon={isRunning ? <CircleStop /> : <Play />}
      onClick={() => (isRunning ? stopJob(jobId) : run())}
    />
  )
}

function JobFacts({ job }: { job: CronJob }) {
  const { t } = useTranslation('jobs')
  const { agentId, fireCount, lastFiredAt, lastStatus, deliveryMode } = job
  // The 0 only keeps the call valid for a job that has never fired. The text made from it is not
  // shown then.
  const last = t('last', { time: formatRelative(lastFiredAt ?? 0) })
  // A status of running is no outcome yet, so the time then stands without a result.
  const hasEnded = lastStatus !== undefined && lastStatus !== 'running'
  return (
    <p className="job-facts">
      {agentId && agentId !== 'CronAgent' && (
        <span>
          <Bot aria-hidden /> {agentId}
        </span>
      )}
      {job.madeBy === 'chat' && (
        <span title={t('ofChat')}>
          <BotIcon id={job.pluginId} size={14} /> {nameBot(job.pluginId)} →{' '}
          {nameChat(job.pluginId, job.pluginChatId)}
        </span>
      )}
      <span>{t('ran', { count: fireCount })}</span>
      {lastFiredAt && (
        <span className={lastStatus === 'error' ? 'text-danger' : undefined}>
          {hasEnded ? withValue(last, t(`status.${lastStatus}`)) : last}
        </span>
      )}
      {deliveryMode && deliveryMode !== 'desktop' && <span>{t('resultTo', { mode: deliveryMode })}</span>}
    </p>
  )
}

function JobProgress({ jobId }: { jobId: string }) {
  const { t } = useTranslation('jobs')
  // May be undefined although the card counts the job as running, because the flag on the job is
  // enough for that. Only the label and the spinner show then.
  const execution = useCronStore((state) => state.executions[jobId])
  const now = useNow(execution !== undefined)
  const { startedAt, progress } = execution ?? {}
  return (
    <p className="job-now">
      <LoaderCircle aria-hidden className="ui-spinner" />
      {t('state.running')}
      <span className="facts">
        {startedAt !== undefined && <span>{formatDuration(Math.max(0, now - startedAt))}</span>}
        {progress && <span>{t('toolCalls', { count: progress.toolCalls })}</span>}
        {progress && <span className="truncate">{nameStep(progress.currentStep)}</span>}
      </span>
    </p>
  )
}
