/*
 * Checks the context text that accompanies a user's message, using the real stores of a started
 * application. The first test changes tasks, plan, files, settings and team step by step and
 * compares the whole text after each change; the second puts such a text into a list of messages.
 * Both share one session made in the setup, and what a step leaves in the stores is still there
 * for the next, so the order of the steps matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import type { UnifiedMessage } from '../../../base/api/messages.ts'

let app: Application
let context: typeof import('./dynamic-context.ts')
let sessionId: string
/**
 * Holds the state as it was when the stores were opened. The tests use only its actions, since
 * values read from it would not follow later changes.
 */
let stores: Awaited<ReturnType<typeof openStores>>

async function openStores() {
  return {
    chat: (await import('../../../stores/chat-store.ts')).useChatStore.getState(),
    plans: (await import('../../../stores/plan-store.ts')).usePlanStore.getState(),
    settings: (await import('../../../stores/settings-store.ts')).useSettingsStore.getState(),
    tasks: (await import('../../../stores/task-store.ts')).useTaskStore.getState(),
    teams: (await import('../../../stores/team-store.ts')).useTeamStore.getState(),
    ui: (await import('../../../stores/ui-store.ts')).useUIStore.getState(),
  }
}

beforeAll(async () => {
  // The application has to run before the modules under test and the stores are loaded, hence the
  // dynamic imports instead of ones at the top.
  app = await startApplicationForPage()
  context = await import('./dynamic-context.ts')
  stores = await openStores()
  sessionId = stores.chat.createSession('tavrin')
})
afterAll(() => app.close())

/** The context without the date, which is always there. */
function readContext() {
  // The pattern also checks the frame and the form of the date. If the text doesn't match, the
  // result is undefined and the comparison in the test fails. The s flag lets the group span
  // several lines.
  const [, lines] =
    context
      .buildDynamicContext({ sessionId })
      .match(
        /^<system-reminder>\nCurrent Context:\n- Today's Date: \d{4}-\d\d-\d\d \(\w+, \w+ \d+, \d{4}\)\n(.*)\n?<\/system-reminder>$/s,
      ) ?? []
  return lines?.trimEnd()
}

const FOOTER =
  'Note: If the user request is complex (3+ steps or multiple files), create tasks using TaskCreate first.'

