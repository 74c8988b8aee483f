import { ClipboardList, FolderOpen, KeyRound } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Notice } from '../../ui/Notice.tsx'
import { focusComposer } from './composer-field.ts'

interface ComposerNoticesProps {
  needsFolder: boolean
  onSelectFolder: (() => void) | undefined
}

/** What the user has to know before sending, each with the way there. */
export function ComposerNotices({ needsFolder, onSelectFolder }: ComposerNoticesProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'input' })
  const { t: common } = useTranslation('common')
  const mode = useUIStore((state) => state.mode)
  const isPlanning = useUIStore((state) => state.planMode) && mode !== 'chat'
  const lacksKey = useLackOfKey()
  const { openSettingsPage, exitPlanMode } = useUIStore.getState()
  return (
    <div className="composer-notices">
      {lacksKey && (
        <Notice tone="warning" icon={<KeyRound aria-hidden />} onClick={() => openSettingsPage('provider')}>
          {t('noApiKey')}
        </Notice>
      )}
      {needsFolder && onSelectFolder && (
        <Notice
          tone="warning"
          icon={<FolderOpen aria-hidden />}
          onClick={() => {
            // This notice goes with the choice, so the dialog gives the focus back to the field.
            focusComposer()
            onSelectFolder()
          }}
        >
          {t('noWorkingFolder', { mode: common(`mode.${mode}`) })}
        </Notice>
      )}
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
    </div>
  )
}

/** After a start the providers and their keys are a moment on their way. */
const KEYS_ARRIVE_MS = 400

function useLackOfKey(): boolean {
  const hasApiKey = useProviderStore((state) => {
    const provider = state.getActiveProvider()
    return provider !== null && (provider.apiKey !== '' || provider.requiresApiKey === false)
  })
  const [isSure, setSure] = useState(false)
  useEffect(() => {
    if (hasApiKey) return
    const timer = setTimeout(() => setSure(true), KEYS_ARRIVE_MS)
    return () => {
      clearTimeout(timer)
      setSure(false)
    }
  }, [hasApiKey])
  return isSure && !hasApiKey
}
