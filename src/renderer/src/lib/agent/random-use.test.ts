/**
 * A user who does whatever comes to mind, with agents, helpers and commands at work: after each rest the record on the screen,
 * the one on the disk and what the model reads have to tell the same, and what really happened. `STEPS` and `SEED` in the
 * environment lead it further, or the same way again.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type ModelServer, startModelServer } from '#tests/peers/model-server/model-server.ts'
import { readConversation } from '#tests/peers/model-server/read-conversation.ts'
import type { ReceivedRequest, Step } from '#tests/peers/model-server/script.ts'
import type { Application } from '#tests/support/application.ts'
import { createChance } from '#tests/support/chance.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { openReloadablePage } from '#tests/support/reloadable-page.ts'
import { SOON } from '#tests/support/soon.ts'
import { blocksOf, type UnifiedMessage } from '../../base/api/messages.ts'
import type { ProviderType } from '../../base/api/provider.ts'
import { withoutReminder } from '../../base/api/reminders.ts'

const STEPS = Number(process.env.STEPS ?? 60)
const { random, pick } = createChance(Number(process.env.SEED ?? 7))

let app: Application
let model: ModelServer
let page: Awaited<ReturnType<typeof openPage>>
let id = ''

/** What the tool `Do` has begun and finished, whoever called it. */
const begun = new Set<string>()
const done = new Set<string>()
/** Deeds of turns that the user has reworded or had answered anew. */
const replaced = new Set<string>()

beforeAll(async () => {
  ;[app, model] = await Promise.all([startApplicationForPage(), startModelServer()])
  model.nameConversations('Random')
  model.setScript(play)
  page = await openPage()
  id = page.useChatStore.getState().createSession('tavrin')
  page.useChatStore.getState().setWorkingFolder(id, app.home)
})
afterAll(async () => {
  await page.end()
  await Promise.all([app.close(), model.close()])
})

async function openPage() {
  const opened = await openReloadablePage()
  const parts = {
    ...(await import('../../stores/chat-store.ts')),
    ...(await import('../../stores/agent-store.ts')),
    ...(await import('../../stores/provider-store.ts')),
    ...(await import('../../stores/settings-store.ts')),
    ...(await import('../../stores/team-store.ts')),
    ...(await import('../../stores/chat/session.ts')),
    ...(await import('../../stores/chat/clean-up.ts')),
    ...(await import('../../base/api/registry.ts')),
    ...(await import('../../base/api/sendable-messages.ts')),
    ...(await import('../tools/families.ts')),
    ...(await import('./tool-registry.ts')),
    ...(await import('./answer-again.ts')),
    ...(await import('./pending-messages.ts')),
    ...(await import('./runs.ts')),
    ...(await import('./run-control.ts')),
    ...(await import('./send-message.ts')),
    ...(await import('./teams/team-context.ts')),
    ...(await import('./compression/manual-compression.ts')),
  }
  parts.registerAllProviders()
  parts.toolRegistry.register({
    definition: { name: 'Do', description: 'Does it', inputSchema: { type: 'object', properties: {} } },
    async execute({ what }, { signal }) {
      // Like every tool that changes something, it works through the host, which no page reaches after its end.
      await opened.ipcClient.invoke('DbService.countMessages', id)
      begun.add(String(what))
      await new Promise((resolve) => setTimeout(resolve, random() * 30))
      if (!signal.aborted) done.add(String(what))
      return `did ${what}`
    },
  })
  await parts.registerAllTools()
  parts.useSettingsStore.getState().updateSettings({ autoApprove: true, teamToolsEnabled: true })
  const provider = { name: 'Ours', apiKey: 'key', enabled: true, createdAt: 0 }
  const models = ['one', 'two'].map((id) => ({ id, name: id, enabled: true, contextLength: 30_000 }))
  const types: ProviderType[] = ['anthropic', 'openai-chat', 'openai-responses']
  parts.useProviderStore.setState({
    providers: types.map((type) => {
      const baseUrl = type === 'anthropic' ? model.address : `${model.address}/v1`
      return { ...provider, id: type, type, baseUrl, models }
    }),
    activeProviderId: 'openai-chat',
    activeModelId: 'one',
  })
  return { ...opened, ...parts }
}

