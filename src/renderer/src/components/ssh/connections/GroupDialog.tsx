/*
 * Asks for the name of a group, either to create one or to rename an existing one. The parent
 * decides through the editing object whether the dialog is open and for what; the typed name lives
 * here until it is saved through the store.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { SshGroup } from '#shared/services/ssh.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Dialog } from '../../ui/Dialog.tsx'
import { Input } from '../../ui/Input.tsx'

interface GroupDialogProps {
  /** The dialog is open as long as there is one; null stands for a new group. */
  editing: { item: SshGroup | null } | undefined
  /**
   * Has to set editing to undefined, since the dialog cannot close itself.
   */
  onClose(): void
}

export function GroupDialog({ editing, onClose }: GroupDialogProps) {
  const { t } = useTranslation('ssh')
  // Keeps the last subject after editing has become undefined, so the button does not change from
  // rename to create while the dialog closes.
  const [shown, setShown] = useState(editing)
  const [name, setName] = useState('')
  // Setting state while rendering lets React start over with the right name before anything is
  // painted. The check against shown ends this after one round; without it the component would
  // render forever.
  if (editing && editing !== shown) {
    setShown(editing)
    setName(editing.item?.name ?? '')
  }
  const group = shown?.item
  const save = async () => {
    const typed = name.trim()
    if (!typed) return
    const { createGroup, updateGroup } = useSshStore.getState()
    try {
      await (group ? updateGroup(group.id, typed) : createGroup(typed))
    } catch (error) {
      // The dialog stays open with the typed name, so the user can try again.
      toast.error(errorMessage(error))
      return
    }
    toast.success(t(group ? 'groupRenamed' : 'groupCreated'))
    onClose()
  }
  return (
    <Dialog
      open={editing !== undefined}
      onOpenChange={onClose}
      size="sm"
      title={t('groupDialog.title')}
      onSubmit={save}
      footer={
        <>
          <Button onClick={onClose}>{t('form.cancel')}</Button>
          <Button type="submit" variant="primary" disabled={!name.trim()}>
            {t(group ? 'groupDialog.rename' : 'groupDialog.create')}
          </Button>
        </>
      }
    >
      <Input
        aria-label={t('groupDialog.title')}
        placeholder={t('groupDialog.placeholder')}
        value={name}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setName(target.value)}
      />
    </Dialog>
  )
}
