/*
 * Edits a connection or takes down a new one in a dialog. The typed values live as a draft, apart
 * from the store, until saving turns them into fields and calls the store to create or update.
 * ConnectionForm remembers what is shown while the dialog fades out and gives each connection its
 * own Form; Form holds the draft and decides on closing whether it survives; Fields draws the
 * inputs and reports each edit upwards as a partial draft.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { SshConnection } from '#shared/services/ssh.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Collapsible } from '../../ui/Collapsible.tsx'
import { Dialog } from '../../ui/Dialog.tsx'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'
import { SegmentedControl } from '../../ui/RadioGroup.tsx'
import { Select } from '../../ui/Select.tsx'
import '../ssh.css'
import {
  type Draft,
  type DraftProps,
  draftOf,
  fieldsOf,
  isComplete,
  MOST_KEEP_ALIVE,
  MOST_PORT,
  readKeepAlive,
  readPort,
} from './connection-draft.ts'
import { PasswordField, PrivateKeyFields } from './SignInFields.tsx'

interface ConnectionFormProps {
  /** The dialog is open as long as there is one; null stands for a new connection. */
  editing: { item: SshConnection | null } | undefined
  /** The group that a new connection has at first. */
  group: string | null
  onClose(): void
}

/** What was typed about a new server is still there after an Escape, which may have been a slip, but for its secrets. */
export function ConnectionForm(props: ConnectionFormProps) {
  const { editing } = props
  // The parent sets `editing` to undefined on closing; this copy keeps the last value, so that
  // title and fields do not change during the fade.
  const [shown, setShown] = useState(editing)
  // Compared by reference, so each opening needs a new object, even for the same connection.
  // Setting state while rendering is fine here because the condition no longer holds on the next
  // pass.
  if (editing && editing !== shown) setShown(editing)
  // Each connection has a form of its own: what is still under way for one, such as a key on its way to the server, changes
  // nothing in the next.
  return <Form key={shown?.item?.id} shown={shown} {...props} />
}

interface FormProps extends ConnectionFormProps {
  /** What is being edited, also while the dialog fades out. */
  shown: ConnectionFormProps['editing']
}

function Form({ shown, editing, group, onClose }: FormProps) {
  const { t } = useTranslation('ssh')
  // The opening for which the draft was last looked at, so the check below runs once for each.
  const [opening, setOpening] = useState(shown)
  const [draft, setDraft] = useState(() => draftOf(shown?.item ?? null, group))
  // Decides whether the draft outlives the closing: true from the first edit until a save or a
  // cancel.
  const [isTyped, setTyped] = useState(false)
  const [isSaving, setSaving] = useState(false)
  // Reached when the dialog opens again with the same key, which is how a new connection follows
  // another new one. An untouched draft is made afresh, with the group of this opening; a typed
  // one stays, along with the group it had.
  if (shown !== opening) {
    setOpening(shown)
    if (!isTyped) setDraft(draftOf(shown?.item ?? null, group))
  }
  const connection = shown?.item ?? null
  const fields = fieldsOf(draft)

  const save = async () => {
    // Holds off an incomplete draft and also a second submit while the first is still on its way.
    if (!fields || !isComplete(draft) || isSaving) return
    const { createConnection, updateConnection } = useSshStore.getState()
    setSaving(true)
    try {
      // If this fails, the dialog stays open with everything that was typed, and the message
      // appears as a toast.
      await (connection ? updateConnection(connection.id, fields) : createConnection(fields))
      toast.success(t('saved'))
      // Without this the next new connection would begin with the values of the one just saved.
      setTyped(false)
      onClose()
    } catch (error) {
      toast.error(errorMessage(error))
    } finally {
      // Needed after a failure too, or the check at the top would refuse every further attempt.
      setSaving(false)
    }
  }

  // The button gives the draft up: the next opening starts from the stored connection or from an
  // empty form.
  const cancel = () => {
    setTyped(false)
    onClose()
  }
  // Closing in another way than by the buttons. For an existing connection it equals cancelling.
  // For a new one isTyped is left as it is, so typed values return at the next opening, while
  // password and passphrase are emptied right away.
  const leave = () => {
    if (connection) return cancel()
    setDraft((current) => ({ ...current, password: '', passphrase: '' }))
    onClose()
  }

  return (
    <Dialog
      open={editing !== undefined}
      onOpenChange={leave}
      title={t(connection ? 'editConnection' : 'newConnection')}
      onSubmit={save}
      className="machine-form"
      footer={
        <>
          <Button onClick={cancel}>{t('form.cancel')}</Button>
          <Button type="submit" variant="primary" busy={isSaving} disabled={!isComplete(draft)}>
            {t('form.save')}
          </Button>
        </>
      }
    >
      <Fields
        connection={connection}
        draft={draft}
        onChange={(edit) => {
          // Merged into the latest draft, not the one of this render, so that an edit arriving
          // late does not undo what was typed in the meantime.
          setDraft((current) => ({ ...current, ...edit }))
          setTyped(true)
        }}
      />
    </Dialog>
  )
}

