/*
 * Tests the agent store against a started application: approvals, the limits on what is kept of
 * calls, and the saving of sub-agents. All tests work on one store that is never reset between
 * them, so each uses session names of its own, and several clear their sessions at the end.
 * Approvals go through a helper that decides as a run would whether to ask, and the tests then
 * answer, stop or delete. The last test loads the store's module a second time to see what
 * survives in the file.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { beginPage, startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import { findApprovalNeed } from './agent/approval-need.ts'
import { toolCallsOf } from './agent/session-tool-calls.ts'
import type { SubAgentEvent } from './agent/sub-agent-events.ts'
import type { ToolCallState } from './agent/tool-calls.ts'

let app: Application
/**
 * Only the type is taken here, which loads nothing; the module itself is imported once the
 * application has started.
 */
let store: typeof import('./agent-store.ts').useAgentStore

beforeAll(async () => {
  app = await startApplicationForPage()
  store = (await import('./agent-store.ts')).useAgentStore
  // Comes after the import, here and in the restart below. The store is created with
  // `skipHydration`, so creating it does not yet read what was saved.
  await beginPage()
})
afterAll(() => app.close())

/**
 * `more` is spread last and can replace any field, the name included. The command equals the id,
 * so an expected call can be rebuilt from its id alone.
 */
const call = (id: string, status: ToolCallState['status'], more?: Partial<ToolCallState>) => ({
  id,
  name: 'Bash',
  input: { command: id },
  status,
  ...more,
})

/** Asks for the approval of a call as a run does. */
async function ask(
  sessionId: string,
  id: string,
  { signal } = new AbortController(),
  asked: ToolCallState = call(id, 'running'),
) {
  // Nothing is awaited before the request, so a call that needs approval is already listed as
  // pending when `ask` hands back its promise. The tests rely on this and look at the lists, or
  // answer, without waiting first.
  const situation = { ...toolCallsOf(store.getState(), sessionId), autoApprove: false }
  // Without a need the result is `true` at once and the call is never added to any list.
  const requiresApproval = findApprovalNeed(asked, situation)
  return (
    !requiresApproval || store.getState().requestApproval(sessionId, { ...asked, requiresApproval }, signal)
  )
}

/**
 * Reads the lists on screen, which are those of the session last switched to.
 */
const shown = () => {
  const { pendingToolCalls, executedToolCalls, approvedToolNames } = store.getState()
  return {
    pending: pendingToolCalls.map(({ id }) => id),
    executed: executedToolCalls.map(({ id, status }) => `${id} ${status}`),
    approved: approvedToolNames,
  }
}

test('sessions that run at once keep their calls, answers and allowed tools apart', async () => {
  // The functions may be taken out once because they read the current state when called. Data
  // taken from the same snapshot would go stale.
  const { addToolCall, clearToolCalls, clearSessionData, ...actions } = store.getState()
  actions.switchToolCallSession('first')
  // Some providers count their call ids anew in every conversation.
  const answers = { first: ask('first', 'call-0'), second: ask('second', 'call-0') }
  addToolCall('second', call('done', 'completed'))
  addToolCall('third', call('other', 'running'))

  // Meanwhile the first session begins a new turn, and the third is deleted.
  clearToolCalls('first')
  clearSessionData('third')
  // The waiting call survives the new turn, and the call finished in the second session does not
  // show up here.
  expect(shown()).toEqual({ pending: ['call-0'], executed: [], approved: [] })

  actions.switchToolCallSession('second')
  // No session is named, so the answer goes to the one on screen. The first session's call with
  // the same id keeps waiting.
  actions.resolveApproval('call-0', true)
  expect(await answers.second).toBe(true)
  // Passes without a question, since the yes to `call-0` allowed `Bash` for this session. That is
  // why `call-1` is missing from the lists below.
  expect(await ask('second', 'call-1')).toBe(true)
  expect(shown()).toEqual({
    pending: [],
    executed: ['done completed', 'call-0 running'],
    approved: ['Bash'],
  })

  actions.switchToolCallSession('first')
  actions.resolveApproval('call-0', false)
  expect(await answers.first).toBe(false)
  // The refused call ends as an error, and the `Bash` allowed in the second session is not allowed
  // here.
  expect(shown()).toEqual({ pending: [], executed: ['call-0 error'], approved: [] })
})

