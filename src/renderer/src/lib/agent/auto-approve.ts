/**
 * Only the user may say, in this window, that calls run unasked. The settings file is open to whatever runs on the machine,
 * also to a command that was allowed once, so the protected storage keeps beside it what the window has set last.
 */
import { toast } from 'sonner'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { findApprovalNeed } from '../../stores/agent/approval-need.ts'
import { findOpenQuestion, toolCallsOf } from '../../stores/agent/session-tool-calls.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { isAutoApproveInFile, useSettingsStore } from '../../stores/settings-store.ts'
import { whenLoaded } from '../../stores/when-loaded.ts'

const PLACE = { owner: 'settings', field: 'autoApprove' }
const ON = 'on'

/**
 * A start step. Auto-approve that is on in the settings file holds if the window has switched it on, and otherwise only once
 * the user has confirmed it.
 */
export function keepAutoApprove(): () => void {
  whenLoaded(useSettingsStore, () => {
    if (isAutoApproveInFile()) void recall()
  })
  return useSettingsStore.subscribe(({ autoApprove }, before) => {
    if (autoApprove === before.autoApprove) return
    void keep(autoApprove)
    if (autoApprove) allowWaiting()
  })
}

/**
 * Users mostly switch auto-approve on in front of a question, which may be that of a conversation in the background. So this
 * allows the calls that wait in that conversation; nobody has read those of the others yet.
 */
function allowWaiting(): void {
  const state = useAgentStore.getState()
  const { sessionId } = findOpenQuestion(state)
  for (const call of toolCallsOf(state, sessionId ?? null).pending)
    if (!findApprovalNeed(call, { autoApprove: true })) state.resolveApproval(call.id, true, sessionId)
}

const turnOn = () => useSettingsStore.getState().updateSettings({ autoApprove: true })

async function recall(): Promise<void> {
  const kept = await ipcClient.invoke('SecretStore.get', PLACE).catch(() => null)
  if (kept === ON) return turnOn()
  toast.warning(texts.t('autoApprove.question', { ns: 'notices' }), {
    description: texts.t('autoApprove.why', { ns: 'notices' }),
    duration: Number.POSITIVE_INFINITY,
    action: { label: texts.t('autoApprove.turnOn', { ns: 'notices' }), onClick: turnOn },
  })
}

async function keep(isOn: boolean): Promise<void> {
  try {
    if (isOn) await ipcClient.invoke('SecretStore.set', { ...PLACE, value: ON })
    else await ipcClient.invoke('SecretStore.delete', PLACE)
  } catch (error) {
    // If auto-approve was switched on, the next start asks the user to confirm it.
    console.warn('[Settings] Auto-approve was not kept:', error)
  }
}
