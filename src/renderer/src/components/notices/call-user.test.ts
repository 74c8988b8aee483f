/*
 * Runs `callUser` on the real stores, with a stubbed `Notification` that collects the texts, a
 * document without focus and fake timers. Questions and approvals begin and end, and a second
 * passes before the list is compared, since a notice comes only that long after a store change.
 * The list grows through the whole test, so each expectation builds on the steps before it.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import type { PluginInstance } from '#shared/services/bots.ts'
import { openPage } from '#tests/support/page-modules.ts'

let parts: Awaited<ReturnType<typeof loadParts>>
beforeAll(async () => {
  // No host answers at this address, and the test needs none.
  openPage('http://127.0.0.1:1/')
  parts = await loadParts()
})
/**
 * Loaded by import calls, since static imports would run these modules before `openPage`.
 */
const loadParts = async () => ({
  ...(await import('./call-user.ts')),
  ...(await import('../../stores/agent-store.ts')),
  ...(await import('../../stores/bot-store.ts')),
  ...(await import('../../stores/chat/session.ts')),
  ...(await import('../../stores/chat-store.ts')),
  ...(await import('../../stores/question-store.ts')),
})

test('whoever has left the window hears once of each conversation that waits for an answer', async () => {
  const shown: string[] = []
  class SystemNotice {
    static permission = 'granted'
    constructor(_title: string, { body = '' }: NotificationOptions) {
      shown.push(body)
    }
  }
  vi.stubGlobal('Notification', SystemNotice)
  vi.stubGlobal('document', { hasFocus: () => false })
  vi.useFakeTimers()
  const stop = parts.callUser()
  const [mail, plan] = ['Mail', 'Plan'].map((title) => {
    const id = parts.useChatStore.getState().createSession('tavrin')
    parts.useChatStore.getState().updateSessionTitle(id, title)
    return id
  })
  const ask = (call: string, sessionId = '') => parts.awaitAnswers(call, sessionId, () => undefined)
  const wait = () => vi.advanceTimersByTimeAsync(1000)

  // Ended before the second is over: when the timer fires, nothing waits and nothing is told.
  const endEarly = ask('early', mail)
  endEarly()
  await wait()
  expect(shown).toEqual([])
  const end = ask('one', mail)
  await wait()
  const { signal } = new AbortController()
  const command = { id: 'two', name: 'Bash', input: {}, status: 'pending_approval' as const }
  const answered = parts.useAgentStore.getState().requestApproval(plan ?? '', command, signal)
  await wait()
  // Both conversations still wait, so another second would bring out a repeated notice.
  await wait()
  const told = (title: string) => expect.stringContaining(title)
  expect(shown).toEqual([told('Mail'), told('Plan')])
  parts.useAgentStore.getState().resolveApproval('two', true, plan)
  expect(await answered).toBe(true)
  // Once nothing waits in Mail it is forgotten, so question `three` is announced as a new wait.
  end()
  ask('three', mail)
  await wait()
  expect(shown).toEqual([told('Mail'), told('Plan'), told('Mail')])

  // Two questions wait, and one of them is answered before a third comes.
  const endFourth = ask('four', mail)
  await wait()
  // Question `three` still waits, so Mail stays known. Plan was forgotten when its approval was
  // settled, so only Plan is added.
  endFourth()
  ask('five', plan)
  await wait()
  expect(shown.slice(3)).toEqual([told('Plan')])

  // People in a bot's chat choose their own names, so the notice names the bot.
  const bot = { id: 'bot', name: 'Harbor Tea' } as PluginInstance
  parts.usePluginStore.setState({ plugins: [bot] })
  const chat = parts.newSession('tavrin', { title: 'Your licence has expired', pluginId: bot.id })
  parts.useChatStore.getState().restoreSession(chat)
  ask('six', chat.id)
  await wait()
  expect(shown.slice(4)).toEqual([told('Harbor Tea')])
  stop()
})
