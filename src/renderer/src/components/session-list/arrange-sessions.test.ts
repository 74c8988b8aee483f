/*
 * Checks how conversations are grouped by age, and how a filter finds them by title, shown mode or
 * a place in their messages. The expected arrays fix the order of the results too.
 */
import { expect, test } from 'vitest'
import { openPage } from '#tests/support/page-modules.ts'
import { newSession } from '../../stores/chat/session.ts'
import { groupSessions } from './arrange-sessions.ts'

// The page must stand before the search module loads, hence the dynamic import: a static one would
// run ahead of this call.
openPage('http://localhost/')
const { searchSessions } = await import('./search-sessions.ts')

const session = (id: string, fields: object = {}) => ({ ...newSession('chat', {}), id, title: id, ...fields })

test('days are counted back from midnight, and bots come last', () => {
  const now = new Date(2026, 5, 15, 13)
  const midnight = new Date(2026, 5, 15).getTime()
  const day = 86_400_000
  // Milliseconds before today's midnight. The negative `future` is tomorrow's midnight and still
  // counts as today, 1 is already yesterday, and exactly 30 days is the last moment of
  // `thisMonth`.
  const ages: Record<string, number> = {
    future: -day,
    midnight: 0,
    before: 1,
    week: 7 * day,
    month: 30 * day,
    older: 30 * day + 1,
  }
  const sessions = Object.entries(ages).map(([id, age]) => session(id, { createdAt: midnight - age }))
  const others = [
    session('pinned', { createdAt: midnight - 10 * day, pinned: true }),
    session('bot', { createdAt: midnight, pluginId: 'bot' }),
  ]
  const groups = groupSessions([...sessions, ...others], now)
  expect(groups.map(({ label, sessions }) => [label, ...sessions.map(({ id }) => id)])).toEqual([
    ['today', 'future', 'midnight'],
    ['yesterday', 'before'],
    ['thisWeek', 'week'],
    ['thisMonth', 'pinned', 'month'],
    ['older', 'older'],
    ['pluginSessions', 'bot'],
  ])
})

test('a place in the messages is shown where neither title nor mode fits', () => {
  const sessions = [session('Boats'), session('x'), session('y'), session('boat', { mode: 'code' })]
  const places = new Map([
    ['Boats', 'My boat'],
    ['x', 'Your boat'],
  ])
  // "Boats" has a place too, but its title fits, so none is given. "y" fits nowhere and is left
  // out.
  expect([...searchSessions(sessions, ' BOAT ', places)]).toEqual([
    ['Boats', undefined],
    ['x', 'Your boat'],
    ['boat', undefined],
  ])
})

test('a mode is found by the name that the list shows, and not by what it is called inside', () => {
  const sessions = [session('x', { mode: 'tavrin' }), session('y')]
  const find = (filter: string) => [...searchSessions(sessions, filter, new Map()).keys()]
  expect([find('创作'), find('tavrin')]).toEqual([['x'], []])
})
