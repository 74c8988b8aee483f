/*
 * Runs the plan tools through the real tool registry against a started application and checks both
 * their JSON answers and what they leave in the plan and UI stores. The application and the stores
 * are shared by the tests, so each test creates its own session to keep its plan apart. The tables
 * at the end check the pure helpers for titles and summaries without any of that.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { beginPage, startApplicationForPage } from '#tests/support/page-modules.ts'
import { inferTitleFromContent, normalizeSummary } from './plan-input.ts'

let app: Application
let parts: Awaited<ReturnType<typeof loadParts>>
beforeAll(async () => {
  app = await startApplicationForPage()
  await beginPage()
  parts = await loadParts()
  parts.registerPlanTools(parts.toolRegistry)
})
afterAll(() => app.close())

async function loadParts() {
  // `ui` is the getter itself, so each `ui()` reads the current state, while `chat` and `plans`
  // are taken once and used for their methods.
  return {
    chat: (await import('../../stores/chat-store.ts')).useChatStore.getState(),
    plans: (await import('../../stores/plan-store.ts')).usePlanStore.getState(),
    ui: (await import('../../stores/ui-store.ts')).useUIStore.getState,
    ...(await import('../agent/tool-registry.ts')),
    ...(await import('../agent/plans/plan-messages.ts')),
    ...(await import('./plan-tools.ts')),
  }
}

async function call(name: string, sessionId: string, input = {}) {
  // An error thrown by a tool does not reject here: it comes back as content of the form `{ error
  // }`, which the tests compare like any other answer.
  const context = { sessionId, signal: new AbortController().signal, ipc: app }
  return JSON.parse(String((await parts.toolRegistry.execute(name, input, context)).content))
}

test('a draft is taken up again, a plan that was decided on stays what it is', async () => {
  const { chat, plans, ui } = parts
  const sessionId = chat.createSession('code')
  const entered = await call('EnterPlanMode', sessionId, { reason: 'add-login' })
  expect(entered).toMatchObject({ status: 'entered' })
  expect(ui()).toMatchObject({ planMode: true, rightPanelTab: 'plan', rightPanelOpen: true })
  expect(await call('EnterPlanMode', sessionId)).toMatchObject({
    status: 'resumed',
    plan_id: entered.plan_id,
  })

  // Without a saved plan there is nothing to decide on.
  expect(await call('ExitPlanMode', sessionId)).toEqual({ error: expect.stringContaining('SavePlan') })
  expect(await call('SavePlan', sessionId, { content: ' \n' })).toEqual({ error: 'Plan content is empty.' })
  const saved = await call('SavePlan', sessionId, {
    content: '## Plan: Add login\nText',
    summary: '- a\n* b',
  })
  // The heading loses "## " and then "Plan: ", which leaves "Add login". The two marked lines of
  // the summary become "a" and "b", hence the count of 2.
  expect(saved).toEqual({ status: 'saved', plan_id: entered.plan_id, title: 'Add login', summary_count: 2 })
  await call('SavePlan', sessionId, { content: 'Shorter', summary: ['', ' '] })
  // Both summary items are blank, so nothing is left of them, and the summary saved before must go
  // too.
  expect(plans.getPlanBySession(sessionId)).toMatchObject({ title: 'Shorter', specJson: undefined })
  expect(await call('ExitPlanMode', sessionId)).toMatchObject({ status: 'waiting_for_review' })
  // Plan mode stays on: what the user says about the plan now must not change files yet.
  expect(ui().planMode).toBe(true)
  ui().exitPlanMode()
  // The draft still has content, so this answer shows that the mode is checked before the plan.
  expect(await call('ExitPlanMode', sessionId)).toMatchObject({ status: 'not_in_plan_mode' })

  plans.approvePlan(entered.plan_id)
  const next = await call('EnterPlanMode', sessionId)
  expect(next).toMatchObject({ status: 'entered', plan_id: expect.not.stringMatching(entered.plan_id) })
  // The session now has two plans, and saving must reach the new draft, not the approved one.
  expect(await call('SavePlan', sessionId, { content: 'More' })).toMatchObject({ plan_id: next.plan_id })
})

test('a conversation behind another one plans without taking the window along', async () => {
  const { chat, ui } = parts
  const behind = chat.createSession('code')
  // The later session comes to the front, which puts the first one behind it.
  chat.createSession('code')
  expect(await call('EnterPlanMode', behind)).toMatchObject({ status: 'entered' })
  expect(ui().planMode).toBe(false)
})

test('a decision that could not be sent leaves the plan as it was', async () => {
  const { chat, plans, ui } = parts
  const sessionId = chat.createSession('code')
  const { id } = plans.createPlan(sessionId, 'Plan', { content: 'x', status: 'approved' })
  ui().enterPlanMode()
  // Sending fails, since no model is set up.
  expect(await parts.sendImplementPlan(id)).toBe(false)
  expect(plans.getPlanBySession(sessionId)?.status).toBe('approved')
  expect(ui()).toMatchObject({ rightPanelTab: 'plan', planMode: true })
})

// Blank lines before the title are skipped, a bare "plan:" leaves nothing and falls back to
// "Plan", and 90 characters are cut to 80.
test.each([
  ['\n # Plan: Add login ', 'Add login'],
  ['plan:', 'Plan'],
  ['x'.repeat(90), 'x'.repeat(80)],
])('the title of %j', (content, title) => expect(inferTitleFromContent(content)).toBe(title))

// A list marker counts only with a space after it, so "**b** c" and "-d" stay whole.
test.each([
  [
    ['a', ' ', 3],
    ['a', '3'],
  ],
  ['- a\n\n**b** c\n-d', ['a', '**b** c', '-d']],
  [{}, []],
])('the summary %j', (given, summary) => expect(normalizeSummary(given)).toEqual(summary))