/** The fields have the order in which people know what belongs there. */
function Fields({ connection, draft, onChange }: DraftProps & { connection: SshConnection | null }) {
  // With the prefix, t('name') looks up form.name.
  const { t } = useTranslation('ssh', { keyPrefix: 'form' })
  const groups = useSshStore((state) => state.groups)
  // Builds what the text inputs have in common. The name picks the value and is also the key of
  // the edit: typing 2222 as the port reports { port: '2222' }. Numbers stay text in the draft, so
  // a wrong one remains in its field, and readPort or readKeepAlive returning undefined brings up
  // the error.
  const text = (name: keyof Draft, placeholder?: string) => ({
    value: draft[name],
    placeholder,
    spellCheck: false,
    onChange: ({ target }: { target: HTMLInputElement }) => onChange({ [name]: target.value }),
  })
  return (
    <>
      <Field label={t('name')}>
        {(control) => <Input {...control} {...text('name', draft.host.trim() || t('namePlaceholder'))} />}
      </Field>
      <Field label={t('host')} className="part-9">
        {(control) => <Input {...control} {...text('host', t('hostPlaceholder'))} />}
      </Field>
      <Field
        label={t('port')}
        className="part-3"
        error={readPort(draft) === undefined && t('numberUpTo', { most: MOST_PORT })}
      >
        {(control) => <Input {...control} {...text('port', '22')} inputMode="numeric" />}
      </Field>
      <Field label={t('username')}>
        {(control) => <Input {...control} {...text('username', t('usernamePlaceholder'))} />}
      </Field>
      <Field label={t('authType')}>
        {(control) => (
          <SegmentedControl
            {...control}
            value={draft.authType}
            onValueChange={(authType) => onChange({ authType })}
            options={[
              { value: 'password', label: t('authPassword') },
              { value: 'privateKey', label: t('authPrivateKey') },
              { value: 'agent', label: t('authAgent') },
            ]}
          />
        )}
      </Field>
      {draft.authType === 'password' && (
        <PasswordField connection={connection} draft={draft} onChange={onChange} />
      )}
      {draft.authType === 'privateKey' && <PrivateKeyFields draft={draft} onChange={onChange} />}
      <Field label={t('group')}>
        {(control) => (
          <Select
            {...control}
            value={draft.groupId}
            onValueChange={(groupId) => onChange({ groupId })}
            options={[
              { value: '', label: t('groupNone') },
              ...groups.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        )}
      </Field>
      <Collapsible title={t('advanced')}>
        <div className="machine-form">
          <Field label={t('defaultDirectory')} description={t('defaultDirectoryHint')}>
            {(control) => <Input {...control} {...text('defaultDirectory', '/home/username/workspace')} />}
          </Field>
          <Field label={t('startupCommand')}>
            {(control) => <Input {...control} {...text('startupCommand', t('startupCommandPlaceholder'))} />}
          </Field>
          <Field label={t('proxyJump')} className="part-6">
            {(control) => <Input {...control} {...text('proxyJump', t('proxyJumpPlaceholder'))} />}
          </Field>
          <Field
            label={t('keepAlive')}
            className="part-6"
            error={readKeepAlive(draft) === undefined && t('numberUpTo', { most: MOST_KEEP_ALIVE })}
          >
            {(control) => <Input {...control} {...text('keepAliveInterval', '60')} inputMode="numeric" />}
          </Field>
        </div>
      </Collapsible>
    </>
  )
}