let count = 0
const act = (): Step => ({ tool: 'Do', input: { what: `deed-${++count}-` } })

/** Plays the model for the lead and all its helpers. */
function play(request: ReceivedRequest): Step[] {
  const { system, tools } = readConversation(request)
  if (system.includes('压缩器')) return [{ text: random() < 0.2 ? ' ' : 'All that was said.' }]
  const has = (name: string) => tools.some((tool) => tool.name === name)
  const steps: Step[] = [{ text: `words ${++count} `.repeat(1 + random() * 200) }, { delay: random() * 20 }]
  if (random() < 0.2) steps.unshift({ thinking: 'Hm' })
  const chance = random()
  if (chance < 0.05) return [{ status: pick([402, 500]), body: { error: { message: 'No' } } }]
  if (chance < 0.1) return [...steps, { stop: 'length' }]
  // Helpers do no deeds, since theirs would not stand in the conversation.
  if (!has('Do') || chance < 0.35 || /, a teammate/.test(system)) return steps
  if (chance < 0.42 && has('Task')) {
    const input = { subagent_type: 'CodeSearch', description: 'Look', prompt: 'Look' }
    return [...steps, { tool: 'Task', input }]
  }
  if (chance < 0.48 && has('Bash'))
    return [...steps, { tool: 'Bash', input: { command: 'echo up; sleep 0.2 &' } }]
  if (chance < 0.5 && has('TeamCreate'))
    return [...steps, { tool: 'TeamCreate', input: { team_name: `team ${count}`, description: 'Helps' } }]
  if (chance < 0.55 && page.useTeamStore.getState().getSessionTeam(id)) {
    const input = { run_in_background: true, name: `ann${count}`, description: 'Help', prompt: 'Help' }
    return [...steps, { tool: 'Task', input: { ...input, subagent_type: 'CodeSearch' } }]
  }
  return [...steps, ...Array.from({ length: Math.ceil(random() * 3) }, act)]
}

const read = () => page.useChatStore.getState().getSessionMessages(id)
const deedsOf = (messages: unknown) => [...new Set(JSON.stringify(messages).match(/deed-\d+-/g) ?? [])]
const isWorking = () =>
  page.hasActiveSessionRun(id) || page.getPendingSessionMessages(id).length > 0 || page.hasTeammatesAtWork(id)

const actions: Record<string, () => unknown> = {
  ask: () => page.sendMessage(`question ${++count}`, [], undefined, id),
  askMore: () => page.sendMessage(`question ${++count}`, [], undefined, id),
  wait: () => new Promise((resolve) => setTimeout(resolve, random() * 300)),
  rest: () => vi.waitUntil(() => !isWorking(), SOON),
  stop: () => page.stopStreaming(),
  async retry() {
    if (page.hasActiveSessionRun(id)) return
    const messages = read()
    const asked = messages.findLastIndex(
      ({ role, content }) => role === 'user' && JSON.stringify(content).includes('question'),
    )
    for (const deed of deedsOf(messages.slice(asked + 1))) replaced.add(deed)
    await page.retryLastMessage()
  },
  async edit() {
    const messages = read()
    const asked = messages.findLast(
      ({ role, content }) => role === 'user' && JSON.stringify(content).includes('question'),
    )
    if (!asked) return
    for (const deed of deedsOf(messages.slice(messages.indexOf(asked)))) replaced.add(deed)
    const before = begun.size
    await page.editAndResend(`question ${++count} in other words`, asked.id)
    // Deeds that were begun while `editAndResend` was still checking whether a new answer can begin.
    for (const deed of [...begun].slice(before)) replaced.add(deed)
  },
  summarise: () => page.manualCompressContext(),
  chooseModel: () =>
    page.useProviderStore
      .getState()
      .chooseModel(pick(['anthropic', 'openai-chat', 'openai-responses']), pick(['one', 'two'])),
  chooseMode: () => page.useChatStore.getState().updateSessionMode(id, pick(['chat', 'tavrin', 'tavrin'])),
  plan: () => page.useChatStore.getState().setPlanMode(id, random() < 0.3),
  async reload() {
    await page.end()
    page = await openPage()
    await page.useChatStore.getState().loadFromDb()
    page.useChatStore.getState().setActiveSession(id)
    await page.useChatStore.getState().loadSessionMessages(id)
  },
}

