import { ClipboardList, FolderOpen, KeyRound, MessagesSquare, Repeat2 } from 'lucide-react'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { useTranslation } from 'react-i18next'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import {
  areSecretsRefused,
  onSecretsRefused,
  retryRefusedSecrets,
} from '../../../base/ipc/secrets/refusals.ts'
import { usePluginStore } from '../../../stores/bot-store.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { findProvider, findUsable } from '../../../stores/provider/choices.ts'
import { findLack, type Lack } from '../../../stores/provider/readiness.ts'
import { shownProviderName } from '../../../stores/provider/shown-name.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import type { WorkingFolder } from '../../folder-dialog/working-folder.ts'
import { Button } from '../../ui/Button.tsx'
import { Notice } from '../../ui/Notice.tsx'
import { COMPOSER_NOTICES, focusComposer } from './composer-field.ts'
import { LinkedMemoryNotice } from './LinkedMemoryNotice.tsx'

interface ComposerNoticesProps {
  sessionId: string | null
  needsFolder: boolean
  workingFolder: WorkingFolder | undefined
  onSelectFolder: (() => void) | undefined
}

/**
 * What the user has to know before sending. Where something can be done about it, a click on the notice or its button leads
 * there.
 */
export function ComposerNotices({
  sessionId,
  needsFolder,
  workingFolder,
  onSelectFolder,
}: ComposerNoticesProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'input' })
  const { t: texts } = useTranslation('chat')
  const { t: common } = useTranslation('common')
  const { t: notices } = useTranslation('notices')
  const mode = useUIStore((state) => state.mode)
  const isPlanning = useUIStore((state) => state.planMode) && mode !== 'chat'
  const provider = useProviderStore((state) => findProvider(state, state.activeProviderId))
  const lack = useLack()
  const lacking = useProviderStore((state) => (lack === 'provider' ? undefined : state.activeProviderId))
  const standIn = useStandIn(sessionId)
  const botsProviderOff = useBotsProviderOff(sessionId)
  const isOfBot = useChatStore((state) => findSession(state, sessionId)?.pluginId !== undefined)
  const waiting = usePluginStore(({ waitingQuestions }) => waitingQuestions[sessionId ?? ''] ?? 0)
  const { openSettingsPage, exitPlanMode } = useUIStore.getState()
  return (
    <div id={COMPOSER_NOTICES} className="composer-notices">
      {lack && (
        <Notice
          tone="warning"
          icon={<KeyRound aria-hidden />}
          onClick={() =>
            lack === 'locked' ? retryRefusedSecrets() : openSettingsPage('provider', lacking ?? undefined)
          }
        >
          {t(`lack.${lack}`, { service: provider && shownProviderName(provider) })}
        </Notice>
      )}
      {botsProviderOff && (
        <Notice
          tone="warning"
          icon={<KeyRound aria-hidden />}
          onClick={() => openSettingsPage('provider', botsProviderOff)}
        >
          {notices('signIn.botsProviderOff')}
        </Notice>
      )}
      {standIn && !lack && !botsProviderOff && (
        <Notice tone="accent" icon={<Repeat2 aria-hidden />}>
          {t('standIn', { model: standIn })}
        </Notice>
      )}
      {needsFolder && onSelectFolder && (
        <Notice
          tone="warning"
          icon={<FolderOpen aria-hidden />}
          onClick={() => {
            // The notice is gone once a folder is chosen. So the message field gets the focus first, and the folder dialog
            // returns it there.
            focusComposer()
            onSelectFolder()
          }}
        >
          {t('noWorkingFolder', { mode: common(`mode.${mode}`) })}
        </Notice>
      )}
      {workingFolder && mode !== 'chat' && <LinkedMemoryNotice folder={workingFolder} />}
      {isPlanning && (
        <Notice
          tone="accent"
          icon={<ClipboardList aria-hidden />}
          action={
            <Button variant="ghost" size="sm" onClick={exitPlanMode}>
              {t('exitPlanMode')}
            </Button>
          }
        >
          {t('planModeActive')}
        </Notice>
      )}
      {waiting > 0 && (
        <Notice tone="accent" icon={<MessagesSquare aria-hidden />}>
          {texts('bots.waiting', { count: waiting })}
        </Notice>
      )}
      {isOfBot && <p className="bot-chat-hint">{texts('bots.atDesk')}</p>}
    </div>
  )
}

/** How long the notice waits after a start, since the providers and their keys take a moment to arrive. */
const KEYS_ARRIVE_MS = 400
/**
 * Remembers that no model can answer, also over a restart. The next conversation then shows the notice from its first
 * moment: coming later, it would push the messages up.
 */
const LACKING = 'zenthari-lacks-model'

function useLack(): Lack | 'off' | 'locked' | 'apiKeyGone' | undefined {
  const lack = useProviderStore((state) => {
    const chosen = findProvider(state, state.activeProviderId)
    return chosen && !chosen.enabled ? 'off' : findLack(chosen ?? null)
  })
  const isLacking = lack !== undefined
  const [isSure, setSure] = useState(() => localStorage.getItem(LACKING) !== null)
  useEffect(() => {
    if (isSure) localStorage.setItem(LACKING, 'true')
    else localStorage.removeItem(LACKING)
  }, [isSure])
  useEffect(() => {
    if (!isLacking) {
      // Hides the notice at once when a provider was set up, which can happen on another page.
      setSure(false)
      return
    }
    const timer = setTimeout(() => setSure(true), KEYS_ARRIVE_MS)
    return () => clearTimeout(timer)
  }, [isLacking])
  const isLocked = useSyncExternalStore(onSecretsRefused, areSecretsRefused)
  const isForgetful = useForgetfulSystem(isSure && lack === 'apiKey')
  if (!isSure) return undefined
  // The key is stored, but the protected storage is locked.
  if (isLocked && ['apiKey', 'oauth', 'channel'].includes(lack ?? '')) return 'locked'
  return lack === 'apiKey' && isForgetful ? 'apiKeyGone' : lack
}

/**
 * Whether this system has no protected storage, so that keys are gone after a restart. A user who entered one yesterday
 * should not think that the application has lost it.
 */
function useForgetfulSystem(isAsked: boolean): boolean {
  const [isForgetful, setForgetful] = useState(false)
  useEffect(() => {
    if (!isAsked) return
    ipcClient.invoke('SecretStore.isLasting').then(
      (isLasting) => setForgetful(!isLasting),
      // The call fails while the protected storage is locked, which has a notice of its own.
      () => setForgetful(false),
    )
  }, [isAsked])
  return isForgetful
}

/** The id of the provider that was chosen for a bot and is off or gone. No other provider takes its place. */
function useBotsProviderOff(sessionId: string | null): string | undefined {
  const id = useChatStore((state) => {
    const session = findSession(state, sessionId)
    return session?.pluginId && session.providerId
  })
  return useProviderStore((state) => (id && !findUsable(state, id) ? id : undefined))
}

/** The model that answers because the chosen provider is off or gone. */
function useStandIn(sessionId: string | null): string | undefined {
  const ownId = useChatStore((state) => findSession(state, sessionId)?.providerId)
  return useProviderStore((state) => {
    const chosenId = ownId ?? state.replacedChoice?.providerId
    if (!chosenId || findUsable(state, chosenId)) return undefined
    return state.getActiveModelConfig()?.name ?? state.activeModelId
  })
}
