/*
 * Draws one run as a card that unfolds on a click. The icon and tone come from its status, the
 * times and the error from the helpers in `format.ts`. The head is built once and then put into a
 * button if there is more to see, or else into a plain box. What is unfolded holds the texts, the
 * ids and a button that hands the run's id to `openRunText`.
 */
import { ChevronDown, ChevronUp } from 'lucide-react'
import { memo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { CronRun } from '#shared/services/jobs.ts'
import { Button } from '../ui/Button.tsx'
import { durationOf, errorOf, formatDate, formatDuration } from './format.ts'
import { openRunText } from './RunTextDialog.tsx'
import { RUN_STATES } from './run-state.ts'

/**
 * Thanks to `memo`, a redrawn parent doesn't redraw this card as long as `run` is the same object
 * and `name` the same text.
 */
export const HistoryRunCard = memo(({ run, name }: { run: CronRun; name: string }) => {
  const { t } = useTranslation('jobs')
  const [isOpen, setOpen] = useState(false)
  const { status, startedAt, toolCallCount, outputSummary } = run
  const { Icon, tone } = RUN_STATES[status]
  const duration = durationOf(run)
  const error = errorOf(run)
  // The error goes before the summary in the one line of a closed card. A run that has both shows
  // both once it is open.
  const said = error ?? outputSummary
  // Tool calls alone are enough: a run with 3 calls and no text still opens, to offer its whole
  // text once it has ended.
  const hasMore = said !== undefined || toolCallCount > 0
  const Chevron = isOpen ? ChevronUp : ChevronDown
  const head = (
    <>
      <Icon aria-hidden className={status === 'running' ? 'ui-spinner' : undefined} />
      <b className="truncate" title={name}>
        {name}
      </b>
      <em>
        {t(`status.${status}`)}
        {hasMore && <Chevron aria-hidden />}
      </em>
      <span className="facts">
        <span>{formatDate(startedAt, 'exactTime')}</span>
        {duration !== undefined && <span>{formatDuration(duration)}</span>}
        <span>{t('tools', { count: toolCallCount })}</span>
      </span>
      {said && !isOpen && (
        <small className="truncate" data-failed={status === 'error' || undefined}>
          {said}
        </small>
      )}
    </>
  )
  return (
    <article className="run" data-tone={tone}>
      {hasMore ? (
        <button type="button" className="run-head" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {head}
        </button>
      ) : (
        <div className="run-head">{head}</div>
      )}
      {isOpen && (
        <div className="run-body">
          {error && <pre className="run-text">{error}</pre>}
          {outputSummary && <pre className="run-text">{outputSummary}</pre>}
          {(outputSummary || toolCallCount > 0) && status !== 'running' && (
            <Button
              size="sm"
              onClick={() => openRunText({ title: name, runId: run.id, folder: run.workingFolder })}
            >
              {t('wholeText')}
            </Button>
          )}
          <span className="facts">
            <span>Run ID: {run.id}</span>
            <span>Job ID: {run.jobId}</span>
          </span>
        </div>
      )}
    </article>
  )
})