test('the context tells what there is to go on with', () => {
  expect(readContext()).toBe(FOOTER)

  const { tasks, plans, ui, chat, settings, teams } = stores
  const task = { id: 't1', sessionId, subject: 'Test', description: '', owner: null }
  tasks.addTask({ ...task, status: 'pending' })
  // Eight entries, one of them blank: seven remain once it is dropped, and only the first six are
  // shown, so "7" must not appear below.
  const summary = ['1', ' ', '2', '3', '4', '5', '6', '7']
  const plan = plans.createPlan(sessionId, 'Search', {
    status: 'approved',
    specJson: JSON.stringify({ summary }),
  })
  chat.setWorkingFolder(sessionId, '/home/u/proj/')
  // The first path lies in the working folder and is shown relative to it. The second merely
  // begins with the same letters, "/home/u/proj", and has to stay whole.
  ui.setSelectedFiles(['/home/u/proj/src/notes.md', '/home/u/project2/x'])
  settings.updateSettings({ webSearchEnabled: true })
  expect(readContext()).toBe(`- Task List: 1 tasks (1 pending, 0 in_progress, 0 completed)
  Reminder: If this message is about them, keep their status up to date with TaskUpdate
- Plan: "Search" (status: approved)
  Summary:
  - 1
  - 2
  - 3
  - 4
  - 5
  - 6
  Reminder: The user has approved this plan. Begin with it only when asked to.
- Selected Files: 2 files
  - src/notes.md
  - /home/u/project2/x
  Guidance: Web search is enabled. Actively use the WebSearch tool for latest information, documentation, code examples, and external references. If the user explicitly asks to search online, verify external facts, or check latest updates, you MUST call WebSearch at least once before giving the final answer.`)

  settings.updateSettings({ webSearchEnabled: false })
  ui.setSelectedFiles([])
  tasks.updateTask('t1', { status: 'completed' })
  // The broken JSON yields no saved summary, so the points come from the text. Bullets win over
  // numbers, which leaves out "1. x", and the indented "* y" counts because lines are trimmed
  // first.
  plans.updatePlan(plan.id, { status: 'drafting', specJson: '{broken', content: '# Plan\n1. x\n * y\n- z' })
  expect(readContext()).toBe(`- Task List: 1 tasks (0 pending, 0 in_progress, 1 completed)
- Plan: "Search" (status: drafting)
  Summary:
  - y
  - z`)

  // A plan that is being implemented is no longer listed here, unlike an approved or a drafted
  // one.
  plans.startImplementing(plan.id)
  expect(readContext()).toBe('- Task List: 1 tasks (0 pending, 0 in_progress, 1 completed)')

  // The board of a team takes the place of the session's own list, also while it is empty.
  plans.deletePlan(plan.id)
  teams.handleTeamEvent({ type: 'team_start', sessionId, teamName: 'Team', description: '' })
  // The completed task still belongs to the session, yet its line is gone and the advice to create
  // tasks is back.
  expect(readContext()).toBe(FOOTER)
  const member = { id: 'm1', name: 'ann', model: 'default', currentTaskId: null, iteration: 0, toolCalls: [] }
  const times = { streamingText: '', startedAt: 0, completedAt: null }
  teams.handleTeamEvent({
    type: 'team_member_add',
    sessionId,
    member: { ...member, ...times, status: 'working' },
  })
  // A teammate at work adds nothing; the notice about the team comes only after the last one has
  // stopped.
  expect(readContext()).toBe(FOOTER)
  teams.handleTeamEvent({
    type: 'team_member_update',
    sessionId,
    memberId: 'm1',
    patch: { status: 'stopped' },
  })
  expect(readContext()).toBe(
    `- Team "Team": no teammate is at work any more. Wait for no report; TeamStatus has those that came.\n${FOOTER}`,
  )

  // Once the user has ended the team, the context of the next message says so, and only of that one.
  teams.handleTeamEvent({ type: 'team_end', sessionId })
  // The id doubles as the text, so the cut-off below can name its message by what it says.
  const says = (id: string, role: 'user' | 'assistant') => ({ id, role, content: id, createdAt: 0 })
  chat.addMessage(sessionId, says('They are at it', 'assistant'))
  chat.addCutOff(sessionId, 'They are at it', 'team')
  chat.addMessage(sessionId, says('And?', 'user'))
  const ownTasks = '- Task List: 1 tasks (0 pending, 0 in_progress, 1 completed)'
  expect(readContext()).toBe(`${ownTasks}\n- The user has ended your team. Wait for no report.`)
  // With another answer in between, the cut-off no longer lies just before the user's latest
  // message, and the notice disappears.
  chat.addMessage(sessionId, says('Nothing', 'assistant'))
  chat.addMessage(sessionId, says('Well', 'user'))
  expect(readContext()).toBe(ownTasks)
})

test('the context goes before what the user said last, and only into the copy that is sent', () => {
  const says = (role: 'user' | 'assistant', content: UnifiedMessage['content']) => ({
    id: role,
    role,
    content,
    createdAt: 0,
  })
  const own = [{ type: 'text' as const, text: 'Go on' }]
  // The list ends with an answer, so the place to fill is index 1, the last message of the user,
  // and not the end of the list.
  const messages = [says('user', 'First'), says('user', own), says('assistant', 'Half')]
  // A deep copy, to show afterwards that neither the list nor the blocks inside it were changed.
  const stored = structuredClone(messages)
  const text = context.buildDynamicContext({ sessionId })
  expect(context.injectDynamicContext(messages, { sessionId })).toEqual(
    messages.with(1, says('user', [{ type: 'reminder', text }, ...own])),
  )
  expect(messages).toEqual(stored)
  // Without a message of the user there is nowhere to put the context, and none is made up for it.
  expect(context.injectDynamicContext([], { sessionId })).toEqual([])
})