/** Compares what the conversation says of each deed with what has happened. */
function checkDeeds(messages: UnifiedMessage[]) {
  const results = new Map(
    messages
      .flatMap(blocksOf)
      .flatMap((block) =>
        block.type === 'tool_result' ? [[block.toolUseId, JSON.stringify(block.content)] as const] : [],
      ),
  )
  const wrong = messages.flatMap(blocksOf).flatMap((block) => {
    if (block.type !== 'tool_use' || block.name !== 'Do') return []
    const deed = String(block.input.what)
    const result = results.get(block.id) ?? 'no result'
    if (result.includes('did ')) return done.has(deed) ? [] : `${deed} was not done: ${result}`
    if (/Not run|not run|Unknown tool|not available/.test(result))
      return begun.has(deed) ? `${deed} was begun: ${result}` : []
    // After a reload, nobody claims to know how far a call had come.
    if (result === 'no result' || result.includes('nobody knows')) return []
    return begun.has(deed) ? [] : `${deed} was never begun: ${result}`
  })
  expect(wrong).toEqual([])
}

test('whatever the user does, the screen, the disk and the model tell the same story', {
  timeout: 7_200_000,
}, async () => {
  const course: string[] = []
  for (let step = 0; step < STEPS; step++) {
    const name = pick(Object.keys(actions))
    course.push(name)
    await actions[name]?.()
    if (step % 6 < 5) continue
    await vi.waitUntil(() => !isWorking(), { timeout: 60_000 })
    const told = `seed ${process.env.SEED ?? 7}, after ${course.slice(-12).join(', ')}`
    await page.useChatStore.getState().whenStored(id)
    const shown = read()
    const rows = await page.ipcClient.invoke('DbService.listMessages', id)
    const tell = ({ id, role, content, state }: UnifiedMessage) => [id, role, content, state]
    const stored = rows.map(page.rowToMessage)
    expect(stored.length, told).toBe(shown.length)
    // Compared one by one: of thousands together, nobody would see which one differs.
    for (const [at, message] of shown.entries())
      expect(stored[at] && tell(stored[at]), told).toEqual(tell(message))
    checkDeeds(shown)
    // A refusal by the service's rules means that the application has sent something wrong.
    const failures = shown
      .flatMap(blocksOf)
      .flatMap((block) => (block.type === 'failure' && !block.text.includes('（No）') ? block.text : []))
    expect(failures, told).toEqual([])
    // Deeds stay in the conversation, unless the user has replaced their turn.
    const known = deedsOf(shown)
    const lost = [...begun].filter((deed) => !known.includes(deed) && !replaced.has(deed))
    expect(lost, told).toEqual([])
    const last = shown.findLastIndex(({ source }) => source === 'summary')
    // `answerOpenCalls` as before the next turn: a call that a reload has cut short gets a result that says so.
    const sent = JSON.stringify(page.toSendableMessages(page.answerOpenCalls(shown)))
    // A reworded message remembers what was done for its first wording, but only for its own answer.
    const standing = shown.slice(last + 1).filter(({ state }) => state !== 'replaced')
    const unread = deedsOf(standing.map(withoutReminder)).filter((deed) => !sent.includes(deed))
    expect(unread, told).toEqual([])
  }
})
