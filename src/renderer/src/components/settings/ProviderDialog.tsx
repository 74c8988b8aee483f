/** Chooses the provider and model that answer, with the key that they need. */
import { nanoid } from 'nanoid'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ProviderType } from '../../lib/api/provider.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import type { ProviderRecord } from '../../stores/providers/records.ts'
import { Button } from '../ui/Button.tsx'
import { Dialog } from '../ui/Dialog.tsx'
import { Field } from '../ui/Field.tsx'
import { Input } from '../ui/Input.tsx'
import { PasswordInput } from '../ui/PasswordInput.tsx'
import { Select } from '../ui/Select.tsx'

const NEW_PROVIDER = 'new'

interface Choice {
  providerId: string
  type: ProviderType
  baseUrl: string
  apiKey: string
  modelId: string
}

export function ProviderDialog({ onClose }: { onClose(): void }) {
  const { t } = useTranslation('settings')
  const { t: common } = useTranslation('common')
  const providers = useProviderStore((state) => state.providers)
  const [choice, setChoice] = useState(currentChoice)
  const change = (patch: Partial<Choice>) => setChoice((old) => ({ ...old, ...patch }))
  const models = providers.find(({ id }) => id === choice.providerId)?.models ?? []

  const save = () => {
    applyChoice(choice)
    onClose()
  }

  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={t('provider.title')}
      description={t('provider.subtitle')}
      onSubmit={save}
      footer={
        <>
          <Button onClick={onClose}>{common('action.cancel')}</Button>
          <Button type="submit" variant="primary" disabled={!choice.modelId.trim()}>
            {common('action.save')}
          </Button>
        </>
      }
    >
      <div className="space-y-2">
        <Field label={t('provider.providerName')}>
          {(control) => (
            <Select
              {...control}
              value={choice.providerId}
              onValueChange={(providerId) => setChoice(choiceOf(providerId))}
              options={[
                ...providers.map(({ id, name }) => ({ value: id, label: name })),
                { value: NEW_PROVIDER, label: t('provider.addCustom') },
              ]}
            />
          )}
        </Field>
        {choice.providerId === NEW_PROVIDER && (
          <Field label={t('provider.protocolType')}>
            {(control) => (
              <Select
                {...control}
                value={choice.type}
                onValueChange={(type) => change({ type })}
                options={[
                  { value: 'openai-chat', label: t('provider.openaiChatCompat') },
                  { value: 'openai-responses', label: t('provider.openaiResponses') },
                  { value: 'anthropic', label: t('provider.anthropicMessages') },
                ]}
              />
            )}
          </Field>
        )}
        <Field label={t('provider.baseUrl')}>
          {(control) => (
            <Input
              {...control}
              value={choice.baseUrl}
              placeholder={t('provider.baseUrlPlaceholder')}
              onChange={(event) => change({ baseUrl: event.target.value })}
            />
          )}
        </Field>
        <Field label={t('provider.apiKey')}>
          {(control) => (
            <PasswordInput
              {...control}
              value={choice.apiKey}
              placeholder={t('provider.apiKeyPlaceholder')}
              onChange={(event) => change({ apiKey: event.target.value })}
            />
          )}
        </Field>
        <Field label={t('provider.modelId')}>
          {(control) =>
            models.length ? (
              <Select
                {...control}
                value={choice.modelId}
                onValueChange={(modelId) => change({ modelId })}
                options={models.map((model) => ({ value: model.id, label: model.name }))}
              />
            ) : (
              <Input
                {...control}
                value={choice.modelId}
                placeholder={t('provider.modelIdPlaceholder')}
                onChange={(event) => change({ modelId: event.target.value })}
              />
            )
          }
        </Field>
      </div>
    </Dialog>
  )
}

function currentChoice(): Choice {
  const { activeProviderId, activeModelId } = useProviderStore.getState()
  const choice = choiceOf(activeProviderId ?? NEW_PROVIDER)
  return { ...choice, modelId: activeModelId || choice.modelId }
}

function choiceOf(providerId: string): Choice {
  const provider = useProviderStore.getState().providers.find(({ id }) => id === providerId)
  if (!provider)
    return { providerId: NEW_PROVIDER, type: 'openai-chat', baseUrl: '', apiKey: '', modelId: '' }
  const { type, baseUrl, apiKey, models, defaultModel } = provider
  return { providerId, type, baseUrl, apiKey, modelId: defaultModel ?? models[0]?.id ?? '' }
}

function applyChoice(choice: Choice): void {
  const { addProvider, updateProvider, setActiveProvider, setActiveModel } = useProviderStore.getState()
  const apiKey = choice.apiKey.trim()
  const baseUrl = choice.baseUrl.trim()
  const modelId = choice.modelId.trim()
  let providerId = choice.providerId
  if (providerId === NEW_PROVIDER) {
    const provider = createProvider({ type: choice.type, baseUrl, apiKey }, modelId)
    providerId = provider.id
    addProvider(provider)
  } else updateProvider(providerId, { apiKey, baseUrl, enabled: true })
  setActiveProvider(providerId)
  // Choosing a provider also chooses its default model, so the model comes last.
  setActiveModel(modelId)

  const { activeSessionId, updateSessionModel } = useChatStore.getState()
  if (activeSessionId) updateSessionModel(activeSessionId, providerId, modelId)
}

function createProvider(
  connection: Pick<ProviderRecord, 'type' | 'baseUrl' | 'apiKey'>,
  modelId: string,
): ProviderRecord {
  return {
    ...connection,
    id: nanoid(),
    name: URL.canParse(connection.baseUrl) ? new URL(connection.baseUrl).host : modelId,
    enabled: true,
    models: [{ id: modelId, name: modelId, enabled: true }],
    createdAt: Date.now(),
  }
}
