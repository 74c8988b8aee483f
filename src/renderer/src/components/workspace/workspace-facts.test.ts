/*
 * Checks that ages and spans of time come out in the English words of the app, and that a plan's
 * text yields two lists, one shown, one sent.
 */
import type { TFunction } from 'i18next'
import { expect, test } from 'vitest'
import { extractPlanSummary, extractPlanSummaryItems } from '../../lib/agent/plans/plan-summary.ts'
import { enCommon } from '../../locales/en/common.ts'
import { fillText } from '../../locales/fill.ts'
import { describeAge, describeSpan } from './context/session-facts.ts'

const MINUTE = 60_000

const t = ((key: string, values: Record<string, unknown> = {}) =>
  fillText(enCommon.time[key.replace('time.', '') as 'justNow'], values)) as unknown as TFunction

// Units are cut, not rounded: 47 hours are one day, and 3,725,000 ms drop their last 5 seconds.
test.each([
  [(age: number) => describeAge(0, age, t), 59_000, 'just now'],
  [(age: number) => describeAge(0, age, t), 90 * MINUTE, '1h ago'],
  [(age: number) => describeAge(0, age, t), 47 * 60 * MINUTE, '1d ago'],
  [(span: number) => describeSpan(span, t), 3_725_000, '1h2m session'],
])('a time in words', (describe, ms, words) => expect(describe(ms)).toBe(words))

// Bullets win over numbered lines, and `**bold**` is no bullet. Numbers stay only for the reader.
test.each([
  ['bullets', 'Intro\n- a\n* b\n**bold**\n1. x', ['a', 'b'], ['a', 'b']],
  ['numbers', '1. x\n\n 2. y', ['1. x', '2. y'], ['x', 'y']],
])('a plan of %s, summed up for its reader and for the agent', (_name, content, shown, sent) => {
  const plan = { content, specJson: 'damaged' }
  expect([extractPlanSummary(plan), extractPlanSummaryItems(plan)]).toEqual([shown, sent])
})
