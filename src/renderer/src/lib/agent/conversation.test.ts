/** Conversations as their user leads them: real stores, host and database, and a scripted model. */
import { isDeepStrictEqual } from 'node:util'
import { toast } from 'sonner'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createPromptCache } from '#tests/peers/model-server/prompt-cache.ts'
import { readConversation } from '#tests/peers/model-server/read-conversation.ts'
import type { ReceivedRequest, Step } from '#tests/peers/model-server/script.ts'
import { type ModelPage, openModelPage } from '#tests/support/model-page.ts'
import { beginPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import { blocksOf, type UnifiedMessage } from '../../base/api/messages.ts'
import type { ProviderType } from '../../base/api/provider.ts'
import type { ApprovalNeed } from '../../stores/agent/tool-calls.ts'
import { ending, endingResult } from '../../stores/chat/call-endings.ts'
import type { ToolHandler } from '../tools/tool-types.ts'
import type { ImageAttachment } from './pending-messages.ts'

/**
 * Both are shared by the whole file, so sessions, stores and received requests pile up from test
 * to test. That is why tests read the last requests, or count from a length they noted before,
 * instead of expecting a fixed total.
 */
let page: ModelPage
let parts: Awaited<ReturnType<typeof loadParts>>
// The order matters: the model page is opened first, and only then are the stores imported, so
// that whatever they do while loading finds the page in place. The tools are registered before any
// conversation can call them.
beforeAll(async () => {
  page = await openModelPage()
  // Conversations get the title 'Named' from the model, apart from the scripts that the tests set.
  // The test that answers a question anew relies on this title.
  page.model.nameConversations('Named')
  parts = await loadParts()
  for (const tool of TOOLS) parts.toolRegistry.register(tool)
  parts.endRunsWithSessions()
  await beginPage()
})
afterAll(() => page.close())
// Replaces the whole list of providers, so a test that emptied the key, switched the provider off,
// added another one or set a context length leaves nothing of that to the next.
beforeEach(() => useFormat('openai-chat'))

/**
 * Merges the exports of the modules into one object, from which the type of `parts` is inferred.
 * Should two modules export the same name, the later spread wins without a word.
 */
async function loadParts() {
  return {
    ...(await import('../../stores/chat-store.ts')),
    ...(await import('../../stores/agent-store.ts')),
    ...(await import('../../stores/provider-store.ts')),
    ...(await import('../../stores/ui-store.ts')),
    ...(await import('../../stores/waiting-store.ts')),
    ...(await import('../../stores/settings-store.ts')),
    ...(await import('./tool-registry.ts')),
    ...(await import('./runs.ts')),
    ...(await import('./run-control.ts')),
    ...(await import('./pending-messages.ts')),
    ...(await import('../../base/ipc/ipc-client.ts')),
    ...(await import('./answer-again.ts')),
    ...(await import('./compression/manual-compression.ts')),
    ...(await import('./send-message.ts')),
    ...(await import('../tools/task-tools.ts')),
    ...(await import('../../stores/task-store.ts')),
  }
}

const tool = (name: string, execute: ToolHandler['execute'], asks: ApprovalNeed = false): ToolHandler => ({
  definition: { name, description: name, inputSchema: { type: 'object', properties: {} } },
  execute,
  // What is returned here decides about the question to the user: false runs the call at once,
  // true asks unless approval is automatic, and 'each time' asks even then.
  requiresApproval: () => asks,
})
/**
 * The results repeat the input, so that a transcript shows which call was run: Look with 3 gives
 * 'seen 3', and without input 'seen undefined'. Break reports its failure as a JSON string instead
 * of throwing. Wait settles only when its signal is aborted, which lets a test stop the work for
 * certain in the middle of a call.
 */
const TOOLS = [
  tool('Look', async ({ at }) => `seen ${at}`),
  tool('Break', async () => '{"error":"It is stuck"}'),
  {
    ...tool('Show', async ({ at }) => {
      // With an input, Show fails by throwing. It then has shown nothing to the user, although the
      // tool is one that answers him, and the test of silent endings tells the two cases apart.
      if (at) throw new Error('It is gone')
      return 'shown'
    }),
    answersUser: true,
  },
  tool('Change', async ({ at }) => `changed ${at}`, true),
  tool('Govern', async ({ at }) => `governs ${at}`, 'each time'),
  tool(
    'Wait',
    (_input, { signal }) => new Promise((resolve) => signal.addEventListener('abort', () => resolve(''))),
  ),
]

/**
 * Points the one provider at the scripted model in the wanted wire format and makes it the active
 * choice. Called again in the middle of a test, it also restores an emptied key or sets a context
 * length for the requests that follow.
 */
function useFormat(type: ProviderType, contextLength?: number) {
  // The Anthropic format gets the bare address, while both OpenAI formats expect the version as
  // part of the base address.
  const baseUrl = type === 'anthropic' ? page.model.address : `${page.model.address}/v1`
  const thinkingConfig = { bodyParams: {} }
  const named = { id: 'scripted', name: 'scripted', enabled: true, thinkingConfig }
  // Spreading undefined adds nothing, so without a length the model has no contextLength key at
  // all.
  const model = { ...named, ...(contextLength && { contextLength }) }
  const provider = { id: 'ours', name: 'Ours', type, baseUrl, apiKey: 'key', enabled: true, createdAt: 0 }
  parts.useProviderStore.setState({
    providers: [{ ...provider, models: [model] }],
    activeProviderId: 'ours',
    activeModelId: 'scripted',
  })
}

/**
 * Returns the id of the new conversation and also puts it on screen. Messages sent without an id
 * go to the conversation on screen, so the order in which a test opens several matters.
 */
const open = () => parts.useChatStore.getState().createSession('tavrin')
const send = (text: string, sessionId?: string) => parts.sendMessage(text, [], undefined, sessionId)
/**
 * Sending resolves while the answer may still be under way, so a test that looks at the finished
 * course has to wait until the conversation has no active run.
 */
const ended = (id: string) => vi.waitUntil(() => !parts.hasActiveSessionRun(id), SOON)

/**
 * Searches the requests of all tests so far, not just the current one. The text looked for must
 * therefore be unique, which the callers achieve by putting the id of the conversation into it.
 */
const isAsked = (text: string) => page.model.requests.some(({ body }) => JSON.stringify(body).includes(text))

/**
 * Tells that a call has really begun. Its block can be in the transcript earlier than that, so
 * tests wait for this before they stop a call in its course.
 */
const isCalled = (tool: string) =>
  parts.useAgentStore
    .getState()
    .executedToolCalls.some(({ name, status }) => name === tool && status === 'running')

/** The messages in short: who speaks, with text, calls and results. */
function tell(messages: Pick<UnifiedMessage, 'role' | 'content'>[]): string[] {
  // Parts are joined by one blank, and empty texts count as parts. A call behind an empty text
  // block therefore reads 'assistant:  Look()' with two blanks, whereas a message built by hand
  // from the call alone reads 'assistant: Look(1)' with one. The expectations depend on this
  // difference.
  return messages.map(({ role, content }) => {
    const parts =
      typeof content === 'string'
        ? [content]
        : content.flatMap((block) => {
            // Reminders are left out, so the expectations hold only what was said and done. Tests
            // that care about a reminder search the body of the request instead.
            if (block.type === 'reminder') return []
            if (block.type === 'text') return block.text
            // An exclamation mark stands for a failure shown to the user, an equals sign for the
            // result of a call. Kinds without a form of their own appear by name, such as
            // <cut_off>, <image> or <thinking>.
            if (block.type === 'failure') return `!${block.text}`
            if (block.type === 'tool_use') return `${block.name}(${block.input.at ?? ''})`
            return block.type === 'tool_result' ? `=${block.content}` : `<${block.type}>`
          })
    return `${role}: ${parts.join(' ')}`
  })
}
/**
 * Reads the conversation from the store in memory, whereas `stored` reads the rows of the
 * database. Where a test compares both with the same list, it makes sure that nothing is merely
 * shown or merely saved.
 */
const transcript = (id: string) => tell(parts.useChatStore.getState().getSessionMessages(id))
async function stored(id: string) {
  // Writing goes on in the background, so the rows are read only after the store reports that what
  // it holds of this conversation is saved.
  await parts.useChatStore.getState().whenStored(id)
  const rows = await parts.ipcClient.invoke('DbService.listMessages', id)
  // The content is saved as JSON text. The cast only satisfies the type of `tell`, which prints
  // the role as it is.
  return tell(rows.map(({ role, content }) => ({ role: role as 'user', content: JSON.parse(content) })))
}

test.each<ProviderType>(['anthropic', 'openai-chat', 'openai-responses'])(
  '%s: what failed, was refused or stopped stays, and the next question is answered from it',
  async (type) => {
    useFormat(type)
    const id = open()
    const change = { tool: 'Change', input: { at: 2 } }
    // Each inner list is the model's answer to one request, in the order in which the requests
    // arrive. Elsewhere a flat list of steps serves for whichever request comes, and a function
    // chooses the steps by looking at the request.
    page.model.setScript([
      [{ text: 'First ' }, { tool: 'Break' }, { tool: 'Change', input: { at: 1 } }, change],
      [{ text: 'then ' }, { tool: 'Look', input: { at: 3 } }, { tool: 'Wait' }, change],
      [{ text: 'Again' }],
    ])
    await send('Go')
    const agent = parts.useAgentStore
    // The questions come one after another: the first round refuses Change(1), the second allows
    // Change(2). Each round waits for a pending call, since the second question is asked only
    // after the first has its answer.
    for (const isAllowed of [false, true]) {
      await vi.waitUntil(() => agent.getState().pendingToolCalls.length, SOON)
      agent.getState().resolveApproval(agent.getState().pendingToolCalls[0]?.id ?? '', isAllowed)
    }
    await vi.waitUntil(() => isCalled('Wait'), SOON)
    // Both answers of the model share one assistant message, while the results stand in one user
    // message for each round. The result of Look is saved already although Wait of the same round
    // still runs, so a crash at this point would not lose it.
    const answer = 'assistant: First  Break() Change(1) Change(2) then  Look(3) Wait() Change(2)'
    const first = `user: ={"error":"It is stuck"} =${ending('denied').error} =changed 2`
    expect(await stored(id)).toEqual(['user: Go', answer, first, 'user: =seen 3'])

    parts.stopStreaming()
    // Checked without waiting: the run has to be gone as soon as the call that stops it returns.
    expect(parts.hasActiveSessionRun(id)).toBe(false)
    // The last two calls are Wait, which was stopped while running, and the Change behind it,
    // which never began. Neither may be left as running or pending.
    expect(
      agent
        .getState()
        .executedToolCalls.slice(-2)
        .map(({ status }) => status),
    ).toEqual(['error', 'error'])
    await send('And now?')
    await ended(id)
    // Once the work was stopped, each call has a result, also the one that never began. The two
    // endings differ, so the model can tell a call that may have had effects from one that had
    // none.
    const course = [
      'user: Go',
      `${answer} <cut_off>`,
      first,
      `user: =seen 3 =${ending('stopped').error} =${ending('notBegun').error}`,
      'user: And now?',
      'assistant: Again',
    ]
    expect(transcript(id)).toEqual(course)
    expect(await stored(id)).toEqual(course)
    // The three wire formats carry results in different shapes, so only the reasons are looked for
    // in the serialized body.
    const request = JSON.stringify(page.model.requests.at(-1)?.body)
    for (const reason of [
      'It is stuck',
      'Permission denied',
      ending('stopped').error,
      ending('notBegun').error,
    ])
      expect(request).toContain(reason)
  },
)

test('what the user writes meanwhile comes next, before anything that the model still had in mind', async () => {
  const id = open()
  // The model holds its answer back until this promise resolves. The messages sent in between are
  // thus certain to arrive during the work and to be queued.
  const written = Promise.withResolvers<void>()
  page.model.setScript([
    [{ until: written.promise }, { tool: 'Look' }],
    [{ text: 'Other things' }],
    [{ text: 'Last' }],
  ])
  const changes = vi.fn()
  const unsubscribe = parts.subscribePendingSessionMessages(changes)
  await send('Go')
  for (const text of ['Not this', 'Wrong', 'Then this']) await send(text)
  const waiting = parts.getPendingSessionMessages(id)
  parts.removePendingSessionMessage(id, waiting[0]?.id ?? '')
  parts.updatePendingSessionMessageText(id, waiting[1]?.id ?? '', 'Do this')
  expect(parts.getPendingSessionMessages(id).map(({ text }) => text)).toEqual(['Do this', 'Then this'])
  // Five changes: three messages join the queue, one is removed and one is reworded. 'Go' does not
  // count, since it starts the work at once and never waits.
  expect(changes).toHaveBeenCalledTimes(5)
  unsubscribe()
  written.resolve()

  await vi.waitFor(() => expect(transcript(id).at(-1)).toBe('assistant: Last'), SOON)
  // 'Do this' interrupts the work behind the result of Look, hence the cut_off mark in front of it
  // and the place before 'Other things'. 'Then this' waits until that answer is complete, and its
  // reminder is part of the message text, so it shows up here.
  expect(transcript(id)).toEqual([
    'user: Go',
    'assistant:  Look() <cut_off>',
    'user: =seen undefined',
    'user: Do this',
    'assistant: Other things',
    expect.stringMatching(
      /^user: <system-reminder>\nA new user message was queued[\s\S]*<\/system-reminder> Then this$/,
    ),
    'assistant: Last',
  ])
})

// Interrupting between two calls of one answer would leave calls without results. The message sent
// while the first call waits for approval therefore has to come behind all three results.
test('a message waits for the calls of the answer under way, and the work goes on with it', async () => {
  const id = open()
  page.model.setScript([
    [
      { tool: 'Change', input: { at: 1 } },
      { tool: 'Look', input: { at: 2 } },
      { tool: 'Change', input: { at: 3 } },
    ],
    [{ text: 'Right' }],
  ])
  await send('Go')
  const { resolveApproval } = parts.useAgentStore.getState()
  const asked = () => parts.useAgentStore.getState().pendingToolCalls[0]
  await vi.waitFor(() => expect(asked()).toBeDefined(), SOON)
  // The question about Change(1) is still open at this moment, so the work can neither have ended
  // nor have gone on to the next request.
  await send('And then 4')
  // One approval is enough for both Change calls: the third result is there without another answer
  // from the test.
  resolveApproval(asked()?.id ?? '', true)
  await vi.waitFor(() => expect(transcript(id).at(-1)).toBe('assistant: Right'), SOON)
  expect(transcript(id).slice(1, 3)).toEqual([
    'assistant:  Change(1) Look(2) Change(3) <cut_off>',
    'user: =changed 1 =seen 2 =changed 3',
  ])
  // Serializing escapes line breaks, so `.*` can span the body up to the new message. The
  // explanation of the interruption goes to the model as a reminder, which the transcript leaves
  // out.
  expect(JSON.stringify(page.model.requests.at(-1)?.body)).toMatch(
    /Your work was interrupted for this message.*And then 4/,
  )
})

test('a question that is answered by ending the work is answered with no', async () => {
  const id = open()
  page.model.setScript([[{ tool: 'Change', input: { at: 1 } }, { tool: 'Look' }]])
  await send('Go')
  const asked = () => parts.useAgentStore.getState().pendingToolCalls[0]
  await vi.waitFor(() => expect(asked()).toBeDefined(), SOON)
  // The refusal and the stop follow each other without a pause. The refused call must still be
  // recorded as denied rather than as stopped, and only the Look behind it as not begun.
  parts.useAgentStore.getState().resolveApproval(asked()?.id ?? '', false)
  parts.stopStreaming()
  await ended(id)
  expect((await stored(id))[2]).toBe(`user: =${ending('denied').error} =${ending('notBegun').error}`)
})

test('a message that could not leave its queue goes before the one that is written next', async () => {
  const id = open()
  const written = Promise.withResolvers<void>()
  page.model.setScript([
    [{ until: written.promise }, { text: 'One' }],
    [{ tool: 'Look' }],
    [{ text: 'Done' }],
  ])
  for (const text of ['First', 'Second']) await send(text)
  // Without a key no new request can start. The answer under way is still held back here, so the
  // change comes before the turn of 'Second'.
  parts.useProviderStore.getState().updateProvider('ours', { apiKey: '' })
  written.resolve()
  await ended(id)
  // That something does not happen cannot be polled for, so the test allows some time in which the
  // queue could wrongly lose its message.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(parts.getPendingSessionMessages(id).map(({ text }) => text)).toEqual(['Second'])

  // The key is back, but the queue is not started by that alone in this test; it is the next
  // message that sets it going, and 'Third' has to line up behind 'Second'.
  useFormat('openai-chat')
  await send('Third')
  await vi.waitFor(() => expect(transcript(id).at(-1)).toBe('assistant: Done'), SOON)
  const asked = transcript(id).filter((line) => /First|Second|Third/.test(line))
  // A message from the queue can have a reminder in front of its text, so only the last word of
  // each line is compared.
  expect(asked.map((line) => line.split(' ').at(-1))).toEqual(['First', 'Second', 'Third'])
})

test('in place of a provider that is switched off the chosen one answers, and the conversation keeps it', async () => {
  const { useProviderStore, useChatStore } = parts
  const id = open()
  const provider = useProviderStore.getState().getActiveProvider()
  if (!provider) throw new Error('None is chosen')
  // The address does not lead to the scripted model. If the work went to this provider in spite of
  // its being off, the expected answer could not arrive.
  const off = { ...provider, id: 'off', baseUrl: 'http://127.0.0.1:9', enabled: false }
  useProviderStore.getState().addProvider(off)
  useChatStore.getState().updateSessionModel(id, 'off', 'scripted')
  // Another conversation is put on screen, since only one in the background keeps its own model.
  open()
  page.model.setScript([{ text: 'Here' }])
  await send('Go', id)
  await ended(id)
  expect(transcript(id).at(-1)).toBe('assistant: Here')
  // The replacement is saved with the conversation: its provider changes from 'off' to 'ours',
  // instead of being looked for again with each message.
  expect(useChatStore.getState().sessions.find((session) => session.id === id)?.providerId).toBe('ours')
})

test('a call that is asked about each time is asked about even where all others are allowed', async () => {
  const { useSettingsStore, useAgentStore } = parts
  useSettingsStore.getState().updateSettings({ autoApprove: true })
  const id = open()
  // Each call gets the name of its tool as input, so the results 'changed Change' and 'governs
  // Govern' show which of them have run.
  const call = (tool: string) => ({ tool, input: { at: tool } })
  page.model.setScript([[call('Change'), call('Govern'), call('Change')], [{ text: 'Done' }]])
  await send('Go', id)
  const pending = () => useAgentStore.getState().pendingToolCalls
  await vi.waitUntil(() => pending().length, SOON)
  // With automatic approval, the first Change passes without a question and only Govern is left
  // pending. Its refusal does not stop the round either, as the Change behind it still runs.
  expect(pending().map(({ name }) => name)).toEqual(['Govern'])
  useAgentStore.getState().resolveApproval(pending()[0]?.id ?? '', false)
  await ended(id)
  expect(transcript(id).join()).toMatch(/=changed Change =Permission denied by user\. .* =changed Change/)
  // The preparation before each test resets only the provider, so the setting has to be put back
  // here or later tests would no longer be asked about their calls.
  useSettingsStore.getState().updateSettings({ autoApprove: false })
})

test('a conversation that becomes a chat while its agent works takes the tools away', async () => {
  const id = open()
  const switched = Promise.withResolvers<void>()
  const look = (at: string) => ({ tool: 'Look', input: { at } })
  // The second answer is held back until the mode has changed. Its call is thus made by a model
  // that was still offered tools, in a conversation that has none any more.
  page.model.setScript([[look('home')], [{ until: switched.promise }, look('away')], [{ text: 'So far' }]])
  await send('Go', id)
  // The first call has to be finished before the switch, otherwise its result could be affected by
  // the new mode as well.
  await vi.waitUntil(() => transcript(id).join().includes('seen home'), SOON)
  parts.useChatStore.getState().updateSessionMode(id, 'chat')
  switched.resolve()
  await ended(id)
  // The call made after the switch is not run, but it does get a result that names the reason. The
  // model can then close with words instead of being left with an unanswered call.
  expect(transcript(id).slice(1)).toEqual([
    'assistant:  Look(home) Look(away) So far',
    'user: =seen home',
    expect.stringContaining('the user has switched this conversation to Chat'),
  ])
})

test('who switches a provider off ends the work that it is at, and reads why', async () => {
  const id = open()
  const off = Promise.withResolvers<void>()
  const look = { tool: 'Look', input: { at: 'home' } }
  // The text arrives before the pause, which gives the test a sign that the answer is under way.
  // The second answer must never be fetched.
  page.model.setScript([[{ text: 'I look.' }, { until: off.promise }, look], [{ text: 'Too late' }]])
  await send('Go', id)
  await vi.waitUntil(() => transcript(id).at(-1)?.includes('I look.'), SOON)
  const count = page.model.requests.length
  parts.useProviderStore.getState().updateProvider('ours', { enabled: false })
  off.resolve()
  await ended(id)
  // The request under way may finish and even its call is run, as 'seen home' shows, but no
  // further request goes to the provider once it is off.
  expect(page.model.requests.length).toBe(count)
  // The sentence tells the user that the provider of this model was switched off during the work.
  // It stands in the assistant message and therefore comes before the result, which belongs to the
  // user message behind it.
  expect(transcript(id).join()).toMatch(/!scripted 的服务商在工作期间被禁用.*=seen home/)
})

// The service checks signatures against their thoughts, so merging the two thoughts of one answer,
// or swapping their signatures, would make the history unusable.
test('each thought of an answer goes back with the signature of its own, in the same turn and in the next', async () => {
  useFormat('anthropic')
  const id = open()
  const think = (thinking: string): Step => ({ thinking, signature: `for ${thinking}` })
  page.model.setScript([
    [think('One'), { text: 'So' }, think('Two'), { tool: 'Look' }],
    [{ text: 'Done' }],
    [{ text: 'Bye' }],
  ])
  // The loop looks at two different requests. After 'Go' the last one carries the result of Look
  // within the same turn; after 'Thanks' it is the first of the next turn. The first answer has to
  // be identical in both.
  for (const text of ['Go', 'Thanks']) {
    await send(text)
    await ended(id)
    expect(page.model.requests.at(-1)?.body).toHaveProperty('messages[1].content', [
      { type: 'thinking', thinking: 'One', signature: 'for One' },
      { type: 'text', text: 'So' },
      { type: 'thinking', thinking: 'Two', signature: 'for Two' },
      expect.objectContaining({ type: 'tool_use' }),
    ])
  }
})

test('a signature stays with its thought when nothing else of it is shown, and when an attempt broke off before', async () => {
  useFormat('anthropic')
  const id = open()
  // The first two thoughts have a signature but no text, and dropping them as empty would lose the
  // signatures. The third answer breaks off before its thought is signed, so the fourth repeats it
  // with 'Hmm', and nothing of the unsigned 'Hm' may be sent later.
  page.model.setScript([
    [{ thinking: '', signature: 'first' }, { tool: 'Look' }],
    [{ thinking: '', signature: 'second' }, { tool: 'Look' }],
    [{ thinking: 'Hm' }, { error: { type: 'overloaded_error', message: 'Busy' } }],
    [{ thinking: 'Hmm', signature: 'for Hmm' }, { text: 'Done' }],
    [{ text: 'Bye' }],
  ])
  for (const text of ['Go', 'Thanks']) {
    await send(text)
    await ended(id)
  }
  const { body } = page.model.requests.at(-1) as { body: { messages: { content: object[] }[] } }
  // Content can also be a plain string, which falls apart into nothing but itself here. Wrapping
  // each item in Object then keeps the `in` operator from throwing on such a string.
  const blocks = body.messages.flatMap(({ content }) => content)
  expect(blocks.filter((block) => 'thinking' in Object(block))).toEqual([
    { type: 'thinking', thinking: '', signature: 'first' },
    { type: 'thinking', thinking: '', signature: 'second' },
    { type: 'thinking', thinking: 'Hmm', signature: 'for Hmm' },
  ])
})

test('an attempt that breaks off stays until the next one begins, and then gives way to it', async () => {
  const id = open()
  const busy: Step = { error: { type: 'overloaded_error', message: 'Busy' } }
  const begun = Promise.withResolvers<void>()
  // One question leads to three requests: the call, the attempt that fails behind a text and a
  // call, and its repetition. The last is held back so that the state between the attempts can be
  // seen.
  page.model.setScript([
    [{ text: 'So' }, { tool: 'Look' }],
    [{ text: 'I begin' }, { tool: 'Look' }, busy],
    [{ until: begun.promise }, { text: 'I answer' }],
  ])
  const first = page.model.requests.length
  const readWaits = () => parts.useWaitingStore.getState().waits.map(({ text }) => text)
  await send('Go')
  // While the pause before the next attempt lasts, the conversation names its reason; the entry
  // has to be gone once the repeated request is out.
  await vi.waitFor(() => expect(readWaits()).toEqual(['busyService']), SOON)
  await vi.waitUntil(() => page.model.requests.length === first + 3, SOON)
  expect(readWaits()).toEqual([])
  // The request of the new attempt has been received but not answered yet, so the remains of the
  // broken one are still shown. Removing them earlier would leave the user with a gap during the
  // wait.
  expect(transcript(id)[1]).toBe('assistant: So Look() I begin Look()')
  begun.resolve()
  await ended(id)
  // With the first word of the new attempt, 'I begin' and the second Look disappear. That Look was
  // never run, as there is only one result.
  expect(await stored(id)).toEqual(['user: Go', 'assistant: So Look() I answer', 'user: =seen undefined'])
})

test.each(['anthropic', 'openai-responses'] as const)(
  '%s: thoughts in a row, hidden ones and those with tags in them go back as they came',
  async (format) => {
    useFormat(format)
    parts.useSettingsStore.setState({ thinkingEnabled: true })
    const id = open()
    // The first two steps are pieces of one thought, since the signature comes only with the
    // second. The tags in the text are plain words of the model and must not be taken for the
    // borders of a thought.
    const thoughts: Step[] = [
      { thinking: 'Is `<think>` ' },
      { thinking: 'a tag? </think>\n', signature: 'first' },
      { thinking: 'It is.', signature: 'second' },
      { hiddenThinking: 'third' },
      { thinking: '', signature: 'fourth' },
    ]
    page.model.setScript([
      [{ text: 'Let me see.' }, ...thoughts, { tool: 'Look' }],
      [{ text: 'Done' }],
      [{ text: 'Bye' }],
    ])
    for (const text of ['Go', 'Thanks']) {
      await send(text)
      await ended(id)
      // Cutting off the outer brackets leaves the bare sequence of items. The body contains it
      // only if they stand directly behind each other, in this order and with nothing in between.
      const inARow = JSON.stringify(AS_THEY_CAME[format]).slice(1, -1)
      expect(JSON.stringify(page.model.requests.at(-1)?.body)).toContain(inARow)
    }
    expect(transcript(id).at(-1)).toBe('assistant: Bye')
  },
)

/**
 * The comparison is made on serialized text, so the order of the keys counts here as well. For the
 * Responses format, a hidden thought and one without text both become an empty summary, told apart
 * only by their encrypted content. The constant may stand below its test because it is read only
 * when the test runs.
 */
const AS_THEY_CAME = {
  anthropic: [
    { type: 'text', text: 'Let me see.' },
    { type: 'thinking', thinking: 'Is `<think>` a tag? </think>\n', signature: 'first' },
    { type: 'thinking', thinking: 'It is.', signature: 'second' },
    { type: 'redacted_thinking', data: 'third' },
    { type: 'thinking', thinking: '', signature: 'fourth' },
  ],
  'openai-responses': [
    { type: 'message', role: 'assistant', content: 'Let me see.' },
    ...[['Is `<think>` a tag? </think>\n'], ['It is.'], [], []].map((summary, index) => ({
      type: 'reasoning',
      summary: summary.map((text) => ({ type: 'summary_text', text })),
      encrypted_content: ['first', 'second', 'third', 'fourth'][index],
    })),
  ],
}

test('what is said before a thought stays before it', async () => {
  useFormat('anthropic')
  const id = open()
  // Two answers flow into one assistant message here. The text 'So' opens the second of them and
  // must neither join the first nor slip behind the thought that follows it.
  page.model.setScript([
    [{ tool: 'Look' }],
    [{ text: 'So' }, { thinking: 'Hm', signature: 'for Hm' }, { tool: 'Look' }],
    [{ text: 'Done' }],
  ])
  await send('Go')
  await ended(id)
  expect(transcript(id)[1]).toBe('assistant:  Look() So <thinking> Look() Done')
})

test('a call that broke off waits for nothing while its second attempt works, and a report for no message', async () => {
  const id = open()
  // The long input stretches the call, so that the connection breaks while the input is still
  // being written and the call can never be run.
  const broken: Step[] = [
    { tool: 'Look', input: { at: 'x'.repeat(2000) } },
    { cutAt: 900, how: 'break' },
  ]
  page.model.setScript([broken, [{ tool: 'Wait' }]])
  // Two messages are sent at the same moment, one of them marked as coming from 'team'. Both have
  // to be accepted, although only one can start the work and the other has to find its place
  // beside it.
  const sent = await Promise.all([parts.sendMessage('Report', [], 'team', id), send('Go', id)])
  expect(sent).toEqual([true, true])
  const states = () => parts.useAgentStore.getState().executedToolCalls.map(({ status }) => status)
  // The call that broke off ends as an error instead of staying open, while the Wait of the second
  // attempt is running. A call left pending would keep the conversation waiting for something that
  // cannot come.
  await vi.waitFor(() => expect(states()).toEqual(['error', 'running']), SOON)
  // Wait does not end by itself, so the work has to be ended here for the tests that follow.
  parts.endSessionWork(id)
})

test('what is written in plan mode only plans, also when its turn comes behind another conversation', async () => {
  const id = open()
  parts.useUIStore.getState().enterPlanMode()
  const first = page.model.requests.length
  // The delay keeps the first answer going long enough for the second message to be queued behind
  // it.
  page.model.setScript([[{ delay: 200 }, { text: 'First' }], [{ text: 'Second' }]])
  await send('Plan this', id)
  await send('And that', id)
  // With another conversation on screen, the queued message starts from the background. Whether it
  // only plans must therefore depend on how it was written and not on what the screen shows by
  // then.
  open()
  await vi.waitFor(() => expect(transcript(id).at(-1)).toBe('assistant: Second'), SOON)
  const requests = page.model.requests.slice(first)
  // Planning shows in the requests themselves: neither of them offers the model a tool.
  expect(requests.map((request) => readConversation(request).tools)).toEqual([[], []])
})

test('conversations at work do not disturb each other, and one that is deleted ends its request', async () => {
  const script = (text: string): Step[] => [{ text }, { delay: 300 }, { text: '.' }]
  // The three conversations send at the same time, so their requests can arrive in any order and a
  // list of answers would not fit. The script recognizes each by a word of its question; 'once
  // more' still gets 'One', because its history holds neither of the other words.
  page.model.setScript((request) => {
    const said = JSON.stringify(request.body)
    if (said.includes('endless')) return [{ text: 'So' }, { wait: 'forever' }]
    return script(said.includes('zwei') ? 'Two' : 'One')
  })
  const [first, second, endless] = [open(), open(), open()]
  await Promise.all([send('first', first), send('zwei', second), send('endless', endless)])
  // The first answer pauses for a moment in its middle, so this message arrives during the work
  // and has to wait for its turn.
  await send('once more', first)
  // The request must have reached the server before the conversation is deleted, otherwise there
  // would be no connection whose end could be observed.
  const request = await vi.waitUntil(
    () => page.model.requests.find(({ body }) => JSON.stringify(body).includes('endless')),
    SOON,
  )
  parts.useChatStore.getState().deleteSession(endless)
  // Resolves when the client closes the connection. Without that, the model would go on writing
  // for a conversation that no longer exists.
  await request.hungUp
  expect(parts.hasActiveSessionRun(endless)).toBe(false)
  // Four messages are two questions with their answers. Waiting for the run alone could end too
  // early, in the gap between the first answer and the queued question.
  await vi.waitFor(() => expect(transcript(first)).toHaveLength(4), SOON)
  await ended(first)
  expect(transcript(second)).toEqual(['user: zwei', 'assistant: Two.'])
  expect(transcript(first).at(-1)).toBe('assistant: One.')
})

test('a question can be answered anew with its pictures, or worded differently, and a refusal loses nothing', async () => {
  const id = open()
  const { sendMessage, retryLastMessage, editAndResend } = parts
  page.model.setScript([
    [{ text: 'A dog' }],
    [{ text: 'A cat' }],
    [{ text: 'So ' }, { wait: 'forever' }],
    [{ text: 'Yes' }],
    [{ text: 'Tom' }],
  ])
  const picture = { id: '1', mediaType: 'image/png', dataUrl: 'data:image/png;base64,iVBORw0K' }
  await sendMessage('What is it?', [picture])
  await ended(id)
  const { updateSessionTitle } = parts.useChatStore.getState()
  const title = () => parts.useChatStore.getState().sessions.find((session) => session.id === id)?.title
  await vi.waitFor(() => expect(title()).toBe('Named'), SOON)
  // The title is set back to the one of a new conversation, so that the next check can show that
  // another answer leads to a name again.
  updateSessionTitle(id, 'New Conversation')
  await retryLastMessage()
  await ended(id)
  await vi.waitFor(() => expect(title()).toBe('Named'), SOON)
  const answered = ['user: <image> What is it?', 'assistant: A cat']
  expect(transcript(id)).toEqual(answered)

  // Without a key, neither another answer nor the edited question can be sent. Both attempts have
  // to leave the conversation as it was, since the old answer would otherwise be lost for nothing.
  parts.useProviderStore.getState().updateProvider('ours', { apiKey: '' })
  await retryLastMessage()
  await editAndResend('Is it a cat?')
  expect(transcript(id)).toEqual(answered)
  useFormat('openai-chat')

  await send('Sure?')
  await vi.waitFor(() => expect(transcript(id).at(-1)).toBe('assistant: So '), SOON)
  // The answer to 'Sure?' hangs forever, so editing has to end the running work itself before the
  // new wording can be sent. The half text 'So ' goes together with the old question.
  await editAndResend('Are you sure?')
  await ended(id)
  expect(await stored(id)).toEqual([...answered, 'user: Are you sure?', 'assistant: Yes'])

  // An earlier question is edited by its id. Everything behind it goes, also the later question
  // with its answer, while the picture stays with the new wording.
  const [question] = parts.useChatStore.getState().getSessionMessages(id)
  await editAndResend('Who is it?', question?.id)
  await ended(id)
  expect(await stored(id)).toEqual(['user: <image> Who is it?', 'assistant: Tom'])
})

test('the tasks of an answer go with it, and no others', async () => {
  parts.registerTaskTools(parts.toolRegistry)
  const id = open()
  const plan = (subject: string) => ({ tool: 'TaskCreate', input: { subject, description: 'x' } })
  const done = [{ text: 'Planned' }]
  // Six answers for three questions: the first creates 'stays', the second 'one' and 'two', and
  // its edited form 'other'. Each closes with a text of its own.
  page.model.setScript([[plan('stays')], done, [plan('one'), plan('two')], done, [plan('other')], done])
  for (const text of ['First', 'Build it']) {
    await send(text)
    await ended(id)
  }
  const subjects = () =>
    parts.useTaskStore
      .getState()
      .getTasksBySession(id)
      .map(({ subject }) => subject)
  expect(subjects()).toEqual(['stays', 'one', 'two'])
  // Noted before the edit, the length is also the index of the first request that follows, which
  // shows what the model knew before it created anything.
  const count = page.model.requests.length
  await parts.editAndResend('Build the other one')
  await ended(id)
  // One task is left at this point: 'one' and 'two' went with the answer that had created them,
  // while 'stays' belongs to an earlier answer and is kept.
  expect(JSON.stringify(page.model.requests[count]?.body)).toContain('Task List: 1 tasks')
  expect(subjects()).toEqual(['stays', 'other'])
})

test.each(['chat', 'tavrin'] as const)(
  '%s: an answer goes when the new one begins, and not before',
  async (mode) => {
    const id = parts.useChatStore.getState().createSession(mode)
    const begun = Promise.withResolvers<void>()
    const refused: Step[] = [{ status: 401, body: { error: { message: 'Bad key' } } }]
    const steps: Step[] = [{ until: begun.promise }, { text: 'Two' }]
    // The three refusals serve two repeated attempts and one edited question. Only the last
    // request gets a real answer, and only once the test lets it begin.
    page.model.setScript([[{ text: 'One' }], refused, refused, refused, steps])
    await send('Which?')
    await ended(id)
    const answered = ['user: Which?', 'assistant: One']
    // One or two blanks are accepted, as an empty text may or may not stand before the failure,
    // depending on the mode.
    const failed = expect.stringMatching(/^assistant: {1,2}!.*Bad key/)
    // Done twice to show that failures do not pile up: the second replaces the first, and the
    // answer 'One' is kept both times.
    for (const _attempt of [1, 2]) {
      await parts.retryLastMessage()
      await ended(id)
      expect(await stored(id)).toEqual([...answered, failed])
    }
    await parts.editAndResend('Which one?')
    await ended(id)
    // The reworded question is saved behind the old exchange instead of in its place, because it
    // has no answer yet that could replace the old one.
    expect(await stored(id)).toEqual([...answered, 'user: Which one?', failed])

    await parts.retryLastMessage()
    // The request has arrived but is not answered yet. This is the moment at which the old
    // messages must still be stored, next to a new answer that is empty so far.
    await vi.waitUntil(() => page.model.requests.at(-1)?.answeredAt === undefined, SOON)
    expect(await stored(id)).toEqual([...answered, 'user: Which one?', 'assistant: '])
    begun.resolve()
    await ended(id)
    expect(await stored(id)).toEqual(['user: Which one?', 'assistant: Two'])
    // The model gets nothing of what was replaced. The pattern is sensitive to case and
    // punctuation, so the valid question 'Which one?' does not match it.
    expect(JSON.stringify(page.model.requests.at(-1)?.body)).not.toMatch(/Which\?|One|Bad key/)
  },
)

test.each<ProviderType>(['anthropic', 'openai-chat', 'openai-responses'])(
  '%s: who asks again after a failure has the work go on behind its last step, and pays for nothing unseen',
  async (type) => {
    useFormat(type)
    const id = open()
    const look = (at: number): Step => ({ tool: 'Look', input: { at } })
    const refused: Step[] = [{ status: 401, body: { error: { message: 'Bad key' } } }]
    const cost = (input: number): Step => ({ usage: { input, output: 1 } })
    // The answers are used up as follows: 'Go' takes the first step and a refusal, the first retry
    // another refusal, the second retry a step and a refusal, and the third retry 'Done'. The last
    // answer is for a retry after the work was complete.
    page.model.setScript([
      [{ text: 'First ' }, look(1), cost(10)],
      refused,
      refused,
      [{ text: 'then ' }, look(2), cost(20)],
      refused,
      [{ text: 'Done' }, cost(30)],
      [{ text: 'Otherwise' }, cost(40)],
    ])
    // Adds up the input tokens noted at the messages that are still there. Steps that were kept
    // must count once, and replaced ones must not vanish from the sum.
    const used = () => {
      const usages = parts.useChatStore
        .getState()
        .getSessionMessages(id)
        .map(({ usage }) => usage)
      return usages.reduce((sum, usage) => sum + (usage?.inputTokens ?? 0), 0)
    }
    await send('Go')
    await ended(id)
    // The braces in the callers' patterns stand for two blanks, and the dots for the brackets of a
    // call, which would otherwise have a meaning of their own in the expression.
    const failed = (before: string) => expect.stringMatching(`^assistant: ${before} !.*Bad key`)
    const first = ['assistant: First  Look(1)', 'user: =seen 1']
    // Each course is the state after one more retry. A failure stays until a later attempt brings
    // something new, and a finished step such as Look(1) is kept and not run again.
    for (const course of [
      [failed('First {2}Look.1.'), 'user: =seen 1', failed('')],
      [...first, failed('then {2}Look.2.'), 'user: =seen 2'],
      [...first, 'assistant: then  Look(2)', 'user: =seen 2', 'assistant: Done'],
    ]) {
      await parts.retryLastMessage()
      await ended(id)
      expect(await stored(id)).toEqual(['user: Go', ...course])
    }
    const [request] = page.model.requests.slice(-1)
    expect(request && readConversation(request)).toMatchObject({ asked: 'Go', result: 'seen 2' })
    expect(JSON.stringify(request?.body)).toMatch(/Go.*First .*seen 1.*then .*seen 2/)
    // The three successful answers cost 10, 20 and 30. Going on behind the last step adds each of
    // them once.
    expect(used()).toBe(60)

    // The work is complete now, so the same action means something else: the whole answer is
    // replaced by a new one. What the old one had cost remains in the sum, 60 and 40 making 100.
    await parts.retryLastMessage()
    await ended(id)
    expect(await stored(id)).toEqual(['user: Go', 'assistant: Otherwise'])
    expect(used()).toBe(100)
  },
)

// The first two cases need the user to stop the work, and the last two end by themselves through
// the reason that the model gives.
test.each<[string, Step[]]>([
  ['the user in the middle of a call', [{ text: 'then ' }, { tool: 'Wait' }]],
  ['the user in the middle of a text', [{ text: 'then ' }, { wait: 'forever' }]],
  ['its limit', [{ text: 'then ' }, { stop: 'length' }]],
  ['a filter', [{ text: 'then ' }, { stop: 'content_filter' }]],
])('an answer that was ended by %s keeps its steps when the user asks again', async (_name, rest) => {
  const hasCall = rest.some((step) => 'tool' in step)
  const id = open()
  page.model.setScript([[{ text: 'First ' }, { tool: 'Look', input: { at: 1 } }], rest, [{ text: 'Done' }]])
  await send('Go')
  await vi.waitFor(() => expect(transcript(id).join()).toContain('then '), SOON)
  if (hasCall) await vi.waitUntil(() => isCalled('Wait'), SOON)
  // Stopping is needed only where the script has no end of its own; the check reads that from the
  // steps.
  if (!rest.some((step) => 'stop' in step)) parts.stopStreaming()
  await ended(id)
  await parts.retryLastMessage()
  await ended(id)
  // A stopped call stays as a step together with its result. A text that broke off is no step:
  // 'then ' goes, and the work starts again behind the result of Look.
  const steps = hasCall
    ? ['assistant: First  Look(1) then  Wait()', 'user: =seen 1', `user: =${ending('stopped').error}`]
    : ['assistant: First  Look(1)', 'user: =seen 1']
  expect(await stored(id)).toEqual(['user: Go', ...steps, 'assistant: Done'])
  const [request] = page.model.requests.slice(-1)
  expect(JSON.stringify(request?.body)).toMatch(hasCall ? /seen 1.*Stopped by the user/ : /seen 1/)
})

test('work that ends behind a call without a word has ended for the next message, and another answer goes on from it', async () => {
  const id = open()
  const look = (at: number): Step[] => [{ tool: 'Look', input: { at } }]
  // The first question ends with an empty answer behind its call, the last one with a single
  // blank. Both count as an ending without a word.
  page.model.setScript([look(1), [], [{ text: 'Four' }], look(2), [{ text: ' ' }], [{ text: 'Ordered' }]])
  for (const text of ['Order chairs', 'What is 2+2?']) {
    await send(text)
    await ended(id)
  }
  // The model had ended its work on its own, so the next question must not be accompanied by a
  // remark that something was interrupted.
  expect(JSON.stringify(page.model.requests.at(-1)?.body)).not.toMatch(/not finished|broke off|stopped/)
  await send('And tables')
  await ended(id)
  await parts.retryLastMessage()
  await ended(id)
  const steps = ['assistant:  Look(2)', 'user: =seen 2']
  // Asking again continues behind the call. Look(2) is there once and was not repeated, and only
  // the missing words 'Ordered' were added.
  expect((await stored(id)).slice(-4)).toEqual(['user: And tables', ...steps, 'assistant: Ordered'])
})

// The flag says whether the remark is expected. It is missing where the user has already got
// something, either through a tool that answers him or through words between the steps; a Show
// that failed gives him nothing.
test.each<[string, Step[], boolean]>([
  ['a look at a file', [{ tool: 'Look' }], true],
  ['what it has shown', [{ tool: 'Show' }], false],
  ['what it could not show', [{ tool: 'Show', input: { at: 'nowhere' } }], true],
  ['words between its steps', [{ text: 'It is blue.' }, { tool: 'Look' }], false],
])('the conversation says when a model ends without an answer: behind %s', async (_name, steps, isSaid) => {
  const id = open()
  // The second answer is a thought without text, which the user does not count as an answer.
  // Whether the silence is remarked then depends on the first.
  page.model.setScript([steps, [{ thinking: 'Hm' }]])
  await send('Which colour is it?')
  await ended(id)
  const answer = parts.useChatStore.getState().getSessionMessages(id)[1]
  const remark = { type: 'cut_off', reason: 'silent' }
  expect(answer && blocksOf(answer).some((block) => isDeepStrictEqual(block, remark))).toBe(isSaid)
})

test('an answer holds where another one was wanted and stopped before its first word', async () => {
  const id = open()
  page.model.setScript([[{ text: 'All is ordered' }], [{ wait: 'forever' }], [{ text: 'Sure' }]])
  await send('Order chairs')
  await ended(id)
  // The request for another answer has to be on its way before it is stopped, and comparing with
  // the earlier length shows that it has arrived.
  const { length } = page.model.requests
  await parts.retryLastMessage()
  await vi.waitUntil(() => page.model.requests.length > length, SOON)
  parts.stopStreaming()
  await send('Thanks')
  await ended(id)
  // The lookahead makes sure that no remark about unfinished work follows the old answer. The
  // attempt that was stopped before its first word leaves no trace, neither in the history nor as
  // a reminder.
  expect(JSON.stringify(page.model.requests.at(-1)?.body)).toMatch(/All is ordered(?!.*not finished).*Thanks/)
})

test('the model learns that its text or its work was stopped, also in the middle of a call', async () => {
  const id = open()
  // Three different moments are stopped here: a text in its middle, the wait for an answer behind
  // a finished call, and a call that is running. The id in the input of Look makes its result
  // recognizable among the requests of the whole file.
  page.model.setScript([
    [{ text: 'I write c.txt and then del' }, { wait: 'forever' }],
    [{ tool: 'Look', input: { at: id } }],
    [{ wait: 'forever' }],
    [{ tool: 'Wait' }],
    [{ text: 'Sorry' }],
  ])
  await send('Go')
  await vi.waitFor(() => expect(transcript(id).at(-1)).toContain('del'), SOON)
  parts.stopStreaming()
  await send('Not so')
  // The result of Look appears in a request only when the next answer has been asked for, so the
  // stop comes after the call and before any new word.
  await vi.waitUntil(() => isAsked(`seen ${id}`), SOON)
  parts.stopStreaming()
  await send('Not so either')
  await vi.waitUntil(() => isCalled('Wait'), SOON)
  parts.stopStreaming()
  await send('What now?')
  await ended(id)
  expect(await stored(id)).toEqual([
    'user: Go',
    'assistant: I write c.txt and then del <cut_off>',
    'user: Not so',
    `assistant:  Look(${id}) <cut_off>`,
    `user: =seen ${id}`,
    'user: Not so either',
    'assistant:  Wait() <cut_off>',
    `user: =${ending('stopped').error}`,
    'user: What now?',
    'assistant: Sorry',
  ])
  // The model reads a different remark for a text that is not whole than for work that was not
  // finished, and each stands between the stopped answer and the message that followed it.
  expect(JSON.stringify(page.model.requests.at(-1)?.body)).toMatch(
    /then del.*its text is not whole.*Not so.*seen .*it was not finished.*Not so.*it was not finished.*What now/,
  )
})

test.each<[string, Step[]]>([
  ['is refused', [{ status: 402, body: { error: { message: 'No balance' } } }]],
  ['was stopped before its first word', [{ wait: 'forever' }]],
])(
  'what was put in other words is gone for every model, also when the answer to these %s',
  async (_name, second) => {
    const id = open()
    page.model.setScript([[{ text: 'HUNTER2 is weak' }], second, [{ text: 'Twelve letters' }]])
    await send('Is HUNTER2 strong?')
    await ended(id)
    // The id makes the question unique, so that waiting for its request below cannot be satisfied
    // by the request of another case.
    await parts.editAndResend(`How long should it be in ${id}?`)
    // A refused request ends the work on its own. Only the case that waits has to be stopped, and
    // that after its request has arrived.
    if (second.some((step) => 'wait' in step)) {
      await vi.waitUntil(() => isAsked(`in ${id}?`), SOON)
      parts.stopStreaming()
    }
    await ended(id)
    expect((await stored(id)).slice(0, 3)).toEqual([
      'user: Is HUNTER2 strong?',
      'assistant: HUNTER2 is weak',
      `user: How long should it be in ${id}?`,
    ])
    // After a restart, models still do not read the replaced messages.
    await parts.useChatStore.getState().loadSessionMessages(id, true)
    await send('And with digits?')
    await ended(id)
    expect(JSON.stringify(page.model.requests.at(-1)?.body)).not.toContain('HUNTER2')
    // The reworded question got no answer before the user asked something else, so the earlier messages stay stored.
    expect((await stored(id)).slice(0, 2)).toEqual(['user: Is HUNTER2 strong?', 'assistant: HUNTER2 is weak'])
    expect(transcript(id).at(-1)).toBe('assistant: Twelve letters')
  },
)

test('what was put in other words goes as well when the new answer begins with a summary', async () => {
  const id = open()
  // Twelve characters a thousand times make 12,000, so two such answers are far too long for the
  // context length that is set later.
  const long = 'So it goes. '.repeat(1000)
  // Requests for an answer offer tools and the one for a summary does not, which is how the script
  // tells them apart.
  page.model.setScript(({ body }) => [{ text: Object(body).tools ? long : 'In short' }])
  for (const text of ['Tell me all', 'And?']) {
    await send(text)
    await ended(id)
  }
  // The limit is set only now, after both long answers were given without being shortened. The
  // edited question is thus the first to need a summary.
  useFormat('openai-chat', 3000)
  await parts.editAndResend('What then?')
  await ended(id)
  // The first exchange stays stored and is skipped by the slice. 'And?' and its answer are gone
  // although the first thing to arrive was the summary and not a word of the new answer.
  expect((await stored(id)).slice(2)).toEqual([
    expect.stringContaining('In short'),
    'user: What then?',
    `assistant: ${long}`,
  ])
})

test('work that a crash has ended in the middle of a call goes on as well', async () => {
  const id = open()
  const chat = parts.useChatStore.getState()
  const call = (at: number) => ({ type: 'tool_use' as const, id: `crash-${at}`, name: 'Look', input: { at } })
  // The state 'open' marks an answer that was never closed, as a crash leaves it. The user did not
  // stop anything here, so the ending has to be worked out from the saved message.
  const message = { id: `${id}-answer`, role: 'assistant' as const, createdAt: 2, state: 'open' as const }
  chat.addMessage(id, { id: `${id}-question`, role: 'user', content: 'Go', createdAt: 1 })
  chat.addMessage(id, { ...message, content: [call(1), { ...call(2), notBegun: true }] })
  await chat.whenStored(id)
  // Reading the messages anew from the database stands for the restart, after which nothing in
  // memory knows of the work.
  await chat.loadSessionMessages(id, true)
  page.model.setScript([[{ text: 'On it' }]])
  await parts.retryLastMessage()
  await ended(id)
  // The two calls get different results: the first may have run and counts as interrupted, the
  // second is marked as not begun. Neither is run again, since the first could already have had
  // its effect.
  expect(await stored(id)).toEqual([
    'user: Go',
    'assistant: Look(1) Look(2)',
    `user: =${ending('interrupted').error} =${ending('notBegun').error}`,
    'assistant: On it',
  ])
})

test('so does work that was stopped in the middle of a call, where only the call says it', async () => {
  const id = open()
  const chat = parts.useChatStore.getState()
  const call = { type: 'tool_use' as const, id: `${id}-call`, name: 'Look', input: { at: 1 } }
  chat.addMessage(id, { id: `${id}-question`, role: 'user', content: 'Go', createdAt: 1 })
  chat.addMessage(id, { id: `${id}-answer`, role: 'assistant', content: [call], createdAt: 2 })
  // The answer has neither an open state nor a cut_off mark. Only the content of this result tells
  // that the work was not finished and can be continued.
  const result = endingResult(call.id, 'stopped')
  chat.addMessage(id, { id: `${id}-result`, role: 'user', content: [result], createdAt: 3 })
  page.model.setScript([[{ text: 'On it' }]])
  await parts.retryLastMessage()
  await ended(id)
  const course = ['user: Go', 'assistant: Look(1)', `user: =${ending('stopped').error}`, 'assistant: On it']
  expect(await stored(id)).toEqual(course)
})

test('a question that had waited in the queue can be worded differently', async () => {
  const id = open()
  const written = Promise.withResolvers<void>()
  page.model.setScript([
    [{ until: written.promise }, { text: 'One' }],
    [{ text: 'Two' }],
    [{ text: 'Three' }],
  ])
  for (const text of ['First', 'Second']) await send(text)
  // 'Second' was sent while the first answer was held back, so it went through the queue. Such a
  // message has to remain a question of its own that can be found and replaced without touching
  // 'First'.
  written.resolve()
  await vi.waitFor(() => expect(transcript(id).at(-1)).toBe('assistant: Two'), SOON)
  await ended(id)
  await parts.editAndResend('Third')
  await ended(id)
  expect(await stored(id)).toEqual(['user: First', 'assistant: One', 'user: Third', 'assistant: Three'])
})

test.each<ProviderType>(['anthropic', 'openai-chat', 'openai-responses'])(
  '%s: a conversation that grows too long is shortened while the work goes on, and the next turn starts from there',
  async (type) => {
    useFormat(type, 1000)
    const id = open()
    // The reported input is small unless a caller says otherwise, so the scripted usage and not
    // the length of the texts decides when the limit is near.
    const look = (at: number, input = 10): Step[] => [
      { text: `${at}` },
      { tool: 'Look', input: { at } },
      { usage: { input, output: 1 } },
    ]
    // The fifth round reports 800 tokens of the 1000 that the model has room for, which sets off
    // the summary. The answer 'All was seen.' serves the request for it, and the sixth round
    // already works with the shortened conversation.
    page.model.setScript([
      [{ text: 'Hi' }],
      ...[1, 2, 3, 4].map((at) => look(at)),
      look(5, 800),
      [{ text: 'All was seen.' }],
      look(6),
      [{ text: 'Done' }, { usage: { input: 10, output: 1 } }],
      [{ text: 'Good' }],
    ])
    await send('Hello')
    await ended(id)
    await send('Look at everything')
    await ended(id)
    // Nothing is deleted for the user. The summary is put between the third and the fourth round,
    // the last two rounds before it was made stay whole, and what comes later joins them.
    expect(await stored(id)).toEqual([
      'user: Hello',
      'assistant: Hi',
      'user: Look at everything',
      'assistant: 1 Look(1) 2 Look(2) 3 Look(3)',
      'user: =seen 1',
      'user: =seen 2',
      'user: =seen 3',
      expect.stringMatching(/^user: \[上下文记忆[\s\S]*All was seen\.$/),
      'assistant: 4 Look(4) 5 Look(5) 6 Look(6) Done',
      'user: =seen 4',
      'user: =seen 5',
      'user: =seen 6',
    ])
    await send('Thanks')
    await ended(id)
    expect(transcript(id).at(-1)).toBe('assistant: Good')
    expect(transcript(id)).toEqual(await stored(id))
    const { body } = page.model.requests.at(-1) ?? {}
    // The model gets the summary in place of rounds one to three, while the question that is being
    // worked on is kept in its own words, behind the summary. 'Hello' from the earlier turn is
    // still there too.
    expect(JSON.stringify(body).match(/Hello|All was seen|Look at everything|seen \d|Thanks/g)).toEqual([
      'Hello',
      'All was seen',
      'Look at everything',
      'seen 4',
      'seen 5',
      'seen 6',
      'Thanks',
    ])
  },
)

test('where a server finds a conversation too long, it is shortened and the work goes on', async () => {
  const id = open()
  const tooLong: Step[] = [{ status: 400, body: { error: { code: 'context_length_exceeded' } } }]
  const look: Step[] = [{ tool: 'Look', input: { at: 'x'.repeat(3000) } }]
  // The first refusal is due to a single long result, the second to all of them together.
  const summary = [{ text: 'Much was seen.' }]
  // Eight requests for one question: a call, the first refusal, three more calls, the second
  // refusal, the summary and the final answer.
  page.model.setScript([look, tooLong, look, look, look, tooLong, summary, [{ text: 'Done' }]])
  await send('Look around')
  await ended(id)
  expect(transcript(id).join()).toContain('Done')
  // The gaps skip to the third request, which follows the first refusal, and to the eighth, which
  // follows the summary.
  const [, , cleared, , , , , last] = page.model.requests.slice(-8).map(({ body }) => JSON.stringify(body))
  // The result consists of 'seen ' with 5 characters and the input of 3000, hence 3005. Shortening
  // it was enough to get past the first refusal without a summary.
  expect(cleared).toContain('[truncated, 3005 chars total]')
  expect(last).toContain('Much was seen.')

  // From here on, each request with tools is refused, whatever was shortened before. The attempts
  // have to come to an end, with a sentence that tells the user that this much cannot be read at
  // once.
  page.model.setScript(({ body }) => (Object(body).tools ? tooLong : summary))
  await send('And now?')
  await ended(id)
  expect(transcript(id).at(-1)).toContain('无法一次读取这么多内容')
})

test('a picture stays where it is a result that a model has no room for', async () => {
  const id = open()
  const data = 'iVBORw0KGgo='
  page.model.setScript(({ body }) => {
    // The size of the last message decides. The question is short and leads to a call, whose
    // result exceeds 20,000 characters and is refused. 'Built' comes only if the result is then
    // between 10,000 and 20,000, that is shortened and not thrown out altogether.
    const { length } = JSON.stringify(Object(body).messages.at(-1))
    if (length > 20_000) return [{ status: 400, body: { error: { code: 'context_length_exceeded' } } }]
    return length > 10_000 ? [{ text: 'Built' }] : [{ tool: 'Look', input: { at: 'x'.repeat(20_000) } }]
  })
  const picture = { id: 'p', dataUrl: `data:image/png;base64,${data}`, mediaType: 'image/png' }
  await parts.sendMessage('Build this', [picture], undefined, id)
  await ended(id)
  expect(transcript(id).join()).toContain('Built')
  // The picture belongs to the question and not to the oversized result, so it must still be in
  // the final request.
  expect(JSON.stringify(page.model.requests.at(-1)?.body)).toContain(data)
})

test('where a model has room for few pictures, the earlier ones give way', async () => {
  const id = open()
  // The last digit makes each picture distinguishable, so `sent` can tell from a body which of the
  // four it holds.
  const data = (at: number) => `iVBORw0KGgo${at}`
  const sent = (request?: ReceivedRequest) =>
    [1, 2, 3, 4].filter((at) => JSON.stringify(request?.body).includes(data(at)))
  page.model.setScript((request) =>
    sent(request).length > 2
      ? [{ status: 400, body: { error: { code: 'context_length_exceeded' } } }]
      : [{ text: 'I see' }],
  )
  for (const at of [1, 2, 3, 4]) {
    const picture = { id: `${at}`, dataUrl: `data:image/png;base64,${data(at)}`, mediaType: 'image/png' }
    await parts.sendMessage(`Picture ${at}`, [picture], undefined, id)
    await ended(id)
    expect(transcript(id).at(-1)).toBe('assistant: I see')
    // Each question is about its own picture. Whichever of the earlier ones are left out to get to
    // two, the newest has to be among those sent.
    expect(sent(page.model.requests.at(-1))).toContain(at)
  }
})

test('the user has a conversation summed up, and what he writes meanwhile waits', async () => {
  const id = open()
  const { useChatStore, manualCompressContext } = parts
  // Even numbers are the user's and odd ones the model's, so the messages 0 to 7 make four
  // exchanges.
  const say = (at: number): UnifiedMessage => ({
    id: `${id} ${at}`,
    role: at % 2 ? 'assistant' : 'user',
    content: `${at}`,
    createdAt: at,
  })
  const messages = [0, 1, 2, 3, 4, 5, 6, 7].map(say)
  const { replaceSessionMessages } = useChatStore.getState()
  // One exchange is too little to sum up: the conversation stays as it is, and no answer has been
  // scripted for a request.
  replaceSessionMessages(id, messages.slice(0, 2))
  await manualCompressContext()
  expect(transcript(id)).toHaveLength(2)

  const written = Promise.withResolvers<void>()
  page.model.setScript([[{ until: written.promise }, { text: 'One to five.' }], [{ text: 'Eight' }]])
  replaceSessionMessages(id, messages)
  const compressed = manualCompressContext('numbers')
  // Summing up counts as work of the conversation. Only when it has begun does the next message go
  // to the queue instead of starting an answer at once.
  await vi.waitUntil(() => parts.hasActiveSessionRun(id), SOON)
  await send('And then?')
  written.resolve()
  await compressed
  await vi.waitFor(() => expect(transcript(id).at(-1)).toBe('assistant: Eight'), SOON)
  // The summary comes behind message 5, so the last exchange, 6 and 7, stays whole for the model.
  // The message written meanwhile follows after it and is answered only once the summary is in
  // place.
  expect(transcript(id)).toEqual([
    ...[0, 1, 2, 3, 4, 5].map((at) => `${at % 2 ? 'assistant' : 'user'}: ${at}`),
    expect.stringMatching(/One to five\.$/),
    'user: 6',
    'assistant: 7',
    expect.stringMatching(/And then\?$/),
    'assistant: Eight',
  ])
})

test('long work on one question is summed up at any length, anew each time, and the question can still be edited', async () => {
  const id = open()
  const { useChatStore, manualCompressContext, editAndResend } = parts
  const { getSessionMessages, replaceSessionMessages } = useChatStore.getState()
  // Builds one round for each number from the first to the last, both included: a call and its
  // result, tied together by the same id. The same rounds serve as the expected transcript through
  // `seen`.
  const work = (from: number, to: number): UnifiedMessage[] =>
    Array.from({ length: to - from + 1 }, (_, index) => {
      const [at, call] = [from + index, `${id} ${from + index}`]
      return [
        {
          id: `${call} a`,
          role: 'assistant' as const,
          content: [{ type: 'tool_use' as const, id: call, name: 'Look', input: { at } }],
          createdAt: at,
        },
        {
          id: `${call} u`,
          role: 'user' as const,
          content: [{ type: 'tool_result' as const, toolUseId: call, content: `seen ${at}` }],
          createdAt: at,
        },
      ]
    }).flat()
  page.model.setScript([[{ text: 'First.' }], [{ text: 'Second.' }], [{ text: 'Done' }]])
  // There is only one question in front of thirteen rounds, so the summary cannot be cut at a
  // question and has to find its border between rounds. It covers the first ten and leaves three.
  replaceSessionMessages(id, [{ id: `${id} q`, role: 'user', content: 'Look', createdAt: 0 }, ...work(1, 13)])
  await manualCompressContext()
  const seen = (from: number, to: number) => tell(work(from, to))
  const first = ['user: Look', ...seen(1, 10), expect.stringMatching(/First\.$/), ...seen(11, 13)]
  expect(transcript(id)).toEqual(first)

  // With the three rounds that were left and ten new ones, thirteen stand behind the first summary
  // again. The second covers 11 to 20 and leaves 21 to 23, and the first stays where it was.
  replaceSessionMessages(id, [...getSessionMessages(id), ...work(14, 23)])
  await manualCompressContext()
  expect(transcript(id)).toEqual([
    ...first,
    ...seen(14, 20),
    expect.stringMatching(/Second\.$/),
    ...seen(21, 23),
  ])

  // The question is older than both summaries. Editing it removes the rounds together with the
  // summaries made of them, so nothing of the old work is left.
  await editAndResend('Look again')
  await ended(id)
  expect(transcript(id)).toEqual(['user: Look again', 'assistant: Done'])
})

test.each<[ProviderType, 'chat' | 'tavrin', string, string]>([
  ['anthropic', 'tavrin', 'max_tokens', 'length'],
  ['anthropic', 'chat', 'refusal', 'filter'],
  ['openai-chat', 'chat', 'length', 'length'],
  ['openai-chat', 'tavrin', 'content_filter', 'filter'],
  ['openai-responses', 'tavrin', 'max_output_tokens', 'length'],
])(
  '%s, %s: an answer cut off by "%s" says so for good, to the user alone',
  async (type, mode, stop, reason) => {
    useFormat(type)
    const id = parts.useChatStore.getState().createSession(mode)
    page.model.setScript([[{ text: 'So we' }, { stop }], [{ text: 'begin' }]])
    await send('Hello')
    await ended(id)
    const [answer] = parts.useChatStore.getState().getSessionMessages(id).slice(-1)
    // The mark is a block of its own behind the text. The different stop words of the formats are
    // reduced to two reasons, 'length' and 'filter'.
    expect(answer?.content).toEqual([
      { type: 'text', text: 'So we' },
      { type: 'cut_off', reason },
    ])
    await send('Go on')
    await ended(id)
    expect(await stored(id)).toEqual([
      'user: Hello',
      'assistant: So we <cut_off>',
      'user: Go on',
      'assistant: begin',
    ])
    // A filter would refuse again any request that holds what it has refused.
    const body = JSON.stringify(page.model.requests.at(-1)?.body)
    // After a filter, both the question and the refused text are missing from the next request.
    // After a mere limit both are sent, so that the model can go on from them.
    expect(['Hello', 'So we'].map((said) => body.includes(said))).toEqual(
      reason === 'filter' ? [false, false] : [true, true],
    )
    // The mark is meant for the conversation on screen, and its internal name must not reach the
    // service.
    expect(body).not.toContain('cut_off')
  },
)

/**
 * The same refusal serves in several places: directly with its type repeated as the code, as an
 * error in the middle of a stream, and packed as JSON text into the answer of a relay.
 */
const inspected = { type: 'data_inspection_failed', message: 'It may be inappropriate.' }
/** Relays hand on the service's answer in this form. */
const relayed = {
  code: 400,
  message: 'Provider returned error',
  metadata: { raw: JSON.stringify({ error: { ...inspected, code: inspected.type } }) },
}
/**
 * This one has no telling code, so it can be recognized only by its wording.
 */
const flagged = 'Your chosen model requires moderation on X. Your input was flagged for "x"'
// A refusal is known by its code, by its message alone, or by the service's own error inside that
// of a relay. It can come as the response or after the first words. The second value is the
// sentence that the user reads, which for a relay is the inner message and not 'Provider returned
// error'.
test.each<[Step[], string]>([
  [[{ status: 400, body: { error: { ...inspected, code: inspected.type } } }], inspected.message],
  [[{ text: 'So' }, { error: inspected }], inspected.message],
  [[{ status: 400, body: { error: { code: '1301', message: 'No' } } }], 'No'],
  [
    [{ status: 400, body: { error: { message: 'Content Exists Risk', type: 'bad' } } }],
    'Content Exists Risk',
  ],
  [[{ status: 403, body: { error: { message: flagged, code: 403 } } }], flagged],
  [[{ text: 'So' }, { error: relayed }], inspected.message],
  [
    [{ status: 400, body: { error: { code: 'SensitiveContentDetected.SevereViolation', message: 'Ark' } } }],
    'Ark',
  ],
  [[{ status: 400, body: { error: relayed } }], inspected.message],
])('what a filter has refused is left out from then on: %j', async (refusal, explanation) => {
  const id = open()
  // The first question fails for an unrelated reason and stays in the conversation without an
  // answer. The next request therefore contains the rude word although the new message does not.
  page.model.setScript([[{ status: 400, body: 'Odd' }]])
  await send('First rude word')
  await ended(id)
  // The script refuses as long as the word is in the request. 'Four' can thus be reached only if
  // the earlier question is left out too, and not just the latest message.
  page.model.setScript(({ body }) => (JSON.stringify(body).includes('rude') ? refusal : [{ text: 'Four' }]))
  await send('Go on')
  await ended(id)
  const [answer] = parts.useChatStore.getState().getSessionMessages(id).slice(-1)
  expect(answer?.content.at(-1)).toEqual({ type: 'cut_off', reason: 'filter', explanation })
  await send('What is 2+2?')
  await ended(id)
  expect(transcript(id).at(-1)).toBe('assistant: Four')
})

test('a refusal that repeats the question is no word on that: the request goes out without the field that it names', async () => {
  const id = open()
  // The server names one field that it does not take and quotes the messages in the same sentence.
  // The question in them contains the code of a filter, so a plain search of the error text would
  // take this for a refusal of the content.
  page.model.setScript(({ body }) => {
    const { stream_options, messages } = Object(body)
    const message = `[{'loc': ('body', 'stream_options'), 'input': ${JSON.stringify(messages)}}]`
    return stream_options ? [{ status: 400, body: { message, code: 400 } }] : [{ text: 'A stop' }]
  })
  await send('What is {"code": "content_filter"}?')
  await ended(id)
  expect(transcript(id).at(-1)).toBe('assistant: A stop')
  // The quotation also contains the messages, but only stream_options may be dropped. The system
  // message is still at the head of the repeated request.
  expect(Object(page.model.requests.at(-1)?.body).messages[0].role).toBe('system')
})

test('a model that reads for long is waited for, and the conversation says so', async () => {
  const waitsOf = () => parts.useWaitingStore.getState().waits.map(({ sessionId, text }) => [sessionId, text])
  const read = Promise.withResolvers<void>()
  page.model.setScript([{ until: read.promise }, { text: 'Done' }])
  const ids = (['chat', 'tavrin'] as const).map((mode) => parts.useChatStore.getState().createSession(mode))
  for (const id of ids) await send('Read all', id)
  await vi.waitUntil(() => waitsOf().length === 2, SOON)
  // Both modes show the wait, each under its own conversation. The lists are sorted because it is
  // not fixed which of the two is noted first.
  expect(waitsOf().sort()).toEqual(ids.map((id) => [id, 'firstWord']).sort())
  read.resolve()
  for (const id of ids) await ended(id)
  // With the first word the reason for waiting is gone, so no entry may be left behind once the
  // answers are complete.
  expect(waitsOf()).toEqual([])
  expect(ids.map((id) => transcript(id).at(-1))).toEqual(['assistant: Done', 'assistant: Done'])
})

test('a picture that the model does not take is refused once, and the user hears of it', async () => {
  const id = open()
  const data = 'iVBORw0KGgo='
  // The refusal comes with status 500, which would otherwise look like a passing fault of the
  // server. Only the message says that repeating the same request is useless.
  page.model.setScript(({ body }) =>
    JSON.stringify(body).includes(data)
      ? [{ status: 500, body: { error: { message: 'image input is not supported' } } }]
      : [{ text: 'Fine' }],
  )
  const before = page.model.requests.length
  const picture = { id: 'p', dataUrl: `data:image/png;base64,${data}`, mediaType: 'image/png' }
  await parts.sendMessage('What is this?', [picture], undefined, id)
  await ended(id)
  // The title says that the model cannot see the user's picture. Without this note he would take
  // the answer for one that had considered it.
  expect(toast.getHistory().at(-1)).toMatchObject({ title: 'scripted 看不到你的图片' })
  await send('And now?')
  await ended(id)
  // Three requests: the refused one, its repetition without the picture, and the next question. A
  // fourth would mean that the picture had been sent and refused again.
  expect(page.model.requests.length - before).toBe(3)
})

test('each message of an answer stays one of its own, and what was said behind a call stays there', async () => {
  useFormat('openai-responses')
  const id = open()
  // The phase holds for the texts that follow until another one is set, so 'Meanwhile' behind the
  // call is commentary as well. In the second answer the two texts have different phases and must
  // not be joined.
  page.model.setScript([
    [{ phase: 'commentary' }, { text: 'I look.' }, { tool: 'Look' }, { text: 'Meanwhile' }],
    [{ phase: 'commentary' }, { text: 'It is there.' }, { phase: 'final_answer' }, { text: '## Result' }],
    [{ text: 'Bye' }],
  ])
  await send('Go')
  await ended(id)
  await send('Thanks')
  await ended(id)
  type Item = { type: string; role?: string; content?: string; phase?: string }
  // Keeps what the model itself said or called, and the results, which have no role in this
  // format. The first of the two requests was sent during the work and the second in the next
  // turn.
  const [duringRun = [], afterwards = []] = page.model.requests
    .slice(-2)
    .map(({ body }) => (body as { input: Item[] }).input.filter(({ role }) => !role || role === 'assistant'))
  // What was sent during the work has to be the unchanged beginning of what is sent afterwards;
  // the later request only adds the second answer to it.
  expect(afterwards.slice(0, duringRun.length)).toEqual(duringRun)
  // Items without content are listed by their type, which shows the call between the two texts and
  // its result behind both.
  expect(afterwards.map(({ type, content, phase }) => [phase, content ?? type])).toEqual([
    ['commentary', 'I look.'],
    [undefined, 'function_call'],
    ['commentary', 'Meanwhile'],
    [undefined, 'function_call_output'],
    ['commentary', 'It is there.'],
    ['final_answer', '## Result'],
  ])
})

/** The first request of each turn comes behind twelve rounds with tools, as on a long working day. */
test.each<ProviderType>(['anthropic', 'openai-chat', 'openai-responses'])(
  '%s: what was sent once is sent the same again, round by round and turn by turn',
  async (type) => {
    useFormat(type)
    const id = open()
    // The chat format carries no signature for a thought, so none is scripted there.
    const thought = type === 'openai-chat' ? {} : { signature: 'sealed' }
    const round: Step[] = [
      { thinking: 'Hm', ...thought },
      { text: 'So' },
      { tool: 'Look', input: { at: 'x'.repeat(500) } },
      { text: 'Meanwhile' },
    ]
    // Twelve rounds with a call and a closing text make thirteen requests for one question.
    const turn = (last: string): Step[][] => [...Array.from({ length: 12 }, () => round), [{ text: last }]]
    const cache = createPromptCache()
    // Plays one whole turn and returns the share of its first request that the cache already knew.
    // For the others it checks how many parts had to be read anew; if an earlier part had changed
    // by a single character, the number would go far beyond the limit.
    const ask = async (text: string, images: ImageAttachment[] = []) => {
      const before = page.model.requests.length
      page.model.setScript(turn(`Done with ${text}`))
      await parts.sendMessage(text, images)
      await ended(id)
      const [first, ...others] = page.model.requests.slice(before).map(cache.read)
      // A round adds a thought, a text, a call, another text and the result of the tool.
      expect(others.map(({ readAnew }) => readAnew)).toEqual(
        others.map(() => expect.toSatisfy((n) => n <= 6)),
      )
      return first?.share ?? 0
    }
    // The share is not looked at here, since nothing of this conversation was sent before.
    await ask('First')
    expect(await ask('Second')).toBeGreaterThan(0.95)
    expect(await ask('Look', [PICTURE])).toBeGreaterThan(0.95)
    // After a start, the conversation comes from the database.
    await parts.useChatStore.getState().loadSessionMessages(id, true)
    expect(await ask('Third')).toBeGreaterThan(0.95)

    // Another mode has another prompt, so one request may be new to the service.
    parts.useChatStore.getState().updateSessionMode(id, 'chat')
    await ask('And you?')
    expect(JSON.stringify(page.model.requests.at(-1)?.body)).toContain('This is a plain chat now')
    // The switch may cost one request, but from the next turn on the new beginning has to be as
    // stable as the old one was.
    expect(await ask('Really?')).toBeGreaterThan(0.95)
    parts.useChatStore.getState().updateSessionMode(id, 'tavrin')
    await ask('Go on')
    expect(JSON.stringify(page.model.requests.at(-1)?.body)).toContain('You have your tools again')
    expect(await ask('Thanks')).toBeGreaterThan(0.95)
  },
)

const PICTURE: ImageAttachment = {
  id: 'picture',
  mediaType: 'image/png',
  dataUrl:
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
}

/**
 * The sentence says that the provider returned an empty answer and suggests trying again or
 * choosing another model. A thought alone counts as empty too, since the user gets no answer from
 * it.
 */
const EMPTY = 'Ours 返回了空的回答，请重试或选择其他模型。'

test.each<[string, Step[], string]>([
  [
    'a refused key',
    [{ status: 401, body: { error: { message: 'Bad key' } } }],
    'Ours 拒绝了你的 API Key，请在设置中检查。（Bad key）',
  ],
  ['an empty answer', [], EMPTY],
  ['a thought without an answer', [{ thinking: 'Hm' }], EMPTY],
])(
  '%s is explained below the question to the user alone, and the next message works',
  async (_name, steps, sentence) => {
    const id = open()
    page.model.setScript([steps, [{ text: 'Fine' }]])
    await send('Hello')
    await ended(id)
    // The thought without an answer is still shown in front of the explanation. Removing it and
    // the blanks lets the three cases share one expectation: 'assistant: <thinking> !' becomes
    // 'assistant: !'.
    const said = transcript(id).map((line) => line.replace(/: (<thinking>)? ?!/, ': !'))
    expect(said).toEqual(['user: Hello', `assistant: !${sentence}`])
    await send('Again')
    await ended(id)
    expect(transcript(id).at(-1)).toBe('assistant: Fine')
    // The explanation is addressed to the user. If the model read it as its own words, it would
    // take the failure for a part of the conversation.
    expect(JSON.stringify(page.model.requests.at(-1)?.body)).not.toContain(sentence)
  },
)
