/*
 * Lays out the input of a call that schedules a job: its timing and badges on the first line, then
 * the name, the prompt and the agent where they are given. The schedule is first brought into one
 * shape, be it an object or a bare expression, so that the markup below can test each field by
 * itself.
 */
import { Bot, Clock } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { formatInterval } from '../../jobs/format.ts'
import { Badge } from '../../ui/Badge.tsx'
import { textOf } from './tool-input.ts'

/** When a job is to run, and what it is to do. */
export function ScheduleInput({ input }: { input: Record<string, unknown> }) {
  const { t } = useTranslation('chat')
  const { schedule, name, prompt, agentId, deleteAfterRun } = input
  // Models also give the cron expression alone. Arrays are left out, since they have methods called `at` and `every`.
  const {
    expr,
    every,
    at,
    tz,
    kind = 'cron',
  } = (
    typeof schedule === 'object' && !Array.isArray(schedule) ? (schedule ?? {}) : { expr: schedule }
  ) as Record<string, unknown>
  // A null schedule becomes `{}`, so just the `cron` badge stands for the timing. A bare "0 9 * *
  // *" shows as the expression beside that badge. For an ISO time in `at`, 19 characters reach to
  // the seconds.
  return (
    <div className="flex flex-col items-start gap-1">
      <div className="call-subject">
        <Clock />
        {expr ? <code>{textOf(expr)}</code> : null}
        {every ? (
          <code>{t('toolCall.scheduleEvery', { interval: formatInterval(Number(every)) })}</code>
        ) : null}
        {at ? <code>{textOf(at).slice(0, 19)}</code> : null}
        <Badge>
          {kind === 'at' || kind === 'every' || kind === 'cron'
            ? t(`toolCall.scheduleKind.${kind}`)
            : textOf(kind)}
        </Badge>
        {deleteAfterRun === true && <Badge>{t('toolCall.scheduleOnce')}</Badge>}
        {tz && tz !== 'UTC' ? <span>{textOf(tz)}</span> : null}
      </div>
      {name ? <p className="text-ink-faint">{textOf(name)}</p> : null}
      {prompt ? (
        <div className="call-subject">
          <Bot />
          <span className="max-w-65 truncate">{textOf(prompt).slice(0, 100)}</span>
        </div>
      ) : null}
      {agentId && agentId !== 'CronAgent' ? (
        <Badge>{t('toolCall.scheduleAgent', { name: textOf(agentId) })}</Badge>
      ) : null}
    </div>
  )
}
