/*
 * Draws a month as a grid of days with dots for due jobs, and below it the cards of the jobs due
 * on the chosen day. Days and months are passed around as timestamps of local midnight, so they
 * can be compared with plain equality. The shown month and the chosen day are separate state:
 * turning the page leaves the choice alone.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { CronJob } from '#shared/services/jobs.ts'
import { useCronStore } from '../../stores/job-store.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { CronJobCard } from './CronJobCard.tsx'
import { formatDate, startOfDay } from './format.ts'
import { useDueDays } from './use-due-days.ts'
import { useList } from './use-list.ts'

/**
 * Six full weeks. Five would not do for each month: one of 31 days that begins on a Saturday needs
 * 6 + 31 = 37 cells.
 */
const DAYS = 42
const MOST_DOTS = 3

/** A month with what is due on each day, and the jobs of the chosen one. */
export function CronCalendarView() {
  const { t } = useTranslation('jobs')
  const jobs = useCronStore((state) => state.jobs)
  const listed = useList(jobs)
  // Worked out anew on each render, so the mark for today moves on with the first render after
  // midnight. The chosen day does not follow.
  const today = startOfDay(Date.now())
  const [month, setMonth] = useState(() => startOfMonth(today))
  const [chosen, setChosen] = useState(today)
  const days = getCalendarDays(month)
  // Gives the due days under each job's id, and is undefined until they are known. The caption
  // leaves out its count until then.
  const due = useDueDays(days)
  // The day stays chosen when a month is shown that does not have it.
  const dueThen = useDueDays(days.includes(chosen) ? [] : [chosen, nextDay(chosen)])
  // Either lookup is enough, since the chosen day may lie in the month on screen or outside it.
  const isDueThen = ({ id }: CronJob) => due?.[id]?.includes(chosen) || dueThen?.[id]?.includes(chosen)
  const count = jobs.filter(isDueThen).length
  // The due days of all jobs in one list. A day that stands under two jobs is in it twice, which
  // makes the count for its cell 2.
  const counts = Object.values(due ?? {}).flat()
  return (
    <>
      <div className="month">
        <header>
          <IconButton
            size="sm"
            label={t('previousMonth')}
            icon={<ChevronLeft />}
            onClick={() => setMonth(startOfMonth(month, -1))}
          />
          <Button
            variant="ghost"
            size="sm"
            title={t('today')}
            onClick={() => {
              // Both are set, as the chosen day may be in another month than the one shown.
              setMonth(startOfMonth(today))
              setChosen(today)
            }}
          >
            {formatDate(month, 'month')}
          </Button>
          <IconButton
            size="sm"
            label={t('nextMonth')}
            icon={<ChevronRight />}
            onClick={() => setMonth(startOfMonth(month, 1))}
          />
        </header>
        <div>
          {days.slice(0, 7).map((day) => (
            <abbr key={day}>{formatDate(day, 'weekday')}</abbr>
          ))}
          {days.slice(0, DAYS).map((day) => {
            const count = counts.filter((dueDay) => dueDay === day).length
            return (
              <button
                key={day}
                type="button"
                data-outside={startOfMonth(day) !== month || undefined}
                aria-current={day === today ? 'date' : undefined}
                aria-pressed={day === chosen}
                aria-label={`${formatDate(day, 'longDay')}, ${t('dueJobs', { count })}`}
                onClick={() => setChosen(day)}
              >
                {new Date(day).getDate()}
                <Dots count={count} />
              </button>
            )
          })}
        </div>
      </div>
      <p className="jobs-caption">
        <b>{formatDate(chosen, 'longDay')}</b>
        {due && <>· {count ? t('dueJobs', { count }) : t('noneDue')}</>}
      </p>
      <div className="jobs">
        {listed.filter(isDueThen).map((job) => (
          <CronJobCard key={job.id} job={job} />
        ))}
      </div>
    </>
  )
}

function Dots({ count }: { count: number }) {
  // Three jobs give three dots, four give two dots and a plus, so the row never holds more than
  // three signs.
  const isMore = count > MOST_DOTS
  return (
    <span aria-hidden>
      {Array.from({ length: isMore ? MOST_DOTS - 1 : count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike
        <i key={index} />
      ))}
      {isMore && '+'}
    </span>
  )
}

const startOfMonth = (time: number, months = 0) => {
  const date = new Date(time)
  // Date carries a month that is out of range into the next or previous year: December has index
  // 11, and 11 + 1 gives January of the following year.
  return new Date(date.getFullYear(), date.getMonth() + months).getTime()
}

const nextDay = (day: number, days = 1) => {
  const date = new Date(day)
  // Counts in calendar days and not in steps of 24 hours. A day on which the clocks change has 23
  // or 25 hours, and a fixed step would miss midnight.
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days).getTime()
}

/** Six weeks from the Sunday before the month, and the end of the last day. */
function getCalendarDays(month: number): number[] {
  // Sunday is 0. For a month that begins on a Wednesday this is 3, so the first cell is three days
  // before the 1st, and the 1st is at index 3.
  const before = new Date(month).getDay()
  return Array.from({ length: DAYS + 1 }, (_, index) => nextDay(month, index - before))
}
