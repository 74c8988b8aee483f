/*
 * Shows which model translates and lets the user choose another for translations alone. The name
 * comes from a lookup that takes the providers and the user's override together, so it also shows
 * the model in use when nothing was chosen here. A choice from the list is written to the
 * translate store as the override, and the extra entry at the top sets it back to null.
 */
import { ChevronDown, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { findTranslationModel } from '../../lib/translate/translation-model.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { ModelIcon } from '../models/icons/ModelIcon.tsx'
import { ModelList } from '../models/ModelList.tsx'
import { ModelPopover } from '../models/ModelPopover.tsx'
import { modelDisplayName } from '../models/short-name.ts'
import { Button } from '../ui/Button.tsx'
import { CommandItem, CommandRule } from '../ui/Command.tsx'

/** The model that translates, and the way to another one, which leaves that of the conversations as it is. */
export function ModelPicker({ disabled }: { disabled: boolean }) {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const [isOpen, setOpen] = useState(false)
  const override = useTranslateStore((state) => state.overrideModel)
  // Called without a selector, the hook hands over the whole provider state and draws the picker
  // again at each change in it, so a renamed or removed model shows at once.
  const choice = findTranslationModel(useProviderStore(), override)
  const { setOverrideModel } = useTranslateStore.getState()
  // The lookup may find nothing, and the fallbacks keep the code below free of that case.
  const { provider, modelId = '', model } = choice ?? {}
  // A model that was found gives its display name, an id without a model is shown as it is, and
  // without either the button says that there is no model. The `||` matters here: `??` would let
  // an empty id through as the name.
  const name = (model ? modelDisplayName(model) : modelId) || t('noModel')
  const close = () => setOpen(false)

  return (
    <ModelPopover
      label={t('chooseModel', { model: name })}
      open={isOpen}
      onOpenChange={setOpen}
      align="end"
      trigger={
        <Button
          variant="ghost"
          className="translate-model"
          disabled={disabled}
          icon={
            modelId && (
              <ModelIcon icon={model?.icon} modelId={modelId} providerBuiltinId={provider?.builtinId} />
            )
          }
          aria-label={t('chooseModel', { model: name })}
        >
          <span className="truncate">{name}</span>
          <ChevronDown aria-hidden />
        </Button>
      }
    >
      <ModelList
        chosen={{ providerId: provider?.id, modelId }}
        onChoose={(providerId, modelId) => setOverrideModel({ providerId, modelId })}
        onDone={close}
      >
        {override && (
          <>
            <CommandItem
              value="default"
              keywords={[t('useDefaultModel')]}
              icon={<Undo2 aria-hidden />}
              onSelect={() => {
                // Null means no override, so the lookup above decides again, and this entry
                // disappears from the list.
                setOverrideModel(null)
                close()
              }}
            >
              {t('useDefaultModel')}
            </CommandItem>
            <CommandRule />
          </>
        )}
      </ModelList>
    </ModelPopover>
  )
}
