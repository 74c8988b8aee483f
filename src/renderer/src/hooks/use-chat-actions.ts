/** Drives a run from the user's message to the stored transcript. A run outlives the view that started it. */
import { nanoid } from 'nanoid'
import { toast } from 'sonner'
import { runSimpleChat } from '../lib/agent/simple-chat.ts'
import type { ProviderConfig } from '../lib/api/provider.ts'
import { ensureProviderAuthReady } from '../lib/provider-sign-in/provider-auth.ts'
import { texts } from '../locales/texts.ts'
import { isFullyLoaded } from '../stores/chat/session.ts'
import { followSessions } from '../stores/chat/side-data.ts'
import { findSession } from '../stores/chat/state.ts'
import { useChatStore } from '../stores/chat-store.ts'
import type { AuthMode } from '../stores/provider/records.ts'
import { useProviderStore } from '../stores/provider-store.ts'
import { useSettingsStore } from '../stores/settings-store.ts'
import { useUIStore } from '../stores/ui-store.ts'

const SIGN_IN_HINTS: Record<AuthMode, string> = {
  oauth: 'Please connect via OAuth in Settings',
  channel: 'Please complete channel login in Settings',
  apiKey: 'Please configure API key in Settings',
}

const runs = new Map<string, AbortController>()

export function useChatActions() {
  return { sendMessage, stopStreaming }
}

/** Answers false when nothing was sent, so that the composer keeps its text. */
async function sendMessage(text: string): Promise<boolean> {
  // Another conversation may be on screen by the time the sign-in is renewed.
  const askedIn = useChatStore.getState().activeSessionId
  const provider = useProviderStore.getState().getActiveProvider()
  if (!provider || !(await ensureProviderAuthReady(provider.id))) {
    toast.error('Authentication required', {
      description: SIGN_IN_HINTS[provider?.authMode ?? 'apiKey'],
      action: {
        label: texts.t('dialog.configureProviders', { ns: 'settings' }),
        onClick: () => useUIStore.getState().setSettingsOpen(true),
      },
    })
    return false
  }
  const store = useChatStore.getState()
  const sessionId = askedIn ?? store.activeSessionId ?? store.createSession(useUIStore.getState().mode)
  if (runs.has(sessionId)) return false
  const run = new AbortController()
  runs.set(sessionId, run)

  await store.loadSessionMessages(sessionId)
  const session = findSession(useChatStore.getState(), sessionId)
  const config = completeConfig(sessionId)
  // Without what was said before, the model would answer as if the conversation began here.
  if (!session || !isFullyLoaded(session) || !config) {
    runs.delete(sessionId)
    return false
  }
  const answerId = nanoid()
  store.addMessage(sessionId, { id: nanoid(), role: 'user', content: text, createdAt: Date.now() })
  store.addMessage(sessionId, { id: answerId, role: 'assistant', content: '', createdAt: Date.now() })
  store.setStreamingMessageId(sessionId, answerId)
  void runSimpleChat(sessionId, answerId, config, run.signal).finally(() => runs.delete(sessionId))
  return true
}

function stopStreaming(): void {
  const { activeSessionId } = useChatStore.getState()
  if (activeSessionId) runs.get(activeSessionId)?.abort()
}

/** A start step: nobody reads the answer to a conversation that is gone. */
export function endRunsWithSessions(): () => void {
  return followSessions({ drop: (sessionId) => runs.get(sessionId)?.abort() })
}

function completeConfig(sessionId: string): ProviderConfig | null {
  const providers = useProviderStore.getState()
  const { maxTokens, temperature, systemPrompt, thinkingEnabled, reasoningEffort } =
    useSettingsStore.getState()
  const config = providers.getActiveProviderConfig()
  const thinkingConfig = providers.getActiveModelThinkingConfig()
  return (
    config && {
      ...config,
      maxTokens: providers.getEffectiveMaxTokens(maxTokens),
      temperature,
      systemPrompt: systemPrompt || undefined,
      thinkingEnabled: thinkingEnabled && thinkingConfig !== undefined,
      thinkingConfig,
      reasoningEffort,
      sessionId,
    }
  )
}
