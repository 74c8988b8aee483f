/*
 * Runs the plan store against a started application and reads plans back from its database. Both
 * tests share one application, while a reload replaces `page`, so they reach the store through
 * `page` anew each time. Memory changes at once and the database follows later, which is why the
 * second test waits for a write to fail and then to succeed.
 */
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { openReloadablePage } from '#tests/support/reloadable-page.ts'
import { SOON } from '#tests/support/soon.ts'

let app: Application
let page: Awaited<ReturnType<typeof openPage>>

beforeAll(async () => {
  app = await startApplicationForPage()
  page = await openPage()
})
afterAll(async () => {
  await page.end()
  await app.close()
})

/**
 * `chat` and `plans` are states as they were on opening. The plan actions still work on the
 * current state, but data has to be read through `store.getState()`.
 */
async function openPage() {
  const page = await openReloadablePage()
  const { useChatStore } = await import('./chat-store.ts')
  const { usePlanStore } = await import('./plan-store.ts')
  await usePlanStore.getState().loadPlansFromDb()
  return { ...page, chat: useChatStore.getState(), store: usePlanStore, plans: usePlanStore.getState() }
}

async function reload() {
  await page.end()
  page = await openPage()
}

test('a plan is there after a reload as it was, without what was removed from it', async () => {
  const sessionId = page.chat.createSession('tavrin')
  const { id } = page.plans.createPlan(sessionId, 'Garden', {
    content: 'Dig',
    specJson: '{"summary":["Dig"]}',
  })
  page.plans.updatePlan(id, { title: 'Big garden', content: 'Dig deep', specJson: undefined })
  page.plans.approvePlan(id)
  const before = page.plans.getPlanBySession(sessionId)
  expect(before).toMatchObject({
    title: 'Big garden',
    status: 'approved',
    content: 'Dig deep',
    specJson: undefined,
  })
  await reload()
  expect(page.plans.getPlanBySession(sessionId)).toEqual(before)

  const pond = page.plans.createPlan(sessionId, 'Pond')
  // Should both plans carry the same `updatedAt`, Pond still wins: the sort is stable and new
  // plans stand behind loaded ones.
  expect(page.plans.getPlanBySession(sessionId)).toEqual(pond)

  page.plans.deletePlan(id)
  await reload()
  // An array must match in length too, so this also proves that Garden is gone.
  expect(Object.values(page.store.getState().plans)).toMatchObject([{ title: 'Pond', status: 'drafting' }])
})

test('a plan that the database cannot take is stored whole as soon as it can', async () => {
  const { useUnsavedStore } = await import('../base/ipc/background-writes.ts')
  const isUnsaved = (id: string) => id in useUnsavedStore.getState().unsaved
  const sessionId = page.chat.createSession('tavrin')
  const disk = new DatabaseSync(join(app.dataDir, 'data.db'), { timeout: 5000 })
  disk.exec("CREATE TRIGGER full BEFORE INSERT ON plans BEGIN SELECT RAISE(FAIL, 'disk is full'); END")
  const { id } = page.plans.createPlan(sessionId, 'Garden')
  // Without this wait the trigger could be dropped before the insert has failed.
  await vi.waitUntil(() => isUnsaved(id), SOON)
  // This patch holds no title. The title found after the reload shows that the whole plan was
  // written from memory.
  page.plans.updatePlan(id, { content: 'Dig' })
  disk.exec('DROP TRIGGER full')
  disk.close()
  await vi.waitUntil(() => !isUnsaved(id), SOON)
  await reload()
  expect(page.store.getState().plans[id]).toMatchObject({ title: 'Garden', content: 'Dig' })
})
