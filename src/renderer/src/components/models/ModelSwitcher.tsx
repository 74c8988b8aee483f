import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useProviderStore } from '../../stores/provider-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { ToolButton } from '../chat/composer/ToolButton.tsx'
import { chooseModel } from './choose-model.ts'
import { ModelIcon } from './icons/ModelIcon.tsx'
import { ModelList } from './ModelList.tsx'
import { ModelPopover } from './ModelPopover.tsx'
import './model-switcher.css'
import { withNote } from '../../locales/combine.ts'
import { shortModelName } from './short-name.ts'

/** The model that answers, and the way to another one. */
export function ModelSwitcher() {
  const { t } = useTranslation('layout', { keyPrefix: 'topbar' })
  const [isOpen, setOpen] = useState(false)
  const modelId = useProviderStore((state) => (state.getActiveProvider() ? state.activeModelId : ''))
  const providerId = useProviderStore((state) => state.activeProviderId)
  const icon = useProviderStore((state) => state.getActiveModelConfig()?.icon)
  const builtinId = useProviderStore((state) => state.getActiveProvider()?.builtinId)
  const hasOwnPrompt = useSettingsStore((state) => state.systemPrompt !== '')
  const name = shortModelName(modelId) || t('noModel')

  return (
    <ModelPopover
      label={t('modelLabel', { model: name })}
      open={isOpen}
      onOpenChange={setOpen}
      side="top"
      trigger={
        <ToolButton
          className="model-switcher"
          hint={withNote(modelId || t('noModel'), t('clickToSwitch'))}
          icon={<ModelIcon icon={icon} modelId={modelId} providerBuiltinId={builtinId} />}
          aria-label={t('modelLabel', { model: name })}
          opens
        >
          {name}
          {hasOwnPrompt && <i className="model-own-prompt" title={t('customPromptActive')} />}
        </ToolButton>
      }
    >
      <ModelList chosen={{ providerId, modelId }} onChoose={chooseModel} onDone={() => setOpen(false)} />
    </ModelPopover>
  )
}
