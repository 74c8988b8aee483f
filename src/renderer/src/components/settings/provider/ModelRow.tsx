/*
 * Draws one model of the list, with its facts, buttons and switch. Editing goes up to the list
 * through callbacks that get the whole record, because the list owns the dialogs. Deleting and
 * switching on or off need nothing from the list and are done here with the ids of provider and
 * model.
 */
import { Brain, Pencil, Trash2 } from 'lucide-react'
import { type MouseEvent, memo } from 'react'
import { useTranslation } from 'react-i18next'
import { withValue } from '../../../locales/combine.ts'
import type { ModelRecord } from '../../../stores/provider/records.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { ModelIcon } from '../../models/icons/ModelIcon.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { focusSameButton } from '../../ui/focus-same-button.ts'
import { Switch } from '../../ui/Switch.tsx'
import { deleteModel } from './delete-model.ts'
import { listCachePrices, listContext, listPrices } from './model-facts.ts'

/**
 * `memo` compares each of these by identity, so an unchanged model must stay the same object and
 * the callbacks must not be made anew. `ModelList` passes its state setters, which React keeps the
 * same between renders; an arrow function written there would make every row render each time.
 */
interface ModelRowProps {
  providerId: string
  builtinId: string | undefined
  model: ModelRecord
  onEdit(model: ModelRecord): void
  onEditThinking(model: ModelRecord): void
}

/** `memo` spares the other rows when one model changes: a relay may list a thousand. */
export const ModelRow = memo(function ModelRow({
  providerId,
  builtinId,
  model,
  onEdit,
  onEditThinking,
}: ModelRowProps) {
  const { t } = useTranslation('settings')
  const { t: common } = useTranslation('common')
  const { id, name, icon, enabled, supportsThinking } = model
  const { toggleModelEnabled } = useProviderStore.getState()
  // Kept out of `facts`, since it is drawn in a colour of its own.
  const cachePrices = listCachePrices(model, t)
  // Facts that are missing or empty are dropped, so no blank `span` is drawn. The texts also serve
  // as React keys below, so no two of them may be alike.
  const facts = [listContext(model, t), listPrices(model)].filter(Boolean)

  const remove = ({ currentTarget }: MouseEvent<HTMLElement>) => {
    // Has to run before the deletion, while the button and its row are still on the page.
    // `currentTarget` is the element that has the handler, even when the click lands on the icon
    // inside it.
    focusSameButton(currentTarget)
    deleteModel(providerId, model)
  }

  return (
    <li>
      <ModelIcon icon={icon} modelId={id} providerBuiltinId={builtinId} className="text-ink-faint" />
      <div className="min-w-0 flex-1">
        <div className="truncate">
          {name}
          <code>{id}</code>
        </div>
        <div className="facts">
          {facts.map((fact) => (
            <span key={fact}>{fact}</span>
          ))}
          {cachePrices && <span className="text-success">{cachePrices}</span>}
        </div>
      </div>
      <div className="row-actions">
        <IconButton
          label={withValue(t('provider.editModel'), name)}
          icon={<Pencil />}
          onClick={() => onEdit(model)}
        />
        <IconButton
          label={withValue(
            t(supportsThinking ? 'provider.editThinkConfig' : 'provider.configThinkSupport'),
            name,
          )}
          icon={<Brain className={supportsThinking ? 'text-agent' : undefined} />}
          onClick={() => onEditThinking(model)}
        />
        <IconButton label={withValue(common('action.delete'), name)} icon={<Trash2 />} onClick={remove} />
      </div>
      <Switch
        aria-label={name}
        checked={enabled}
        onCheckedChange={() => toggleModelEnabled(providerId, id)}
      />
    </li>
  )
})