test('a call that is asked about each time is no part of an earlier yes, and gives none', async () => {
  const askToWrite = (id: string, requiresApproval: ToolCallState['requiresApproval']) =>
    ask('writing', id, undefined, call(id, 'running', { name: 'Write', requiresApproval }))
  // Names the session, because `writing` is never switched to and the default would be the one on
  // screen.
  const allow = (id: string) => store.getState().resolveApproval(id, true, 'writing')
  // `outside` must still ask, although `own` was allowed just before with the same tool. Its own
  // yes then allows `Write`, yet `own again` asks once more.
  const steps = [
    { id: 'own', need: 'each time' },
    { id: 'outside', need: true },
    { id: 'own again', need: 'each time' },
  ] as const
  for (const { id, need } of steps) {
    const answer = askToWrite(id, need)
    expect(store.getState().sessionToolCallsCache.writing?.pending.map((call) => call.id)).toEqual([id])
    allow(id)
    expect(await answer).toBe(true)
  }
  // Not asked any more: this is the yes given to `outside`.
  expect(await askToWrite('outside again', true)).toBe(true)
  store.getState().clearSessionData('writing')
})

test('a no ends what was allowed before it, and the next yes holds for the task again', async () => {
  const { resolveApproval, clearSessionData } = store.getState()
  const pending = () => store.getState().sessionToolCallsCache.careful?.pending.map(({ id }) => id)
  const answer = async (id: string, isAllowed: boolean) => {
    const answered = ask('careful', id)
    expect(pending()).toEqual([id])
    resolveApproval(id, isAllowed, 'careful')
    expect(await answered).toBe(isAllowed)
  }
  await answer('ls', true)
  expect(await ask('careful', 'git diff')).toBe(true)
  // Another tool than `Bash`, so it is asked about despite the earlier yes. Refusing it also
  // withdraws `Bash`, which is why `git status` has to ask again.
  const refused = ask('careful', 'rm -r notes', undefined, call('rm -r notes', 'running', { name: 'Delete' }))
  resolveApproval('rm -r notes', false, 'careful')
  expect(await refused).toBe(false)
  await answer('git status', true)
  expect(await ask('careful', 'make test')).toBe(true)
  clearSessionData('careful')
})

// The first three ways take the call off the pending list, and `changeToolCalls` answers no for
// whatever disappears from it. In the last way a call with that id is still pending, but the
// earlier promise must end nonetheless.
test.each<[string, (run: AbortController) => void]>([
  ['its run is stopped', (run) => run.abort()],
  ['its session is deleted', () => store.getState().clearSessionData('asking')],
  ['the run gives it up', () => store.getState().updateToolCall('asking', 'call', { status: 'running' })],
  ['another call takes its id', () => void ask('asking', 'call')],
])('a call that waits is refused when %s, and no other is', async (_reason, end) => {
  const run = new AbortController()
  let isOtherAnswered = false
  // Waits under the same id in another session, to show that an answer is bound to the session as
  // well as to the id.
  void ask('elsewhere', 'call').then(() => {
    isOtherAnswered = true
  })
  const answer = ask('asking', 'call', run)
  end(run)
  expect(await answer).toBe(false)
  expect(isOtherAnswered).toBe(false)
  // Also refuses the second call of the last case, which would otherwise wait on.
  store.getState().clearSessionData('asking')
  store.getState().clearSessionData('elsewhere')
})

test('a call asks with its whole input, and what is kept of it afterwards is cut', () => {
  const { addToolCall, updateToolCall, switchToolCallSession } = store.getState()
  switchToolCallSession('long')
  const input = { command: 'x'.repeat(9000), path: { not: 'plain' }, url: null, include: ['a'] }
  addToolCall('long', call('long', 'pending_approval', { input }))
  expect(store.getState().pendingToolCalls[0]?.input).toEqual(input)

  updateToolCall('long', 'long', { status: 'completed', output: 'y'.repeat(12001) })
  const json = JSON.stringify(input)
  // `path` is a nested object and is dropped as a field, while the plain `url` and `include` stay.
  // The JSON has 9064 characters, so its preview is cut at 8000; the output is only one character
  // over its limit of 12000.
  expect(store.getState().executedToolCalls).toEqual([
    call('long', 'completed', {
      input: {
        _truncated: true,
        command: `${'x'.repeat(2000)}\n... [truncated, 9000 chars total]`,
        url: null,
        include: ['a'],
        preview: `${json.slice(0, 8000)}\n... [truncated, ${json.length} chars total]`,
      },
      output: `${'y'.repeat(12000)}\n... [truncated, 12001 chars total]`,
    }),
  ])
})

test('an output of many blocks ends where it has grown too long', () => {
  const text = (length: number) => ({ type: 'text' as const, text: 't'.repeat(length) })
  const image = (length: number) => ({
    type: 'image' as const,
    source: { type: 'base64' as const, mediaType: 'image/png', data: 'i'.repeat(length) },
  })
  // After the first text 7000 characters are used, fewer than 12000, so the second is kept whole.
  // That makes 14000, and the last block gives way to the notice even though it has a single
  // character. The image of 5000 is replaced on its own account, while the one of 4096 stays.
  const output = [image(4096), image(5000), text(7000), text(7000), text(1)]
  store.getState().addToolCall('blocks', call('blocks', 'completed', { output }))
  expect(store.getState().sessionToolCallsCache.blocks?.executed[0]?.output).toEqual([
    image(4096),
    { type: 'text', text: '[image data omitted, 5000 base64 chars]' },
    text(7000),
    text(7000),
    { type: 'text', text: '[tool output truncated after 12000 chars]' },
  ])
})

