/*
 * Drives the team store through events and checks which team is on screen, which are at work and
 * which have ended. One application and one store serve all tests, so what a test leaves behind
 * reaches the next one. The store's module is imported only after the application has started, and
 * `beginPage` follows that import. The last test then loads the module a second time, to see what
 * a new store takes over from the old one.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { beginPage, pageEvents, startApplicationForPage } from '#tests/support/page-modules.ts'
import type { TeamEvent, TeamMember, TeamTask } from './team/teams.ts'

let app: Application
let store: typeof import('./team-store.ts').useTeamStore
let listTeamsAtWork: typeof import('./team-store.ts').listTeamsAtWork

beforeAll(async () => {
  app = await startApplicationForPage()
  ;({ useTeamStore: store, listTeamsAtWork } = await import('./team-store.ts'))
  await beginPage()
})
// Empties only these two sessions, finished teams included. A test that uses another session id
// has to clear it itself.
beforeEach(() => {
  for (const session of ['one', 'two']) store.getState().clearSessionTeam(session)
})
afterAll(() => app.close())

/** A `TeamEvent` without the session that it belongs to. */
type Event = TeamEvent extends infer Each ? (Each extends TeamEvent ? Omit<Each, 'sessionId'> : never) : never

/**
 * Applies the events in the order given, each to the state that the one before it left.
 */
const emit = (sessionId: string, ...events: Event[]) => {
  for (const event of events) store.getState().handleTeamEvent({ ...event, sessionId } as TeamEvent)
}
const start = (teamName: string): Event => ({ type: 'team_start', teamName, description: '' })
/**
 * An idle member counts as at work, since only "stopped" does not.
 */
const member = (id: string, name: string): TeamMember => ({
  id,
  name,
  model: 'default',
  status: 'idle',
  currentTaskId: null,
  iteration: 0,
  toolCalls: [],
  streamingText: '',
  startedAt: 1,
  completedAt: null,
})
const task = (id: string): TeamTask => ({
  id,
  subject: id,
  description: '',
  status: 'pending',
  owner: null,
  dependsOn: [],
})
const shownTeam = () => store.getState().activeTeam?.name

test('each session has its own team, and the one on screen follows the session', () => {
  emit('one', start('reviewers'))
  emit('two', start('writers'), { type: 'team_task_add', task: task('draft') })
  emit('one', { type: 'team_member_add', member: member('m', 'Ann') })
  // No session has been switched to yet, so the team that started last is shown, even though the
  // other one changed after it.
  expect(shownTeam()).toBe('writers')
  // The writers have no members, so they are not listed, though their team has not ended.
  expect(listTeamsAtWork(store.getState()).map(({ name }) => name)).toEqual(['reviewers'])

  store.getState().switchTeamSession('one')
  expect(store.getState().activeTeam).toMatchObject({
    name: 'reviewers',
    tasks: [],
    members: [{ name: 'Ann' }],
  })
  expect(store.getState().getSessionTeam('two')).toMatchObject({ name: 'writers', members: [] })

  // A new team takes the place of its session's earlier one, whose work stays known.
  emit('one', start('testers'), { type: 'team_end' }, { type: 'team_end' })
  // The start moves the reviewers to the history and the first end adds the testers. The second
  // end finds no team and adds nothing.
  expect(store.getState().teamHistory.map(({ name }) => name)).toEqual(['reviewers', 'testers'])
  // Session "one" is still the chosen one but has no team left, so the remaining team is shown.
  expect(shownTeam()).toBe('writers')
  store.getState().clearSessionTeam('one')
  expect(store.getState()).toMatchObject({ teamHistory: [], activeTeam: { name: 'writers' } })
})

test('names and ids stay unique, and a finished task is not opened again', () => {
  emit(
    'one',
    start('reviewers'),
    { type: 'team_member_add', member: member('m1', 'Ann') },
    { type: 'team_member_add', member: member('m2', 'Ann') },
    { type: 'team_member_add', member: member('m1', 'Ben') },
    { type: 'team_member_update', memberId: 'unknown', patch: { status: 'working' } },
    { type: 'team_task_add', task: task('t') },
    { type: 'team_task_add', task: { ...task('t'), subject: 'again' } },
    { type: 'team_task_update', taskId: 't', patch: { status: 'completed', owner: 'Ann' } },
    { type: 'team_task_update', taskId: 't', patch: { status: 'in_progress', owner: 'Ben' } },
    { type: 'team_task_update', taskId: 't', patch: { report: 'Done.' } },
  )
  // The second Ann is refused for her name, Ben for his id. The patch that would reopen the task
  // is dropped whole, so its owner stays Ann too, while the later patch without a status still
  // adds the report.
  expect(store.getState().getSessionTeam('one')).toMatchObject({
    members: [member('m1', 'Ann')],
    tasks: [{ ...task('t'), status: 'completed', owner: 'Ann', report: 'Done.' }],
  })
})

test('a conversation that is taken back has its teams again, and nobody at work', () => {
  emit('kept', start('first'), { type: 'team_end' }, start('second'))
  emit('kept', { type: 'team_member_add', member: member('k', 'Kim') })
  const { getSessionTeam, keepSessionTeams, clearSessionTeam, teamHistory } = store.getState()
  const team = getSessionTeam('kept')
  // Has to come before the clearing, because the teams are collected at this call and not when
  // `bringBack` runs.
  const bringBack = keepSessionTeams('kept')
  clearSessionTeam('kept')
  expect(getSessionTeam('kept')).toBe(null)
  bringBack()
  expect(getSessionTeam('kept')).toMatchObject({ ...team, members: [{ name: 'Kim', status: 'stopped' }] })
  expect(store.getState().teamHistory).toEqual(teamHistory)
  // `beforeEach` does not know this session, and its team would otherwise turn up among the
  // background teams of the next test.
  clearSessionTeam('kept')
})

test('a team comes back after a restart with its members at rest, and without the bulk of what tools answered', async () => {
  const toolCall = {
    id: 'c',
    name: 'Read',
    input: {},
    status: 'completed' as const,
    output: 'x'.repeat(20_000),
  }
  emit('one', start('reviewers'), { type: 'team_member_add', member: member('m', 'Ann') })
  emit('one', { type: 'team_member_update', memberId: 'm', patch: { toolCalls: [toolCall] } })
  emit('two', start('writers'))
  const teams = [store.getState().getSessionTeam('one'), store.getState().getSessionTeam('two')]
  // The output is shortened as the event is applied, so the team in memory already equals what is
  // stored.
  expect(teams[0]?.members[0]?.toolCalls[0]?.output).toContain('... [truncated, 20000 chars total]')

  // The page closes before the next write is due.
  pageEvents.dispatchEvent(new Event('pagehide'))
  // Makes the next import run the module again, which gives a new store with no teams, as after a
  // reload.
  vi.resetModules()
  const { useTeamStore: reopened } = await import('./team-store.ts')
  // The session is chosen while the store is still empty. Merging the stored teams keeps that
  // choice, and the switch is then repeated with them in place.
  reopened.getState().switchTeamSession('one')
  await beginPage()
  const members = [{ name: 'Ann', status: 'stopped', toolCalls: teams[0]?.members[0]?.toolCalls }]
  // Interrupted sessions are worked out before the members are put to rest. Session "two" is
  // missing because its team had no members.
  expect(reopened.getState()).toMatchObject({
    activeTeam: { ...teams[0], members },
    backgroundTeams: [teams[1]],
    interruptedSessions: ['one'],
  })
})
