/*
 * Runs the page's stores against a started application and checks that model, plan, tasks and plan
 * mode change together with the active session. Both tests share one `page`, whose `look` gathers
 * these values into one object to compare. The first test replaces that page halfway to prove that
 * the state outlives a restart. The second needs the providers that the first has added, so their
 * order matters.
 */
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

async function openPage() {
  const page = await openReloadablePage()
  const { useChatStore } = await import('../chat-store.ts')
  const { usePlanStore } = await import('../plan-store.ts')
  const { useProviderStore } = await import('../provider-store.ts')
  const { useTaskStore } = await import('../task-store.ts')
  const { useUIStore } = await import('../ui-store.ts')
  const loading = [useChatStore.getState().loadFromDb(), usePlanStore.getState().loadPlansFromDb()]
  await Promise.all(loading)
  /** What the user sees beside the conversation. */
  const look = () => ({
    session: useChatStore.getState().getActiveSession()?.title,
    model: useProviderStore.getState().activeModelId,
    plan: usePlanStore.getState().getPlanBySession(useChatStore.getState().activeSessionId ?? '')?.title,
    tasks: useTaskStore.getState().tasks.map(({ subject }) => subject),
    isPlanning: useUIStore.getState().planMode,
  })
  return { ...page, look, useChatStore, usePlanStore, useProviderStore, useTaskStore, useUIStore }
}

test('model, tasks, plan and plan mode follow the conversation on screen, after a restart too', async () => {
  const { look, useChatStore, usePlanStore, useProviderStore, useTaskStore, useUIStore } = page
  const chat = useChatStore.getState()
  const providers = useProviderStore.getState()
  for (const id of ['north', 'south']) {
    // The session takes `north-large`, while choosing only the provider gives `north-small`, so
    // the two outcomes can be told apart.
    const models = [`${id}-small`, `${id}-large`].map((model) => ({ id: model, name: model, enabled: true }))
    providers.addProvider({
      id,
      name: id,
      type: 'openai-chat',
      apiKey: '',
      baseUrl: '',
      enabled: true,
      models,
      createdAt: 1,
    })
  }
  const [first = '', second = ''] = ['north', 'south'].map((provider) => {
    const id = chat.createSession('tavrin')
    chat.updateSessionTitle(id, provider)
    chat.updateSessionModel(id, provider, `${provider}-large`)
    usePlanStore.getState().createPlan(id, `Go ${provider}`)
    const task = { id: provider, sessionId: id, subject: `Walk ${provider}`, description: '' }
    useTaskStore.getState().addTask({ ...task, status: 'pending', owner: null })
    return id
  })
  const of = (name: string) => ({ session: name, model: `${name}-large`, plan: `Go ${name}` })
  const north = { ...of('north'), tasks: ['Walk north'], isPlanning: false }
  const south = { ...of('south'), tasks: ['Walk south'], isPlanning: true }

  // South was created last and is on screen, so plan mode becomes its own: showing north turns the
  // mode off, and coming back to south resumes it.
  useUIStore.getState().enterPlanMode()
  chat.setActiveSession(first)
  expect(look()).toEqual(north)
  chat.setActiveSession(second)
  expect(look()).toEqual(south)
  // The next start shows the session that was changed last.
  chat.updateSessionIcon(first, 'compass')

  page.dispatch('pagehide')
  await page.end()
  // The stores destructured above belong to the page that has ended; from here on everything must
  // go through `page`.
  page = await openPage()
  // Tasks load without being awaited when a session is shown, hence the retries.
  await vi.waitFor(() => expect(page.look()).toEqual(north), SOON)

  page.useChatStore.getState().deleteSession(first)
  await vi.waitFor(() => expect(page.look()).toEqual(south), SOON)
  page.useChatStore.getState().clearSessionMessages(second)
  // Clearing drops plan, tasks and title at once, but model and plan mode stay with the session.
  expect(page.look()).toEqual({
    session: 'New Conversation',
    model: 'south-large',
    plan: undefined,
    tasks: [],
    isPlanning: true,
  })
  page.useChatStore.getState().deleteSession(second)
  expect(page.look()).toMatchObject({ session: undefined, plan: undefined, tasks: [] })
  // Asks the database itself, since an empty store would not prove that both plans were deleted
  // there.
  expect(await page.ipcClient.invoke('DbService.listPlans')).toEqual([])
})

test('a conversation whose provider was removed goes on with the model that is chosen', () => {
  const { look, useChatStore, useProviderStore } = page
  const { createSession, updateSessionModel, setActiveSession } = useChatStore.getState()
  useProviderStore.getState().chooseModel('north')
  // The second session takes the screen, so that activating `old` is a real switch. `adoptModel`
  // finds no usable provider `removed` and leaves `north-small` active.
  const [old = ''] = [createSession('chat'), createSession('chat')]
  updateSessionModel(old, 'removed', 'its-model')
  setActiveSession(old)
  expect(look().model).toBe('north-small')
})
