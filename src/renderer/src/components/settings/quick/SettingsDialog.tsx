/*
 * Puts the frequently used settings into one dialog whose visibility lives in the UI store. The
 * provider store decides the upper part: with at least one enabled provider it holds the model
 * pickers, otherwise a notice with a button to the provider settings. Temperature, output limit
 * and theme are shown in both cases. The footer button and the notice leave by the same route,
 * each to its own tab of the full settings.
 */
import { Settings } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Dialog } from '../../ui/Dialog.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { Field } from '../../ui/Field.tsx'
import { ThemeField } from '../general/appearance-fields.tsx'
import { FastModelField } from '../model/FastModelField.tsx'
import { OutputLimitField } from '../model/OutputLimitField.tsx'
import { TemperatureSlider } from '../model/TemperatureField.tsx'
import { ActiveModelFields } from './ActiveModelFields.tsx'

/** The settings that are changed most often. They take effect at once; there is nothing to save. */
export function SettingsDialog() {
  const { t } = useTranslation('settings')
  const isOpen = useUIStore((state) => state.settingsOpen)
  // The selector yields a plain boolean, so edits to providers redraw the dialog only when the
  // answer flips between none enabled and some enabled.
  const isAnyEnabled = useProviderStore(({ providers }) => providers.some(({ enabled }) => enabled))
  // Actions are taken from getState because they are only called, not displayed; no subscription
  // is needed for them.
  const { setSettingsOpen, openSettingsPage } = useUIStore.getState()
  // Closes the dialog as well as opening the page, since the open flag is separate state and the
  // dialog would otherwise stay open over the full settings.
  const leave = (tab: string) => {
    setSettingsOpen(false)
    openSettingsPage(tab)
  }

  return (
    <Dialog
      open={isOpen}
      onOpenChange={setSettingsOpen}
      title={t('dialog.title')}
      description={t('dialog.subtitle')}
      footer={
        <Button variant="ghost" icon={<Settings />} onClick={() => leave('general')}>
          {t('dialog.openFullSettings')}
        </Button>
      }
    >
      <div className="space-y-3">
        {isAnyEnabled ? (
          <>
            <ActiveModelFields />
            <FastModelField
              label={t('dialog.fastModel')}
              description={t('dialog.fastModelDesc')}
              placeholder={t('dialog.selectFastModel')}
              emptyText={t('dialog.noModels')}
            />
          </>
        ) : (
          <EmptyState
            title={t('dialog.noProvidersEnabled')}
            action={
              <Button icon={<Settings />} onClick={() => leave('provider')}>
                {t('dialog.configureProviders')}
              </Button>
            }
            className="rounded-md border border-line"
          />
        )}
        <hr className="border-line" />
        <Field label={t('dialog.temperature')}>{(control) => <TemperatureSlider {...control} />}</Field>
        <OutputLimitField label={t('dialog.maxTokens')} />
        <hr className="border-line" />
        <ThemeField label={t('dialog.theme')} />
      </div>
    </Dialog>
  )
}
