/*
 * Checks `readExpression` with a table of cron expressions: first those that become a rhythm, then
 * those that must give undefined.
 */
import { expect, test } from 'vitest'
import { type Rhythm, readExpression } from './read-expression.ts'

test.each<[expr: string, rhythm: Rhythm | undefined]>([
  ['0 8 * * *', { every: 'day', times: [[8, 0]] }],
  [
    '30 8,18 * * 1-5',
    {
      every: 'weekday',
      times: [
        [8, 30],
        [18, 30],
      ],
    },
  ],
  ['0 9 * * 1,7', { every: 'week', days: [1, 0], times: [[9, 0]] }],
  ['0 9 1 * *', { every: 'month', day: 1, times: [[9, 0]] }],
  ['*/15 * * * *', { every: 'minutes', count: 15 }],
  ['*/7 * * * *', undefined],
  ['*/15 8-18 * * *', undefined],
  ['* 8 * * *', undefined],
  ['0 9 1 * 1', undefined],
  ['0 9 1 1 *', undefined],
  ['30 0 9 * * *', undefined],
  ['@daily', undefined],
])('"%s" means %j', (expr, rhythm) => expect(readExpression(expr)).toEqual(rhythm))
