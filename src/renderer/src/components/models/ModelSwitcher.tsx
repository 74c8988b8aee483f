/*
 * Shows the answering model on a button and lets the user pick another from the ModelList in its
 * popover. The open state lives here: the popover changes it, and the list's onDone closes it.
 * When there is a bot, the choice goes to chooseBotModel with that bot's id, and otherwise to
 * chooseModel.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { withNote } from '../../locales/combine.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { useChatBot } from '../bots/use-chat-bot.ts'
import { ToolButton } from '../chat/composer/ToolButton.tsx'
import { chooseBotModel, chooseModel } from './choose-model.ts'
import { ModelIcon } from './icons/ModelIcon.tsx'
import { ModelList } from './ModelList.tsx'
import { ModelPopover } from './ModelPopover.tsx'
import './model-switcher.css'
import { shortModelName } from './short-name.ts'
import { useAnsweringModel } from './use-answering-model.ts'

/** The model that answers, and the way to another one. */
export function ModelSwitcher() {
  const { t } = useTranslation('layout', { keyPrefix: 'topbar' })
  const [isOpen, setOpen] = useState(false)
  const bot = useChatBot()
  const { provider, modelId, model } = useAnsweringModel()
  // The selector gives a boolean, so editing a prompt that stays filled does not draw the button
  // again.
  const hasOwnPrompt = useSettingsStore((state) => state.systemPrompt !== '')
  // Without a provider modelId is an empty string, which `||` catches and `??` would let through.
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
          icon={<ModelIcon icon={model?.icon} modelId={modelId} providerBuiltinId={provider?.builtinId} />}
          aria-label={t('modelLabel', { model: name })}
          opens
        >
          {name}
          {hasOwnPrompt && <i className="model-own-prompt" title={t('customPromptActive')} />}
        </ToolButton>
      }
    >
      {bot && <p className="model-of-bot">{t('modelOfBot', { name: bot.name })}</p>}
      <ModelList
        chosen={{ providerId: provider?.id, modelId }}
        onChoose={bot ? (...choice) => chooseBotModel(bot.id, ...choice) : chooseModel}
        onDone={() => setOpen(false)}
      />
    </ModelPopover>
  )
}
