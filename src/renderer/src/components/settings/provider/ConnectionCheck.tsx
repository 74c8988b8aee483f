/*
 * Lets the user pick a model and test the connection of a provider with it. The choice is local to
 * this field, while the running checks are kept in shared state.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { isSignedIn } from '../../../stores/provider/readiness.ts'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { resolveProviderDefaultModelId } from '../../../stores/provider/request-config.ts'
import { Button } from '../../ui/Button.tsx'
import { Combobox } from '../../ui/Combobox.tsx'
import { Field } from '../../ui/Field.tsx'
import { enabledModels } from '../model/model-choices.tsx'
import { useConnectionWork } from './connection/connection-work.ts'
import { handleTestConnection } from './connection/test-connection.ts'

export function ConnectionCheck({ provider }: { provider: ProviderRecord }) {
  const { t } = useTranslation('settings')
  const { id, models } = provider
  // The running checks are listed by provider id, so a check of another provider doesn't make this
  // button busy.
  const isChecking = useConnectionWork(({ checking }) => checking.includes(id))
  const enabled = enabledModels(provider)
  // With no model enabled all of them are offered, so the connection can be checked before any is
  // switched on.
  const offered = enabled.length > 0 ? enabled : models
  const [chosenId, setChosenId] = useState<string>()
  // The model that was chosen for the check may be switched off by now, or be missing after the list was fetched again.
  const isThere = offered.some((model) => model.id === chosenId)
  // `chosenId` itself is not cleared. If 'a' was chosen and vanishes, the default takes over, and
  // 'a' counts again once it is back.
  const modelId = isThere ? chosenId : resolveProviderDefaultModelId(provider)
  // An empty id becomes undefined for the `Combobox`, and a missing one becomes '' for the test.
  // The button depends on the sign-in, not on a model.
  return (
    <Field label={t('provider.connectionCheck')}>
      {(control) => (
        <div className="flex gap-2">
          <Combobox
            {...control}
            className="flex-1"
            value={modelId || undefined}
            placeholder={t('provider.noAvailableModels')}
            searchLabel={t('provider.searchModels')}
            emptyText={t('provider.noMatchResults')}
            onValueChange={setChosenId}
            options={offered.map((model) => ({ value: model.id, label: model.name }))}
          />
          <Button
            busy={isChecking}
            disabled={!isSignedIn(provider)}
            onClick={() => void handleTestConnection(provider, modelId ?? '')}
          >
            {isChecking ? t('provider.checking') : t('provider.check')}
          </Button>
        </div>
      )}
    </Field>
  )
}
