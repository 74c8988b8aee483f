/** What a schedule means, for those who read no cron expressions and could not see that one is not what they asked for. */
import type { CronSchedule } from '#shared/services/jobs.ts'
import { ownTimeZone } from '../../lib/tools/job-schedule.ts'
import { texts } from '../../locales/texts.ts'
import { formatDate } from './format.ts'
import { type Rhythm, readExpression } from './read-expression.ts'

/** Says a schedule in one sentence. Undefined if that takes more than one. */
export function scheduleInWords({ kind, at, every, expr = '', tz }: CronSchedule): string | undefined {
  if (kind === 'at' && typeof at === 'number')
    return texts.t('once', { ns: 'jobs', time: formatDate(at, 'dateAndTime') })
  if (kind === 'every' && every) return periodInWords(every)
  if (kind !== 'cron') return undefined
  const rhythm = readExpression(expr)
  // The zone is named when it is another one, since "at 8" is read as the reader's own 8.
  const zone =
    tz && tz !== ownTimeZone() && rhythm?.every !== 'minutes' && texts.t('zone', { ns: 'jobs', zone: tz })
  return [rhythm && rhythmInWords(rhythm), zone].filter(Boolean).join(', ') || undefined
}

const PERIODS = [
  ['days', 86_400_000],
  ['hours', 3_600_000],
  ['minutes', 60_000],
  ['seconds', 1000],
] as const

function periodInWords(every: number): string {
  const [unit, length] = PERIODS.find(([, length]) => every % length === 0) ?? ['seconds', 1000]
  return texts.t(`rhythm.${unit}`, { ns: 'jobs', count: every / length })
}

function rhythmInWords(rhythm: Rhythm): string {
  if (rhythm.every === 'minutes') return texts.t('rhythm.minutes', { ns: 'jobs', count: rhythm.count })
  const time = join(
    rhythm.times.map(([hour, minute]) => formatDate(new Date(2023, 0, 1, hour, minute), 'time')),
  )
  const days = rhythm.every === 'week' ? join(rhythm.days.map(nameWeekday)) : ''
  const day = rhythm.every === 'month' ? rhythm.day : ''
  return texts.t(`rhythm.${rhythm.every}`, { ns: 'jobs', time, days, day })
}

const join = (parts: string[]) => new Intl.ListFormat(texts.language).format(parts)

/** The first of January 2023 was a Sunday. */
const nameWeekday = (day: number) =>
  new Intl.DateTimeFormat(texts.language, { weekday: 'short' }).format(new Date(2023, 0, 1 + day))
