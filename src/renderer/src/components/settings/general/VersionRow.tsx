/*
 * Shows the running version and, where the main process says that updates can be looked for, a
 * button for a check and a switch for automatic ones. The result of a check lives only in this
 * row: it is written behind the version and decides whether the update button appears. A failed
 * check leaves no result, just a toast.
 */
import { Download, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import type { UpdateCheck } from '#shared/services/updater.ts'
import { version } from '../../../../../../package.json'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Button } from '../../ui/Button.tsx'
import { explainUpdateFailure } from '../../updates/explain-update-failure.ts'
import { downloadUpdate } from '../../updates/follow-updates.ts'
import { SwitchField } from '../page/SwitchField.tsx'

/** The version, with the search for updates where a server can be asked for them. */
export function VersionRow() {
  const { t } = useTranslation('settings', { keyPrefix: 'general' })
  const { t: updates } = useTranslation('updates')
  const canCheck = useCanCheck()
  // Undefined before the first check, during a check and after a failed one.
  const [found, setFound] = useState<UpdateCheck>()
  const [isChecking, setChecking] = useState(false)
  const isAutomatic = useSettingsStore(({ enableUpdateCheck }) => enableUpdateCheck)

  const check = async () => {
    setChecking(true)
    // Takes away the old result, and with it the update button, so that nothing outdated is shown
    // while the new answer is awaited.
    setFound(undefined)
    try {
      const answer = await ipcClient.invoke('Updater.checkForUpdate')
      // A failure can arrive as an answer with `error` set. It is not stored, so the text behind
      // the version stays empty.
      if (answer.error !== undefined) {
        toast.error(updates('box.checkFailed'), { description: explainUpdateFailure(answer) })
        return
      }
      // The toast comes only for a real "up to date": a skipped check says nothing about newer
      // versions, and a found one shows in the row.
      setFound(answer)
      if (!answer.available && !answer.skipped) toast.success(updates('box.latest'))
    } finally {
      setChecking(false)
    }
  }

  // `skipped` is tested before `available`, so a check that didn't take place is never reported as
  // the latest version.
  const state = () => {
    if (!found) return ''
    if (found.skipped) return ` · ${updates('box.none')}`
    return ` · ${found.available ? updates('box.found', { version: found.latestVersion }) : updates('box.latest')}`
  }

  return (
    <div className="ui-field">
      <div>{t('version')}</div>
      <div className="space-y-3">
        <div className="flex flex-wrap items-center gap-2">
          <div className="min-w-0 flex-1 py-1" role="status">
            {t('currentVersion', { version })}
            {state()}
            {found?.available && !found.isInstallable && (
              <div className="text-xs text-ink-faint">{updates('fromSources')}</div>
            )}
          </div>
          {found?.available && found.isInstallable && (
            <Button variant="primary" icon={<Download aria-hidden />} onClick={downloadUpdate}>
              {updates('updateNow')}
            </Button>
          )}
          {canCheck && (
            <Button icon={<RefreshCw aria-hidden />} busy={isChecking} onClick={() => void check()}>
              {updates('box.check')}
            </Button>
          )}
        </div>
        {canCheck && (
          <SwitchField
            label={updates('box.automatic')}
            description={updates('box.automaticDesc')}
            checked={isAutomatic}
            onCheckedChange={(enableUpdateCheck) =>
              useSettingsStore.getState().updateSettings({ enableUpdateCheck })
            }
          />
        )}
      </div>
    </div>
  )
}

/**
 * Starts as false, so the button and the switch appear only after a positive answer. When the
 * question fails, they stay hidden and the error goes to the console.
 */
function useCanCheck(): boolean {
  const [canCheck, setCanCheck] = useState(false)
  useEffect(() => {
    // Set by the cleanup, so an answer that arrives after the row is gone changes no state.
    let isOver = false
    ipcClient.invoke('Updater.canCheck').then(
      (answer) => isOver || setCanCheck(answer),
      (error) => console.error('[Updater] Nobody knows where updates come from:', error),
    )
    return () => {
      isOver = true
    }
  }, [])
  return canCheck
}
