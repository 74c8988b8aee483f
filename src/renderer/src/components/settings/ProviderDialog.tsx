/** Chooses the provider and model that answer, with the key that they need. */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { builtinProviderPresets } from '../../stores/provider/presets.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { Button } from '../ui/Button.tsx'
import { Combobox } from '../ui/Combobox.tsx'
import { Dialog } from '../ui/Dialog.tsx'
import { Field } from '../ui/Field.tsx'
import { Input } from '../ui/Input.tsx'
import { PasswordInput } from '../ui/PasswordInput.tsx'
import { Select } from '../ui/Select.tsx'
import {
  completeDraft,
  findProblems,
  NEW_PROVIDER,
  type ProviderDraft,
  saveChoice,
  signsInByKey,
  startDraft,
} from './provider-choice.ts'

/** No id of a model begins with a blank. */
const NEW_MODEL = ' new'

/**
 * Edits are kept in a draft, and nothing reaches the store before `save`. The fields show the
 * values of the completed choice, not of the draft itself, and everything below the provider
 * appears only once one is selected. The list offers providers that sign in by key or already have
 * one, and an entry for a custom provider.
 */
export function ProviderDialog({ onClose }: { onClose(): void }) {
  const { t } = useTranslation('settings')
  const { t: common } = useTranslation('common')
  const state = useProviderStore()
  // The draft is started from the store only on the first render, so a later change in the store
  // does not overwrite what the user has typed.
  const [draft, setDraft] = useState(() => startDraft(state))
  const [wasChecked, setChecked] = useState(false)
  // Merges into the latest draft, so several changes before the next render do not undo each
  // other. An empty string in the patch counts as a value and replaces the old one.
  const change = (patch: Partial<ProviderDraft>) => setDraft((old) => ({ ...old, ...patch }))
  // Worked out anew on each render from the store and the draft, so it follows a change in either.
  // Read values from here and write them through `change`.
  const choice = completeDraft(state, draft)
  const { provider, models, modelId } = choice
  const problems = findProblems(choice)
  // Problems are known from the first render but stay hidden until the user has tried to save.
  // From then on they follow the typing, and a message goes away as soon as its field is in order.
  const shown = wasChecked ? problems : undefined
  // Needed only for the link to the page where a key can be had. Without a preset, or without an
  // address in it, the link is left out.
  const preset = builtinProviderPresets.find(({ builtinId }) => builtinId === provider?.builtinId)

  // Runs when the form is submitted, and uses the choice and the problems of the render that the
  // user sees.
  const save = () => {
    // Must come before the check, since a refused save has to make the messages visible.
    setChecked(true)
    // One problem is enough to keep the dialog open with nothing saved. If only `apiKey` has a
    // value among the problems, for example, `some` gives true and `saveChoice` is not reached.
    if (Object.values(problems).some(Boolean)) return
    saveChoice(choice)
    onClose()
  }

  // The dialog is open for as long as it is rendered, so closing it is up to the owner, who has to
  // stop rendering it in `onClose`.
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
          <Button type="submit" variant="primary" disabled={!draft.providerId}>
            {common('action.save')}
          </Button>
        </>
      }
    >
      <div className="space-y-2">
        <Field label={t('provider.providerName')}>
          {(control) => (
            <Combobox
              {...control}
              value={draft.providerId}
              placeholder={t('dialog.selectProvider')}
              searchLabel={t('provider.searchProviders')}
              emptyText={t('provider.noMatchResults')}
              onValueChange={(providerId) => {
                // Replaces the whole draft instead of using `change`. Otherwise an address, key or
                // model entered for the former provider would be carried over to the new one.
                setDraft({ providerId })
                // The fields of the newly selected provider begin without error messages, until
                // the next try to save.
                setChecked(false)
              }}
              options={[
                ...state.providers
                  .filter((candidate) => signsInByKey(candidate) || candidate.apiKey)
                  .map(({ id, name }) => ({ value: id, label: name })),
                { value: NEW_PROVIDER, label: t('provider.addCustom') },
              ]}
            />
          )}
        </Field>
        {draft.providerId === NEW_PROVIDER && (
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
        {draft.providerId && (
          <>
            <Field label={t('provider.baseUrl')} error={shown?.baseUrl && t('provider.incompleteAddress')}>
              {(control) => (
                <Input
                  {...control}
                  value={choice.baseUrl}
                  placeholder={t('provider.baseUrlPlaceholder')}
                  onChange={(event) => change({ baseUrl: event.target.value })}
                />
              )}
            </Field>
            {choice.takesKey && (
              <Field
                label={t('provider.apiKey')}
                error={shown?.apiKey && t(`provider.${shown.apiKey}`)}
                aside={
                  preset?.apiKeyUrl && (
                    <a
                      href={preset.apiKeyUrl}
                      target="_blank"
                      rel="noreferrer"
                      className="text-accent-ink underline-offset-2 hover:underline"
                    >
                      {t('provider.getApiKey')}
                    </a>
                  )
                }
              >
                {(control) => (
                  <PasswordInput
                    {...control}
                    value={choice.apiKey}
                    placeholder={t('provider.apiKeyPlaceholder')}
                    onChange={(event) => change({ apiKey: event.target.value })}
                  />
                )}
              </Field>
            )}
            {models.length > 0 && (
              <Field label={t('dialog.model')}>
                {(control) => (
                  <Combobox
                    {...control}
                    value={choice.isNewModel ? NEW_MODEL : modelId}
                    searchLabel={t('provider.searchModels')}
                    emptyText={t('provider.noMatchResults')}
                    onValueChange={(id) => {
                      // The entry for adding a model shares the list with real ids, so its value
                      // has to be told apart here and must not be stored as an id.
                      const isNewModel = id === NEW_MODEL
                      // Both values change together. Choosing the entry for a new model gives an
                      // empty `modelId` and `isNewModel` true, which brings up the text field;
                      // choosing a listed model with the id `a` gives `a` and false, which takes
                      // the field away again.
                      change({ modelId: isNewModel ? '' : id, isNewModel })
                    }}
                    options={[
                      ...models.map(({ id, name }) => ({ value: id, label: name })),
                      { value: NEW_MODEL, label: t('provider.addModel') },
                    ]}
                  />
                )}
              </Field>
            )}
            {choice.isNewModel && (
              <Field label={t('provider.modelId')} error={shown?.modelId && t('provider.noModel')}>
                {(control) => (
                  <Input
                    {...control}
                    value={modelId}
                    placeholder={t('provider.modelIdPlaceholder')}
                    onChange={(event) => change({ modelId: event.target.value })}
                  />
                )}
              </Field>
            )}
          </>
        )}
      </div>
    </Dialog>
  )
}
