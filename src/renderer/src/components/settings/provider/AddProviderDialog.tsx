/*
 * Asks for the name, the protocol and the address of a provider of the user's own, and stores it
 * switched off, with no key and no models. The three inputs edit one draft, and submitting turns
 * it into a record, clears the draft, reports the new id and closes the dialog.
 */
import { nanoid } from 'nanoid'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import type { ProviderType } from '../../../base/api/provider.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Dialog } from '../../ui/Dialog.tsx'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'
import { Select } from '../../ui/Select.tsx'
import { standardAddress, useWireFormats } from './wire-formats.ts'

/**
 * Serves as the first draft and as the reset after adding, so a protocol is selected from the
 * start.
 */
const EMPTY: { name: string; type: ProviderType; baseUrl: string } = {
  name: '',
  type: 'openai-chat',
  baseUrl: '',
}

interface AddProviderDialogProps {
  open: boolean
  onOpenChange(open: boolean): void
  /**
   * Called when the provider is already in the store, so its id can be looked up at once.
   */
  onAdd(id: string): void
}

/** What was typed stays for the next opening, until a provider is made of it. */
export function AddProviderDialog({ onAdd, ...props }: AddProviderDialogProps) {
  const { t } = useTranslation('settings')
  const { t: common } = useTranslation('common')
  const formats = useWireFormats()
  // Kept outside the `Dialog`, so the draft outlasts closing for as long as this component stays
  // mounted.
  const [draft, setDraft] = useState(EMPTY)
  const name = draft.name.trim()

  const add = () => {
    // Only the name is required. One of blanks is trimmed to '' and adds nothing, whichever way
    // the form was submitted.
    if (!name) return
    // Made here because both the store and `onAdd` need the same id.
    const id = nanoid()
    useProviderStore.getState().addProvider({
      id,
      name,
      type: draft.type,
      apiKey: '',
      baseUrl: draft.baseUrl.trim(),
      enabled: false,
      models: [],
      createdAt: Date.now(),
    })
    toast.success(t('provider.addedProvider', { name }))
    // `name` and `id` still hold their values in this call; the empty draft shows from the next
    // render on.
    setDraft(EMPTY)
    onAdd(id)
    props.onOpenChange(false)
  }

  // The address placeholder follows the chosen protocol but is never stored: an address left empty
  // is saved as ''.
  return (
    <Dialog
      {...props}
      title={t('provider.addCustomProvider')}
      description={t('provider.addCustomProviderDesc')}
      onSubmit={add}
      footer={
        <>
          <Button onClick={() => props.onOpenChange(false)}>{common('action.cancel')}</Button>
          <Button type="submit" variant="primary" disabled={!name}>
            {t('provider.add')}
          </Button>
        </>
      }
    >
      <div className="space-y-2">
        <Field label={t('provider.providerName')}>
          {(control) => (
            <Input
              {...control}
              value={draft.name}
              placeholder={t('provider.providerNamePlaceholder')}
              onChange={(event) => setDraft({ ...draft, name: event.target.value })}
            />
          )}
        </Field>
        <Field label={t('provider.protocolType')}>
          {(control) => (
            <Select
              {...control}
              value={draft.type}
              onValueChange={(type) => setDraft({ ...draft, type })}
              options={formats}
            />
          )}
        </Field>
        <Field label={t('provider.baseUrl')} description={t('provider.baseUrlHint')}>
          {(control) => (
            <Input
              {...control}
              value={draft.baseUrl}
              placeholder={standardAddress(draft.type)}
              onChange={(event) => setDraft({ ...draft, baseUrl: event.target.value })}
            />
          )}
        </Field>
      </div>
    </Dialog>
  )
}
