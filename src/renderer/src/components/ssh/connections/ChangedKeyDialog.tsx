import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { usePause } from '../../../hooks/use-pause.ts'
import { answerAboutKey, useKeyQuestions } from '../../../stores/ssh/changed-keys.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Checkbox } from '../../ui/Checkbox.tsx'
import { Dialog } from '../../ui/Dialog.tsx'
import './changed-key.css'

/** A server shows another key than before: nothing goes there until the user has compared both. */
export function ChangedKeyDialog() {
  const { t } = useTranslation(['ssh', 'common'])
  const open = useKeyQuestions(({ questions }) => questions[0])
  // While the dialog fades out it goes on showing what it asked.
  const [shown, setShown] = useState(open)
  const [isOneOfSeveral, setOneOfSeveral] = useState(false)
  if (open && open !== shown) {
    setShown(open)
    setOneOfSeveral(false)
  }
  const [isSaving, setSaving] = useState(false)
  // The key may belong to a jump host on the way to the server, which has no name here, only an address.
  const name = useSshStore(
    ({ connections }) =>
      connections.find(({ id, host }) => id === shown?.connectionId && host === shown.host)?.name,
  )
  // The buttons wait for a pause: an agent may have met the key while the user writes a message, whose keys must not answer.
  const isReady = usePause(open?.id)
  const refuse = () => open && isReady && answerAboutKey(open, false)
  const trust = async () => {
    if (!open) return
    const { host, port, now: key } = open
    setSaving(true)
    try {
      const request = { host, port, key, isOneOfSeveral }
      const { error } = await ipcClient.invoke('SshService.trustHostKey', request)
      if (error === undefined) answerAboutKey(open, true)
      else toast.error(error)
    } catch (error) {
      toast.error(errorMessage(error))
    } finally {
      setSaving(false)
    }
  }
  return (
    <Dialog
      open={open !== undefined}
      onOpenChange={refuse}
      title={t('hostKey.title', { name: name ?? shown?.host })}
      footer={
        <>
          {/* "Cancel" has the focus, so that pressing Enter trusts no key. */}
          <Button data-takes-focus aria-disabled={!isReady} onClick={refuse}>
            {t('common:action.cancel')}
          </Button>
          <Button variant="destructive" busy={isSaving} disabled={!isReady} onClick={() => void trust()}>
            {t('hostKey.trust')}
          </Button>
        </>
      }
    >
      {shown && (
        <>
          <p className="text-ink-soft">{t('hostKey.description', { host: shown.host })}</p>
          <dl className="changed-key">
            <dt>{t('hostKey.before')}</dt>
            <dd>{shown.before}</dd>
            <dt>{t('hostKey.now')}</dt>
            <dd>{shown.now}</dd>
          </dl>
          <Checkbox className="mt-3" checked={isOneOfSeveral} onCheckedChange={setOneOfSeveral}>
            {t('hostKey.oneOfSeveral')}
          </Checkbox>
        </>
      )}
    </Dialog>
  )
}
