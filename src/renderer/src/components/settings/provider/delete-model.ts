/*
 * Removes a model from the provider store at once and shows a toast whose undo button puts the
 * same record back at its old position.
 */
import { toast } from 'sonner'
import { texts } from '../../../locales/texts.ts'
import { findProvider } from '../../../stores/provider/choices.ts'
import type { ModelRecord } from '../../../stores/provider/records.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'

const UNDO_MS = 5000

/** Deletes a model without a question but with an undo, since it does not come back with the next start. */
export function deleteModel(providerId: string, model: ModelRecord): void {
  const { removeModel, setProviderModels } = useProviderStore.getState()
  const readModels = () => findProvider(useProviderStore.getState(), providerId)?.models ?? []
  // The position must be read before removeModel, after which the id is no longer found.
  const place = readModels().findIndex(({ id }) => id === model.id)
  removeModel(providerId, model.id)
  toast.success(texts.t('provider.modelDeleted', { ns: 'settings', name: model.name }), {
    duration: UNDO_MS,
    action: {
      label: texts.t('action.undo'),
      onClick: () => {
        // The list is read afresh, so changes made while the toast was showing survive. Dropping
        // the same id first prevents a duplicate if the model has returned meanwhile. With b
        // deleted from [a, b, c], place is 1 and [a, c] becomes [a, b, c] again.
        const others = readModels().filter(({ id }) => id !== model.id)
        setProviderModels(providerId, others.toSpliced(place, 0, model))
      },
    },
  })
}
