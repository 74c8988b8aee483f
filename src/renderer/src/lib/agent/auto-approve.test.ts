/*
 * Checks, against a started application, that auto-approve in the settings file takes effect only
 * where the protected storage also says so, and which waiting calls it allows once switched on.
 * Each `openPage` plays a new start: its modules are fresh, while settings file and storage keep
 * what the page before has left. So the order of the steps within the first test matters.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'

const KEY = 'mendril-settings'
const PLACE = { owner: 'settings', field: 'autoApprove' }
let app: Application
beforeAll(async () => {
  const settings = { [KEY]: { state: { autoApprove: true, userName: 'Ann' }, version: 0 } }
  app = await startApplicationForPage({ files: { 'settings.json': JSON.stringify(settings) } })
  // On Windows, all homes of a user share one protected storage, in which the last test leaves it.
  await app.invoke('SecretStore.delete', PLACE)
})
afterAll(() => app.close())

/** The page after a start, with the notices that it shows. */
async function openPage() {
  // The imports below must follow the reset, or the page would keep the stores of the one before.
  vi.resetModules()
  const { toast } = await import('sonner')
  const notice = vi.spyOn(toast, 'warning').mockReset().mockReturnValue('')
  const { ipcClient } = await import('../../base/ipc/ipc-client.ts')
  const { useSettingsStore } = await import('../../stores/settings-store.ts')
  const { keepAutoApprove } = await import('./auto-approve.ts')
  keepAutoApprove()
  // `recall` runs on unawaited after this, so the tests wait for the notice or the switch.
  await useSettingsStore.persist.rehydrate()
  const { updateSettings } = useSettingsStore.getState()
  return { ipcClient, notice, updateSettings, isOn: () => useSettingsStore.getState().autoApprove }
}

test('that nobody is asked any more counts only as the window has set it, whatever the file says', async () => {
  const first = await openPage()
  await vi.waitFor(() => expect(first.notice).toHaveBeenCalledTimes(1), SOON)
  expect(first.isOn()).toBe(false)
  first.updateSettings({ autoApprove: true })
  await vi.waitFor(
    async () => expect(await first.ipcClient.invoke('SecretStore.get', PLACE)).toBe('on'),
    SOON,
  )

  // File and storage now agree, so `recall` switches it on without asking.
  const second = await openPage()
  await vi.waitFor(() => expect(second.isOn()).toBe(true), SOON)
  expect(second.notice).not.toHaveBeenCalled()
  second.updateSettings({ autoApprove: false })
  await vi.waitFor(
    async () => expect(await second.ipcClient.invoke('SecretStore.get', PLACE)).toBeNull(),
    SOON,
  )

  // A command could write the settings file like this.
  const state = { autoApprove: true }
  // This changes the file alone. The storage was emptied above, so the third start has to ask like
  // the first.
  await second.ipcClient.invoke('SettingsFile.set', { key: KEY, value: { state, version: 0 } })
  const third = await openPage()
  await vi.waitFor(() => expect(third.notice).toHaveBeenCalledTimes(1), SOON)
  expect(third.isOn()).toBe(false)
})

test('switched on in front of a question, it says yes to those of its conversation alone', async () => {
  const { updateSettings } = await openPage()
  const { useAgentStore } = await import('../../stores/agent-store.ts')
  const { requestApproval, switchToolCallSession } = useAgentStore.getState()
  const ask = (sessionId: string) =>
    requestApproval(
      sessionId,
      { id: sessionId, name: 'Bash', input: {}, status: 'running', requiresApproval: true },
      new AbortController().signal,
    )
  // The hidden conversation asks first, yet the question of the one on screen is answered first.
  switchToolCallSession('shown')
  const later = ask('hidden')
  const answer = ask('shown')
  updateSettings({ autoApprove: true })
  expect(await answer).toBe(true)
  expect(useAgentStore.getState().sessionToolCallsCache.hidden?.pending).toHaveLength(1)
  // Now the dialog shows the other conversation's question.
  updateSettings({ autoApprove: false })
  // Switching off comes first because the subscriber ignores a value that has not changed.
  updateSettings({ autoApprove: true })
  expect(await later).toBe(true)
})