test('an update that changes nothing reaches nobody, and only the last 300 calls stay', () => {
  const { addToolCall, updateToolCall, switchToolCallSession } = store.getState()
  switchToolCallSession('busy')
  // Adds 301 calls, 0 to 300, so the oldest one falls out.
  for (let index = 0; index <= 300; index++) addToolCall('busy', call(`call-${index}`, 'running'))
  const { executedToolCalls } = store.getState()
  expect([executedToolCalls.length, executedToolCalls[0]?.id]).toEqual([300, 'call-1'])

  const listener = vi.fn()
  const stop = store.subscribe(listener)
  // The input is a new object with equal content, so comparing by identity would count it as a
  // change. The next line updates `call-0`, which is no longer kept, and the one after adds a call
  // that is already there unchanged.
  updateToolCall('busy', 'call-7', { status: 'running', input: { command: 'call-7' } })
  updateToolCall('busy', 'call-0', { status: 'error' })
  addToolCall('busy', call('call-8', 'running'))
  expect(listener).not.toHaveBeenCalled()
  stop()
})

test('finished sub-agents go to the history with the next turn of their session and outlast a restart', async () => {
  const emit = (sessionId: string, event: Partial<SubAgentEvent> & Pick<SubAgentEvent, 'type'>) =>
    store.getState().handleSubAgentEvent({
      subAgentName: 'explorer',
      toolUseId: `task of ${sessionId}`,
      sessionId,
      ...event,
    } as SubAgentEvent)
  for (const session of ['one', 'two']) {
    emit(session, { type: 'sub_agent_start', input: {} })
    emit(session, { type: 'sub_agent_text_delta', text: 'found ' })
    emit(session, { type: 'sub_agent_text_delta', text: 'it' })
    emit(session, { type: 'sub_agent_tool_call', toolCall: call('inner', 'running') })
    // Has the id of the call before it, so the record below holds one `inner` call, with its final
    // status.
    emit(session, { type: 'sub_agent_tool_call', toolCall: call('inner', 'completed', { output: 'ok' }) })
    emit(session, { type: 'sub_agent_end' })
  }
  // Only `one` begins a new turn. The sub-agent of `two` stays among the completed ones, under its
  // `toolUseId`.
  store.getState().clearToolCalls('one')

  const file = join(app.dataDir, 'sub-agents.json')
  const saved = async () => JSON.parse(await readFile(file, 'utf8').catch(() => '{}'))['Zenthari-agent']
  // The file is written some time after the change, and until it exists `saved` gives `undefined`.
  // Reopening earlier could find nothing to load.
  await vi.waitUntil(async () => (await saved())?.state.subAgentHistory.length, SOON)
  // Without this the import would return the module already loaded, with its state still in
  // memory.
  vi.resetModules()
  const { useAgentStore: reopened } = await import('./agent-store.ts')
  await beginPage()

  const record = (sessionId: string) => ({
    name: 'explorer',
    toolUseId: `task of ${sessionId}`,
    sessionId,
    isRunning: false,
    iteration: 0,
    toolCalls: [call('inner', 'completed', { output: 'ok' })],
    streamingText: 'found it',
    startedAt: expect.any(Number),
    completedAt: expect.any(Number),
  })
  expect(reopened.getState().subAgentHistory).toEqual([record('one')])
  expect(reopened.getState().completedSubAgents).toEqual({ 'task of two': record('two') })
  // Only the two sub-agent fields are saved; calls, approvals and session states do not reach the
  // file.
  expect(await saved()).toEqual({
    state: { completedSubAgents: { 'task of two': record('two') }, subAgentHistory: [record('one')] },
    version: 0,
  })

  // Undoing the deletion of a conversation brings its sub-agents back.
  const { keepSubAgents, clearSessionData } = reopened.getState()
  const ways = ['one', 'two'].map((session) => {
    // Must run before the clearing, since it captures the records that the returned function puts
    // back.
    const bringBack = keepSubAgents(session)
    clearSessionData(session)
    return bringBack
  })
  expect(reopened.getState().subAgentHistory).toEqual([])
  for (const bringBack of ways) bringBack()
  // Both return to the history, even that of `two`, which was still among the completed ones when
  // it was deleted.
  expect(reopened.getState().subAgentHistory).toEqual([record('one'), record('two')])
})
