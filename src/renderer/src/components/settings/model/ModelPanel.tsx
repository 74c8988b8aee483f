/*
 * Lays out the model settings in two parts. The upper part holds the pickers for the main, fast,
 * translation and speech models, or an empty state while no provider is enabled. The lower part,
 * with temperature and output limit, stays in either case, because its values live in the settings
 * store and need no provider. The panel passes no chosen values down: the fields read and write
 * the stores themselves.
 */
import { BrainCircuit } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { PanelHeading } from '../page/PanelHeading.tsx'
import { FastModelField } from './FastModelField.tsx'
import { MainModelField } from './MainModelField.tsx'
import { OutputLimitField } from './OutputLimitField.tsx'
import { SpeechModelField } from './SpeechModelField.tsx'
import { TemperatureField } from './TemperatureField.tsx'
import { TranslationModelField } from './TranslationModelField.tsx'

/** Chooses the model that conversations use, over all providers, and what every request carries. */
export function ModelPanel() {
  const { t } = useTranslation('settings')
  // Selecting a boolean spares the panel a render when providers change without changing the
  // answer. A provider that is enabled but can't answer yet is enough to bring up the pickers,
  // which have their own empty texts.
  const isAnyEnabled = useProviderStore(({ providers }) => providers.some(({ enabled }) => enabled))
  return (
    <>
      <PanelHeading title={t('model.title')}>{t('model.subtitle')}</PanelHeading>
      {isAnyEnabled ? (
        <div className="ui-form">
          <MainModelField />
          <FastModelField
            label={t('model.fastModel')}
            description={t('model.fastModelDesc')}
            placeholder={t('model.selectFastModel')}
            emptyText={t('model.noModelsAvailable')}
          />
          <TranslationModelField />
          <SpeechModelField />
        </div>
      ) : (
        <EmptyState
          icon={<BrainCircuit aria-hidden />}
          title={t('model.noProviders')}
          description={t('model.noProvidersHint')}
          className="rounded-md border border-line"
        />
      )}
      <hr className="my-5 border-line" />
      <div className="ui-form">
        <TemperatureField />
        <OutputLimitField label={t('model.maxTokens')} description={t('model.maxTokensDesc')} />
      </div>
    </>
  )
}
