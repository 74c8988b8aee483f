/*
 * Offers the on/off settings for how the app behaves. Each switch reads its value from the
 * settings store and writes it back through `updateSettings`, so nothing is held here. Three of
 * them write at once; auto-approval goes through a confirmation first when it is being turned on.
 */
import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { confirm } from '../../ui/confirm.ts'
import { SwitchField } from '../page/SwitchField.tsx'

export function BehaviourSwitches() {
  const { t } = useTranslation('settings')
  // Called without a selector, the hook redraws all four switches on any change of the store.
  const { teamToolsEnabled, contextCompressionEnabled, autoApprove, devMode, updateSettings } =
    useSettingsStore()

  // Turning off needs no agreement: with `isOn` false the condition stops before `confirm` is
  // called. A refusal leaves the store untouched, so the switch stays off.
  const setAutoApprove = async (isOn: boolean) => {
    // The switch turns only once the user has agreed.
    if (isOn && !(await confirm({ title: t('general.autoApproveWarning') }))) return
    updateSettings({ autoApprove: isOn })
  }

  return (
    <div className="flex flex-col gap-3.5">
      <SwitchField
        label={t('general.teamTools')}
        description={t('general.teamToolsDesc')}
        note={t('general.teamToolsEnabled')}
        checked={teamToolsEnabled}
        onCheckedChange={(isOn) => updateSettings({ teamToolsEnabled: isOn })}
      />
      <SwitchField
        label={t('general.contextCompression')}
        description={t('general.contextCompressionDesc')}
        note={t('general.contextCompressionEnabled')}
        checked={contextCompressionEnabled}
        onCheckedChange={(isOn) => updateSettings({ contextCompressionEnabled: isOn })}
      />
      <SwitchField
        label={t('general.autoApprove')}
        description={t('general.autoApproveDesc')}
        note={<span className="text-danger">{t('general.autoApproveWarning')}</span>}
        checked={autoApprove}
        onCheckedChange={(isOn) => void setAutoApprove(isOn)}
      />
      <SwitchField
        label={t('general.devMode')}
        description={t('general.devModeDesc')}
        checked={devMode}
        onCheckedChange={(isOn) => updateSettings({ devMode: isOn })}
      />
    </div>
  )
}
