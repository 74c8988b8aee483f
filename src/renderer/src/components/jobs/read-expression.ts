/** The cron expressions that one plain sentence can say. */

export type Rhythm =
  | { every: 'minutes'; count: number }
  | { every: 'day' | 'weekday'; times: Time[] }
  /** From 0 for Sunday. */
  | { every: 'week'; days: number[]; times: Time[] }
  | { every: 'month'; day: number; times: Time[] }

type Time = [hour: number, minute: number]

/** Undefined for all other expressions: half of what one means is worse than nothing. */
export function readExpression(expr: string): Rhythm | undefined {
  const [minute = '', hour = '', day = '', month, weekday = '', ...more] = expr.trim().split(/\s+/)
  if (month !== '*' || more.length) return undefined
  const isDaily = day === '*' && weekday === '*'

  const step = Number(/^\*\/(\d+)$/.exec(minute)?.[1])
  // Minutes are counted anew from each full hour, so a step that doesn't fit into an hour is not always as long.
  if (isDaily && hour === '*' && 60 % step === 0) return { every: 'minutes', count: step }

  if (!/^\d+$/.test(minute) || !/^\d+(,\d+)*$/.test(hour)) return undefined
  const times = hour.split(',').map((each): Time => [Number(each), Number(minute)])
  if (isDaily) return { every: 'day', times }
  if (day === '*' && weekday === '1-5') return { every: 'weekday', times }
  if (day === '*' && /^[0-7](,[0-7])*$/.test(weekday))
    return { every: 'week', days: weekday.split(',').map((each) => Number(each) % 7), times }
  return weekday === '*' && /^\d+$/.test(day) ? { every: 'month', day: Number(day), times } : undefined
}
