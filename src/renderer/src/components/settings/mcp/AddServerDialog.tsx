/*
 * Asks for the name and transport of a new server and creates it through the store. The remaining
 * fields are left for the configuration panel, which shows the new server because it becomes the
 * selected one. The draft lives in this component and not in the dialog's content, so closing the
 * dialog doesn't clear it.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { McpTransport } from '#shared/services/mcp.ts'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Dialog } from '../../ui/Dialog.tsx'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'
import { SegmentedControl } from '../../ui/RadioGroup.tsx'
import { TRANSPORT_ICONS, TRANSPORT_LABELS, TRANSPORTS } from './transports.ts'

/**
 * Both the first draft and the one after a success.
 */
const EMPTY: { name: string; transport: McpTransport } = { name: '', transport: 'stdio' }

/** What was typed stays for the next opening, until a server is made of it. */
export function AddServerDialog(props: { open: boolean; onOpenChange(open: boolean): void }) {
  const { t } = useTranslation('settings', { keyPrefix: 'mcp' })
  const { t: common } = useTranslation('common')
  const [draft, setDraft] = useState(EMPTY)

  // Ends in one of two ways: success announces the server, empties the draft and closes the
  // dialog; failure shows the reason and leaves both as they are, ready for another try.
  const add = async () => {
    // A blank name is replaced by the text that the empty field shows as its placeholder, so the
    // user gets the name they saw. Spaces alone count as blank.
    const name = draft.name.trim() || t('namePlaceholder')
    const { addServer, setSelectedServer } = useMcpStore.getState()
    try {
      // The selection needs what `addServer` resolves to, so it waits for the server to exist. If
      // adding fails, the previous selection stays.
      setSelectedServer(
        await addServer({ name, enabled: true, transport: draft.transport, autoFallback: true }),
      )
    } catch (error) {
      toast.error(errorMessage(error))
      return
    }
    toast.success(t('serverAdded', { name }))
    // Without this the next opening would offer the name of the server just made.
    setDraft(EMPTY)
    props.onOpenChange(false)
  }

  return (
    <Dialog
      {...props}
      title={t('addServerTitle')}
      description={t('addServerDesc')}
      onSubmit={add}
      footer={
        <>
          <Button onClick={() => props.onOpenChange(false)}>{common('action.cancel')}</Button>
          <Button type="submit" variant="primary">
            {t('addServer')}
          </Button>
        </>
      }
    >
      <div className="space-y-3">
        <Field label={t('name')}>
          {(control) => (
            <Input
              {...control}
              value={draft.name}
              placeholder={t('namePlaceholder')}
              onChange={({ target }) => setDraft({ ...draft, name: target.value })}
            />
          )}
        </Field>
        <Field label={t('transport')}>
          {(control) => (
            <div>
              <SegmentedControl
                {...control}
                value={draft.transport}
                onValueChange={(transport) => setDraft({ ...draft, transport })}
                options={TRANSPORTS.map((value) => {
                  // JSX takes a lowercase tag for an HTML element, so the icon needs a capitalised
                  // variable.
                  const Icon = TRANSPORT_ICONS[value]
                  return { value, label: TRANSPORT_LABELS[value], icon: <Icon aria-hidden /> }
                })}
              />
            </div>
          )}
        </Field>
      </div>
    </Dialog>
  )
}
